// Shows normals as colours, including the bumps of the material.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelNormalsBinder : public QelProgramBinder {
public:
    QelNormalsBinder(const QelPassInput& pass, const QelRenderMode& mode);
    bool Bind(int material) override;

    // For triangles that lie where the texture has them, in place of Begin().
    void BeginUnrolled(const QelSSEMatrix& toClip);

private:
    QelShaderParameter fBumps, fBumpTexel, fBumpStrength;
};
