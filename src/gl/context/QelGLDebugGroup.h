// Names a pass in OpenGL debuggers: they show what is drawn within the scope as one group.
#pragma once

class QelGLDebugGroup {
public:
    explicit QelGLDebugGroup(const char* name);
    ~QelGLDebugGroup();
    QelGLDebugGroup(const QelGLDebugGroup&) = delete;
    QelGLDebugGroup& operator=(const QelGLDebugGroup&) = delete;
};
