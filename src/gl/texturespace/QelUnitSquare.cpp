#include "gl/texturespace/QelUnitSquare.h"

#include <GL/glew.h>

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelPassInput.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelRenderState.h"

namespace {

// The host may have a matrix of its own, from the square to the pixels of its view.
QelSSEMatrix PlaceByHost(const QelMatrix& toPixels, const QelGLTarget& target) {
    const auto projection =
        OrthographicProjection({0, float(target.width), 0, float(target.height), -1, 1});
    return projection.value_or(QelSSEMatrix::Identity()) * QelSSEMatrix(toPixels);
}

// The first row of pixels lies at the bottom, as the picture is read back.
QelSSEMatrix PlaceTile(const QelGLCamera& camera) {
    const float4 tile = camera.GetTileFractions();
    return OrthographicProjection({tile.x, tile.z, tile.w, tile.y, -1, 1})
        .value_or(QelSSEMatrix::Identity());
}

} // namespace

QelUnitSquare::QelUnitSquare(const QelPassInput& pass)
    : fAttributes(GL_ENABLE_BIT | GL_POLYGON_BIT | GL_TRANSFORM_BIT | GL_CURRENT_BIT |
                  GL_COLOR_BUFFER_BIT | GL_TEXTURE_BIT | GL_LINE_BIT | GL_POINT_BIT) {
    const QelMatrix* toPixels = pass.scene.state->paintModelviewMatrix;
    fToClip = toPixels ? PlaceByHost(*toPixels, pass.target) : PlaceTile(*pass.view.camera);
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(fToClip.Data());
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity(); // normals stay as they are

    for (const GLenum mixing :
         {GL_LIGHTING, GL_TEXTURE_2D, GL_CULL_FACE, GL_BLEND, GL_DITHER, GL_MULTISAMPLE,
          GL_POLYGON_SMOOTH, GL_DEPTH_TEST, GL_ALPHA_TEST, GL_CLIP_PLANE0})
        glDisable(mixing);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}
