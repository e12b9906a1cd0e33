// Cuts what fixed-function OpenGL draws, as the programs cut for themselves.
#pragma once

struct QelGLView;

class QelGLCut {
public:
    explicit QelGLCut(const QelGLView& view);
    ~QelGLCut();
    QelGLCut(const QelGLCut&) = delete;
    QelGLCut& operator=(const QelGLCut&) = delete;
};
