// Shows where the scene is cut: the plane as a translucent sheet, and the line where it meets the
// meshes.
#pragma once

struct QelGLTarget;
struct QelGLView;
struct QelSceneInput;
class QelSectionOutline;

// To be called between the far and the near side of the cut: the sheet covers the one and the other
// covers the sheet. The caller keeps the outline.
// A cut of the view leaves a part of both.
void QelDrawCut(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target,
                QelSectionOutline& outline);

// The outline alone, where the frame's depth doesn't hide it.
void QelDrawCutOutline(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target,
                       QelSectionOutline& outline);
