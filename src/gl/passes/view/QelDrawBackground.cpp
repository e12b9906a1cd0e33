#include "gl/passes/view/QelDrawBackground.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelPictureArea.h"
#include "records/QelRenderState.h"
#include "scene/lights/QelLights.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

// Numbers that are read from the pixels must not mix with a picture.
bool HasBackground(const QelRenderState& state) {
    const QelRenderSettings& settings = state.currentRenderSettings;
    if (state.printPreview || settings.projection == QEL_PROJECT_REVERSE_TEXTURE) return false;
    return !QelShowsExactColors(settings);
}

// Draws on the far plane what the tile shows of the picture.
void DrawOnFarPlane(const QelGLCamera& camera, const QelPixelArea& picture) {
    constexpr float kFarthest = 0.999999f;
    const QelPixelArea tile = QelTileArea(camera);
    const QelPixelArea seen = {std::max(tile.left, picture.left), std::max(tile.top, picture.top),
                               std::min(tile.right, picture.right),
                               std::min(tile.bottom, picture.bottom)};
    if (seen.left >= seen.right || seen.top >= seen.bottom) return;
    const auto draw = [&](float column, float row) {
        // The tile's first row is drawn at the bottom; the picture's is the end of its texture.
        const float4 place =
            camera.UnprojectViewportPoint((column - tile.left) / (tile.right - tile.left),
                                          (row - tile.top) / (tile.bottom - tile.top), kFarthest);
        glTexCoord2f((column - picture.left) / (picture.right - picture.left),
                     1 - (row - picture.top) / (picture.bottom - picture.top));
        glVertex3f(place.x, place.y, place.z);
    };
    glBegin(GL_QUADS);
    draw(seen.left, seen.top);
    draw(seen.left, seen.bottom);
    draw(seen.right, seen.bottom);
    draw(seen.right, seen.top);
    glEnd();
}

void SetBlending(const QelGLTarget& target, float opacity) {
    glDepthMask(GL_FALSE);
    glDisable(GL_CULL_FACE);
    if (opacity < 1)
        target.ApplyBlending();
    else
        glDisable(GL_BLEND);
}

void SetProgram(const QelPassInput& pass, uint32_t image, float alpha, QelCgShader* program) {
    const QelGLCamera& camera = *pass.view.camera;
    const QelImageBasedLight* light = pass.caches.Surroundings().Light();
    const auto set = [&](QelCgStage stage, const char* name, const auto&... values) {
        program->Set(program->Find(stage, name), values...);
    };
    const QelSSEMatrix& toEye = camera.GetModelViewMatrix();
    const bool isSky = light && light->isOn && pass.scene.state->backgroundFromIBL;
    const QelVector3 tint = isSky ? QelLightGetImageTint(light->light) : QelVector3{1, 1, 1};
    set(QelCgStage::kVertex, "modelViewProj",
        camera.GetProjectionMatrix(QelViewPart::kTile) * toEye);
    // Parallel rays all lead to one place in the sky: straight on.
    set(QelCgStage::kVertex, "justModelView",
        camera.IsOrthographic()
            ? QelSSEMatrix::Translation(0, 0, -1) * QelSSEMatrix::Scaling(0, 0, 0)
            : toEye);
    set(QelCgStage::kFragment, "reflectionTransformation",
        camera.GetReflectionTextureMatrix(light ? QelSSEMatrix(light->light.transform)
                                                : QelSSEMatrix::Identity()));
    set(QelCgStage::kFragment, "environmentColor", tint.x, tint.y, tint.z, alpha);
    program->SetTexture(program->Find(QelCgStage::kFragment, "environment_texture"), image);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
}

} // namespace

void QelDrawBackground(const QelPassInput& pass, float opacity) {
    const QelRenderState& state = *pass.scene.state;
    if (!HasBackground(state)) return;
    const auto image =
        pass.caches.Surroundings().Behind(pass.scene, pass.view, pass.scene.inBetween);
    if (!image) return;
    const bool surrounds = pass.caches.Surroundings().AreAllAround(state);
    QelCgShader* program = pass.caches.Shaders().Background(
        surrounds ? QelBackgroundProgram::kSurroundings : QelBackgroundProgram::kPicture);
    if (!program) {
        QelLogPrint("--- WARNING: Environment Background rendering FAILED!\n");
        return;
    }
    QelLogPrint("BACKGROUND RENDERING -Valid Background Texture is on!!\n");

    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT);
    SetBlending(pass.target, opacity);
    const float opaque = pass.target.keepsTransmittance ? 0.0f : 1.0f;
    SetProgram(pass, image->texture, opacity < 1 ? opacity : opaque, program);
    program->Bind();
    const QelGLCamera& camera = *pass.view.camera;
    DrawOnFarPlane(camera, surrounds ? QelTileArea(camera) : QelPictureArea(state, camera));
    program->Unbind();
    QelGLErrorCheckpoint();
}
