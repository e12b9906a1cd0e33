// What a shadow map records: how far solid surfaces are from the light, or how much light
// transparent ones let through.
#pragma once

#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelPassInput.h"
#include "gl/surface/QelCgSurfaceShader.h"

enum class QelCasters { kSolid, kSeeThrough };

class QelCasterBinder : public QelMaterialBinder {
public:
    QelCasterBinder(const QelPassInput& pass, QelCasters casters, const QelSSEMatrix& worldToLight,
                    const QelSSEMatrix& projection);
    ~QelCasterBinder() override;
    void Begin(const QelDrawItem& item) override;
    bool Bind(int material) override;

private:
    const QelPassInput& fPass;
    const QelCasters fCasters;
    const QelSSEMatrix fObjectToLight;
    QelSurfaceTransforms fTransforms; // of the mesh
    QelSurfaceView fView;
    float fOpacity = 1;
    QelCgSurfaceShader* fBound = nullptr;
};
