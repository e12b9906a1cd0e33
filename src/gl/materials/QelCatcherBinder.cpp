/*
 * Draws surfaces with the shadow catcher program, which is chosen by the tally of soft shadows,
 * and hands it the mirror image, if there is one. The rest of the setup is left to the base class
 * through Use().
 */
#include "gl/materials/QelCatcherBinder.h"

#include "gl/frame/QelMirrorImage.h"
#include "gl/materials/QelFaceCulling.h"
#include "scene/displaylist/QelDLMaterials.h"

QelCatcherBinder::QelCatcherBinder(const QelPassInput& pass, const QelRenderMode& mode,
                                   const QelMirrorImage* mirror)
    : QelSurfaceBinder(pass, mode, QelMaterialShare::kAll), fPass(pass), fMirror(mirror) {}

// Programs of a host may ask how much light is left on the ground in shadows.
QelLightingLook QelCatcherBinder::GetLightingLook() const {
    QelLightingLook look = QelSurfaceBinder::GetLightingLook();
    look.skyIntensity = 0;
    // Without a ground material the ambient colour of the base class stays.
    if (const QelMaterial* ground = QelDLGetGroundPlaneMaterial(fPass.scene.displayList))
        look.ambient = ground->ambient;
    return look;
}

bool QelCatcherBinder::Bind(int material) {
    const QelGLCachedMaterial* cached = fPass.caches.Materials().Get(material);
    QelCgSurfaceShader* program =
        fPass.caches.Shaders().ForShadowCatcher(fPass.caches.Lights().Tally().softShadows);
    if (!cached || !program) return false;
    QelCullBackFaces(false);
    // With an opacity of 0 the program gets a reflection that adds nothing, rather than values
    // left from an earlier draw.
    program->SetMirror(fMirror ? fMirror->values
                               : QelSurfaceMirror{.colorAndOpacity = {0, 0, 0, 0}});
    Use(program, *cached);
    return true;
}
