// The colours of the extrusion panel and the places of its parts, unless the host has its own.
#include "overlay/styles/QelControlStyles.h"

namespace {

constexpr float4 WithAlpha(const float4& color, float alpha) {
    return float4(color.x, color.y, color.z, alpha);
}

constexpr QelColorPair Fading(const float4& color, float usualAlpha, float hoveredAlpha = 1) {
    return {WithAlpha(color, usualAlpha), WithAlpha(color, hoveredAlpha)};
}

constexpr float4 kOrange(250 / 256.0f, 175 / 256.0f, 64 / 256.0f, 1);
constexpr float4 kLightBlue(204 / 255.0f, 239 / 255.0f, 252 / 255.0f, 1);
constexpr float4 kBlue(82 / 255.0f, 99 / 255.0f, 243 / 255.0f, 1);
constexpr float4 kNavy(20 / 255.0f, 20 / 255.0f, 50 / 255.0f, 1);
constexpr float4 kSteel(135 / 255.0f, 176 / 255.0f, 189 / 255.0f, 1);
constexpr float4 kBlack(0, 0, 0, 1);
constexpr float4 kWhite(1, 1, 1, 1);

DrevaneControlStyleSheet::Ring MakeRing(const QelVector3& center, float opacity,
                                        float outlineOpacity) {
    DrevaneControlStyleSheet::Ring ring;
    ring.center = center;
    ring.full = Fading(kLightBlue, opacity);
    ring.degrees = Fading(kBlue, opacity);
    ring.outline = Fading(kNavy, outlineOpacity);
    ring.rotatorOutline = Fading(kWhite, 1);
    return ring;
}

} // namespace

DrevaneControlStyleSheet::DrevaneControlStyleSheet()
    : twist(MakeRing({90, 90, 0}, 0.5f, 0.65f)),
      bevelRing(MakeRing({75, 90, 0}, 0.85f, 0.85f)),
      inflateRing(MakeRing({105, 90, 0}, 0.85f, 0.85f)),
      bend{{86, 60, 0}, 14, Fading(kOrange, 0), Fading(kBlack, 0.5f), {}},
      shear{{86, 60, 0}, 14, {}, {}, {}},
      taper{{90, 112, 0}, 12, Fading(kOrange, 0), Fading(kBlack, 0.85f), {}},
      bevel{{70, 90, 0},
            20,
            Fading(kOrange, 0.85f),
            Fading(kBlack, 0.85f),
            Fading(kWhite, 0.25f, 0.45f)},
      inflate{{110, 90, 0},
              20,
              Fading(kOrange, 0.85f),
              Fading(kBlack, 0.75f),
              Fading(kWhite, 0.25f, 0.45f)},
      extrudeArrow(Fading(kSteel, 0.85f)),
      extrudeOutline(Fading(kBlack, 0.85f)),
      extrudeBackground(Fading(kOrange, 0)) {}
