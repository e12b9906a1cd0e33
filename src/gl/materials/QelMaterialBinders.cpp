#include "gl/materials/QelMaterialBinders.h"

#include "gl/materials/QelDepthBinder.h"
#include "gl/materials/QelFlatColorBinder.h"
#include "gl/materials/QelGlassBinder.h"
#include "gl/materials/QelNormalsBinder.h"
#include "gl/materials/QelSurfaceBinder.h"

std::unique_ptr<QelMaterialBinder> QelMakeMaterialBinder(const QelPassInput& pass,
                                                         const QelRenderMode& mode,
                                                         QelMaterialShare share) {
    switch (mode.shading) {
        case k3DStyleConstant:
        case k3DStyleUnlitLines:
        case k3DStylePresetEdges:
        case k3DStyleRaytraceOverlay:
            return std::make_unique<QelFlatColorBinder>(pass, mode);
        case k3DStyleBoundingBox:
            if (mode.primitive == QelPrimitive::kTriangles)
                return std::make_unique<QelGlassBinder>(pass, mode);
            return std::make_unique<QelFlatColorBinder>(pass, mode);
        case k3DStyleDepth:
        case k3DStyleDepthNoColor:
            return std::make_unique<QelDepthBinder>(pass, mode);
        case k3DStyleNormals:
            return std::make_unique<QelNormalsBinder>(pass, mode);
        default:
            return std::make_unique<QelSurfaceBinder>(pass, mode, share);
    }
}
