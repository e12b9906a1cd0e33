#pragma once

struct QelGLTarget;
struct RenderRecord;

// Makes the picture empty and lets OpenGL draw into all of it. On the host's screen, what is there
// stays behind the scene unless the host wants it cleared.
void QelClearView(const RenderRecord& record, const QelGLTarget& target);
