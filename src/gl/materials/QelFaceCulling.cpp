/*
 * Sets OpenGL's winding and culling state, taking the winding from the sign of the transform's
 * determinant.
 */
#include "gl/materials/QelFaceCulling.h"

#include <GL/glew.h>

namespace {

// Needs all four dimensions, because a perspective projection reverses the view axis.
float Determinant(const QelSSEMatrix& m) {
    const auto& [a, b, c, d] = m.columns;
    const auto minor = [](const float4& u, const float4& v, const float4& w) {
        return Dot3(u, Cross(v, w));
    };
    return -a.w * minor(b, c, d) + b.w * minor(a, c, d) - c.w * minor(a, b, d) +
           d.w * minor(a, b, c);
}

} // namespace

void QelSetFrontFaces(const QelSSEMatrix& meshToClip) {
    // An ordinary projection has a negative determinant, hence GL_CCW. One mirroring makes it
    // positive; two cancel out.
    glFrontFace(Determinant(meshToClip) < 0 ? GL_CCW : GL_CW);
}

void QelCullBackFaces(bool cull) {
    glCullFace(GL_BACK);
    if (cull)
        glEnable(GL_CULL_FACE);
    else
        glDisable(GL_CULL_FACE);
}
