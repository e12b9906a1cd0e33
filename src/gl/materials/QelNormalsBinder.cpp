#include "gl/materials/QelNormalsBinder.h"

#include "gl/cache/QelGLCacher.h"

QelNormalsBinder::QelNormalsBinder(const QelPassInput& pass, const QelRenderMode& mode)
    : QelProgramBinder(pass, mode, pass.caches.Shaders().UVMode()) {
    if (!fProgram) return;
    fBumps = fProgram->Find(QelCgStage::kFragment, "bump_gradient_texture");
    fBumpTexel = fProgram->Find(QelCgStage::kFragment, "bumpTextureNormalizer");
    fBumpStrength = fProgram->Find(QelCgStage::kFragment, "bumpStrength");
}

bool QelNormalsBinder::Bind(int material) {
    if (!fProgram) return false;
    const QelGLCachedMaterial* cached = fPass.caches.Materials().Get(material);
    const QelTextureStore::Ref bumps = cached ? cached->maps[QelBumpMap] : nullptr;
    if (!bumps) {
        fProgram->Set(fBumpStrength, 0);
        return true;
    }
    fProgram->SetTexture(fBumps, bumps->GLID());
    fProgram->Set(fBumpTexel, 1 / float(bumps->Width()), 1 / float(bumps->Height()), 0, 0);
    fProgram->Set(fBumpStrength, cached->material->maps[QelBumpMap].strength);
    return true;
}

void QelNormalsBinder::BeginUnrolled(const QelSSEMatrix& toClip) {
    if (fProgram) Place(QelSSEMatrix::Identity(), toClip);
}
