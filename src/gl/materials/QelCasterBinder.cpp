/*
 * Sets up surface programs to draw meshes as a light sees them, in the kShadowCaster variant for
 * solid casters and kShadowTint for see-through ones. Begin() must precede Bind(), which passes on
 * the transforms and opacity stored there. Bind() returns false for a material that has no part in
 * this pass.
 */
#include "gl/materials/QelCasterBinder.h"

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelShownHalf.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/materials/QelFaceCulling.h"
#include "scene/settings/QelCrossSection.h"

QelCasterBinder::QelCasterBinder(const QelPassInput& pass, QelCasters casters,
                                 const QelSSEMatrix& worldToLight, const QelSSEMatrix& projection)
    : fPass(pass),
      fCasters(casters),
      fObjectToLight(worldToLight * pass.view.camera->GetObjectTransform()) {
    fTransforms.projection = projection;
    fView.worldToEye = worldToLight;
    if (const auto half = QelGetShownHalf(*pass.scene.state))
        fView.clipPlane =
            QelTransformPlane(*half, Inverse(worldToLight).value_or(QelSSEMatrix::Identity()));
    // Both sides of a surface cast shadows, so open meshes do, too.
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
    // An item with reduced shadow opacity counts as see-through even if its material is solid.
    const bool isSeeThrough = fOpacity < 1 || fPass.caches.Materials().IsSeeThrough(material);
    if (!cached || (fCasters == QelCasters::kSeeThrough && !isSeeThrough)) return false;
    QelCgSurfaceShader* program = fPass.caches.Shaders().ForMaterial(
        material, fCasters == QelCasters::kSolid ? QelSurfaceVariant::kShadowCaster
                                                 : QelSurfaceVariant::kShadowTint);
    if (!program) return false;
    // Consecutive materials often share a program; it then stays bound and just gets new values.
    if (fBound && fBound != program) fBound->Unbind();
    fBound = program;
    program->SetTransforms(fTransforms);
    program->SetView(fView);
    program->SetMaterial(*cached->material, {});
    program->SetShadowOpacity(fOpacity);
    program->SetShadowNoise(fPass.caches.MadeTextures().ShadowNoise());
    // Colour and opacity are the only maps passed on here.
    for (const QelMapType slot : {QelOpacityMap, QelDiffuseMap})
        if (const QelTextureStore::Ref& map = cached->maps[slot])
            program->SetMap(slot, map->GLID(), map->Placement(cached->material->maps[slot]));
    program->Bind();
    return true;
}
