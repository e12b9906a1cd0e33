#include "overlay/widgets/lights/QelPointLightWidget.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"

namespace {

enum Part : uint32_t { kInnerSphere = 50, kOuterSphere = 51 };

bool CanBeDrawn(const QelLight& light) {
    const float inner = light.attenuationInner, outer = light.attenuationOuter;
    return QEL_ASSERT(std::ranges::all_of(light.transform.m,
                                          [](float value) { return std::isfinite(value); }),
                      "Bad float value in a point light matrix!") &&
           QEL_ASSERT(!light.attenuationOn || std::isfinite(inner + outer),
                      "Bad float values in attenuation") &&
           QEL_ASSERT(!light.attenuationOn || (inner >= 0 && inner <= outer),
                      "Impossible/inconsistent float values in attenuation");
}

} // namespace

QelPointLightWidget::QelPointLightWidget(const QelControlFrame& frame, const QelLight& light,
                                         const QelPointLightColorTable& colors, bool selected,
                                         uint32_t index)
    : fFrame(frame), fShapes(frame) {
    if (!selected && frame.IsHitTest()) return;
    if (!CanBeDrawn(light)) return;

    if (selected && light.attenuationOn)
        AddFadingSpheres(light, colors, QelControlParts(frame, index));
    if (!frame.IsHitTest()) AddSmallSphere(light, colors);
}

void QelPointLightWidget::AddFadingSpheres(const QelLight& light,
                                           const QelPointLightColorTable& colors,
                                           const QelControlParts& parts) {
    const auto add = [&](uint32_t part, float radius) {
        float4 coils[3];
        for (int i = 0; i < 3; ++i)
            coils[i] = parts.Color(part, colors.coils[i], colors.selected);
        fShapes.AddWireSphere(light.transform, radius, coils);
    };
    add(kInnerSphere, light.attenuationInner);
    add(kOuterSphere, light.attenuationOuter);
}

void QelPointLightWidget::AddSmallSphere(const QelLight& light,
                                         const QelPointLightColorTable& colors) {
    const QelSSEMatrix place = WithoutScale(light.transform);
    const float radius = WorldLengthOfScreenOffset(fFrame.screen, place.columns[3],
                                                   fFrame.Pixels(colors.sphereRadius));
    fShapes.AddWireSphere(place, radius, {colors.sphere, colors.sphere, colors.sphere});
}

void QelPointLightWidget::Draw() const {
    fShapes.DrawLines(fFrame.Pixels(2));
    fShapes.DrawTriangles();
    fShapes.DrawImages();
}
