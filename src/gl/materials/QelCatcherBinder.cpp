#include "gl/materials/QelCatcherBinder.h"

#include "gl/frame/QelMirrorImage.h"
#include "gl/materials/QelFaceCulling.h"

QelCatcherBinder::QelCatcherBinder(const QelPassInput& pass, const QelRenderMode& mode,
                                   const QelMirrorImage* mirror)
    : QelSurfaceBinder(pass, mode, QelMaterialShare::kAll), fPass(pass), fMirror(mirror) {}

bool QelCatcherBinder::Bind(int material) {
    const QelGLCachedMaterial* cached = fPass.caches.Materials().Get(material);
    QelCgSurfaceShader* program =
        fPass.caches.Shaders().ForShadowCatcher(fPass.caches.Lights().Tally().softShadows);
    if (!cached || !program) return false;
    QelCullBackFaces(false);
    program->SetMirror(fMirror ? fMirror->values
                               : QelSurfaceMirror{.colorAndOpacity = {0, 0, 0, 0}});
    Use(program, *cached);
    return true;
}
