#include "gl/materials/QelProgramBinder.h"

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelFaceCulling.h"

QelProgramBinder::QelProgramBinder(const QelPassInput& pass, const QelRenderMode& mode,
                                   QelCgShader* program)
    : fPass(pass), fMode(mode), fProgram(program) {
    if (!program) return;
    fModelViewProj = program->Find(QelCgStage::kVertex, "modelViewProj");
    fModelView = program->Find(QelCgStage::kVertex, "modelView");
    fModelViewIT = program->Find(QelCgStage::kVertex, "modelViewIT");
    fNormalMultiplier = program->Find(QelCgStage::kVertex, "normalMultiplier");
    fClipPlane = program->Find(QelCgStage::kFragment, "clippingPlane");
    fMirrorPlane = program->Find(QelCgStage::kFragment, "extraReflectionClippingPlane");
}

QelProgramBinder::~QelProgramBinder() {
    if (fProgram) fProgram->Unbind();
}

void QelProgramBinder::Begin(const QelDrawItem& item) {
    if (!fProgram) return;
    const QelSSEMatrix toEye = QelMeshToEye(fPass.view, item);
    const QelSSEMatrix toClip = fPass.view.camera->GetProjectionMatrix(QelViewPart::kTile) * toEye;
    QelSetFrontFaces(toClip);
    QelCullBackFaces(fMode.cullBackFaces);
    Place(toEye, toClip);
    if (fPass.view.cut) fProgram->Set(fClipPlane, *fPass.view.cut);
    if (fPass.view.mirror) fProgram->Set(fMirrorPlane, fPass.view.mirror->plane);
}

void QelProgramBinder::Place(const QelSSEMatrix& toEye, const QelSSEMatrix& toClip) {
    constexpr float4 kEverything(0, 0, 0, 0);
    fProgram->Set(fModelViewProj, toClip);
    fProgram->Set(fModelView, toEye);
    fProgram->Set(fModelViewIT, Transposed(Inverse(toEye).value_or(QelSSEMatrix::Identity())));
    fProgram->Set(fNormalMultiplier, 1, 1, 1);
    fProgram->Set(fClipPlane, kEverything);
    fProgram->Set(fMirrorPlane, kEverything);
    fProgram->Bind();
}

bool QelProgramBinder::Bind(int) { return fProgram != nullptr; }
