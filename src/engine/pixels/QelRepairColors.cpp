#include "engine/pixels/QelRepairColors.h"

#include "base/QelXMLDocProvider.h"
#include "overlay/styles/QelControlStyles.h"

std::span<const QelVector4> QelRepairColors::Get(QelShaderProviderCallback loader) {
    if (!fColors.empty()) return fColors;
    QelXMLDocProvider files(loader);
    const MeshRepairTypeColorScheme colors =
        QelReadControlStyles(loader ? files.GetDocument("oncanvascontrols.xml") : nullptr)
            .meshRepair;
    for (const float4& color : {colors.original, colors.implicit, colors.geometryRepair,
                                colors.holeFill, colors.thinShell, colors.minWallThickness})
        fColors.push_back({color.x, color.y, color.z, color.w});
    return fColors;
}
