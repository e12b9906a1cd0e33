// Remembers where the vertices and indices of a mesh lie, so that one call binds them all.
#pragma once

#include "gl/context/objects/QelGLObject.h"

class QelGLVertexArrayObject : public QelGLObject {
public:
    static bool IsSupported();

    QelGLVertexArrayObject();

    // Until unbind(), arrays and the buffer of indices are those of this object. False when it has
    // none yet: then bind them.
    bool bind() const;
    void unbind() const;

private:
    mutable bool fIsEmpty = true;
};
