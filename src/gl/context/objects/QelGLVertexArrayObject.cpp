#include "gl/context/objects/QelGLVertexArrayObject.h"

#include <GL/glew.h>

#include <utility>

bool QelGLVertexArrayObject::IsSupported() {
    return GLEW_VERSION_3_0 || GLEW_ARB_vertex_array_object;
}

QelGLVertexArrayObject::QelGLVertexArrayObject()
    : QelGLObject({"Vertex array", GL_VERTEX_ARRAY, GL_VERTEX_ARRAY_BINDING, glGenVertexArrays,
                   glDeleteVertexArrays}) {}

bool QelGLVertexArrayObject::bind() const {
    glBindVertexArray(objectID());
    return !std::exchange(fIsEmpty, false);
}

void QelGLVertexArrayObject::unbind() const { glBindVertexArray(0); }
