#include "gl/materials/QelCasterBinder.h"

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelShownHalf.h"
#include "gl/materials/QelFaceCulling.h"
#include "scene/settings/QelCrossSection.h"

QelCasterBinder::QelCasterBinder(const QelGLPass& pass, const QelSSEMatrix& worldToLight,
                                 const QelSSEMatrix& projection)
    : fPass(pass), fObjectToLight(worldToLight * pass.view.camera->GetObjectTransform()) {
    fTransforms.projection = projection;
    fView.worldToEye = worldToLight;
    if (const auto half = QelGetShownHalf(*pass.scene.state))
        fView.clipPlane =
            QelTransformPlane(*half, Inverse(worldToLight).value_or(QelSSEMatrix::Identity()));
    QelCullBackFaces(false);
}

QelCasterBinder::~QelCasterBinder() {
    if (fBound) fBound->Unbind();
}

void QelCasterBinder::Begin(const QelDrawItem& item) {
    fTransforms.modelView = fObjectToLight * QelSSEMatrix(item.transform);
    fOpacity = item.shadowOpacity;
}

bool QelCasterBinder::Bind(int material) {
    const QelGLCachedMaterial* cached = fPass.caches.Materials().Get(material);
    QelCgSurfaceShader* program =
        cached ? fPass.caches.Shaders().ForMaterial(material, QelSurfaceVariant::kShadowCaster)
               : nullptr;
    if (!program) return false;
    if (fBound && fBound != program) fBound->Unbind();
    fBound = program;
    program->SetTransforms(fTransforms);
    program->SetView(fView);
    program->SetMaterial(*cached->material, {});
    program->SetShadowOpacity(fOpacity);
    if (const QelTextureStore::Ref& opacity = cached->maps[QelOpacityMap])
        program->SetMap(QelOpacityMap, opacity->GLID(),
                        opacity->Placement(cached->material->maps[QelOpacityMap]));
    program->Bind();
    return true;
}
