// Draws all materials with the same program.
#pragma once

#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/shaders/QelCgShader.h"

class QelProgramBinder : public QelMaterialBinder {
public:
    ~QelProgramBinder() override;
    void Begin(const QelDrawItem& item) override;
    bool Bind(int material) override;

protected:
    void Place(const QelSSEMatrix& toEye, const QelSSEMatrix& toClip);

    // Nothing is drawn without a program.
    QelProgramBinder(const QelPassInput& pass, const QelRenderMode& mode, QelCgShader* program);

    const QelPassInput& fPass;
    const QelRenderMode fMode;
    QelCgShader* const fProgram;

private:
    QelShaderParameter fModelViewProj, fModelView, fModelViewIT, fNormalMultiplier, fClipPlane,
        fMirrorPlane;
};
