#include "gl/materials/QelMakeSurfaceSky.h"

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelRenderState.h"
#include "scene/lights/QelLights.h"

namespace {

void AddLight(const QelImageBasedLight& light, const QelGLCamera& camera, QelSurfaceSky* sky) {
    const float intensity = light.isOn ? light.light.intensity : 0;
    const QelHarmonics& harmonics = light.irradiance;
    sky->eyeToLight = camera.GetReflectionTextureMatrix(light.light.transform);
    sky->lightColor = light.light.color;
    sky->irradiance = {harmonics.red, harmonics.green, harmonics.blue};
    for (QelSSEMatrix& matrix : *sky->irradiance)
        for (float4& column : matrix.columns)
            column = column * intensity;
}

QelSurfaceSky MakeSky(const QelPassInput& pass, const QelGLCachedMaterial* material) {
    const QelGLCamera& camera = *pass.view.camera;
    const QelImageBasedLight* light = pass.caches.Surroundings().Light();
    QelSurfaceSky sky;
    sky.eyeToImage = camera.GetTextureMatrix();
    sky.lightingEffects = pass.scene.state->lightingEffectsMode;
    if (light) AddLight(*light, camera, &sky);
    if (light && light->isOn && !pass.scene.state->iblOff)
        sky.shine = light->light.intensity * light->light.color;

    // A material's own surroundings hide those of the scene.
    if (material && material->maps[QelSphereEnvironmentMap]) {
        const QelTextureStore::Ref& own = material->maps[QelSphereEnvironmentMap];
        sky.image = own->GLID();
        sky.blurredImage = own->Pyramid();
        sky.placement = own->Placement(material->material->maps[QelSphereEnvironmentMap]);
        return sky;
    }
    sky.color = sky.shine;
    if (!light || !light->image || pass.scene.state->iblOff) return sky;
    // However dim the light is, its image is seen in mirrors as it is in the sky.
    if (light->isOn) sky.color = QelLightGetImageTint(light->light);
    sky.image = light->image->GLID();
    sky.blurredImage = light->image->Pyramid();
    sky.eyeToImage = sky.eyeToLight;
    sky.highlights = light->isOn ? light->light.intensity : 0;
    return sky;
}

// What stands behind a mirror has its surroundings there, too.
QelSSEMatrix MirrorOf(const QelPassInput& pass) {
    const QelSSEMatrix toEye = pass.view.camera->GetModelViewMatrix();
    return toEye * QelSSEMatrix(pass.view.mirror->matrix) *
           Inverse(toEye).value_or(QelSSEMatrix::Identity());
}

} // namespace

QelSurfaceSky QelMakeSurfaceSky(const QelPassInput& pass, const QelGLCachedMaterial* material) {
    QelSurfaceSky sky = MakeSky(pass, material);
    if (pass.scene.state->printPreview) { // a print has lights of its own
        sky.irradiance.reset();
        sky.highlights = 0;
    }
    if (!pass.view.mirror) return sky;
    const QelSSEMatrix mirrored = MirrorOf(pass);
    sky.eyeToLight = sky.eyeToLight * mirrored;
    sky.eyeToImage = sky.eyeToImage * mirrored;
    return sky;
}

QelSurfaceBackdrop QelMakeSurfaceBackdrop(const QelPassInput& pass) {
    const QelSurroundings& surroundings = pass.caches.Surroundings();
    const QelImageBasedLight* light = surroundings.Light();
    const QelGLCamera& camera = *pass.view.camera;
    QelSurfaceBackdrop backdrop;
    backdrop.eyeToImage = light ? camera.GetReflectionTextureMatrix(light->light.transform)
                                : camera.GetTextureMatrix();
    if (pass.view.mirror) backdrop.eyeToImage = backdrop.eyeToImage * MirrorOf(pass);
    if (const auto image = surroundings.Behind(pass.scene, pass.view, pass.scene.inBetween)) {
        backdrop.image = image->texture;
        backdrop.isAllAround = surroundings.AreAllAround(*pass.scene.state);
    } else if (light && light->image) {
        backdrop.image = light->image->GLID();
    }
    return backdrop;
}
