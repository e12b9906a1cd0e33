// Things as a light sees them: only how far away they are. See-through ones have holes.
#pragma once

#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/surface/QelCgSurfaceShader.h"

class QelCasterBinder : public QelMaterialBinder {
public:
    QelCasterBinder(const QelGLPass& pass, const QelSSEMatrix& worldToLight,
                    const QelSSEMatrix& projection);
    ~QelCasterBinder() override;
    void Begin(const QelDrawItem& item) override;
    bool Bind(int material) override;

private:
    const QelGLPass& fPass;
    const QelSSEMatrix fObjectToLight;
    QelSurfaceTransforms fTransforms; // of the mesh
    QelSurfaceView fView;
    float fOpacity = 1;
    QelCgSurfaceShader* fBound = nullptr;
};
