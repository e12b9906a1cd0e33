// Which way a surface looks, as a colour: with the bumps of its material.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelNormalsBinder : public QelProgramBinder {
public:
    QelNormalsBinder(const QelGLPass& pass, const QelRenderMode& mode);
    bool Bind(int material) override;

private:
    QelShaderParameter fBumps, fBumpTexel, fBumpStrength;
};
