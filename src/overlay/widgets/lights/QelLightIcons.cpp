#include "overlay/widgets/lights/QelLightIcons.h"

#include <GL/gl.h>

#include <algorithm>
#include <cmath>

#include "gl/draw/QelUnitCircle.h"
#include "math/QelVector.h"

namespace {

constexpr uint32_t kFirstPart = 60;
constexpr uint32_t kLastOwnPart = 16; // later icons share the one before it
constexpr int kMostTries = 300;       // 84 go once round the view
constexpr float kDark = 0.4f;
constexpr float4 kWhite(1, 1, 1, 1), kBlack(0, 0, 0, 1);

float Brightest(float r, float g, float b) { return std::max({r, g, b}); }

float IconSize(const QelControlFrame& frame, const InfiniteLightWidgetColorScheme& colors) {
    constexpr float kLargest = 1000, kDiscShare = 0.75f;
    float size = colors.iconSize;
    if (colors.percentageForIconSize) {
        const float share =
            std::min(frame.screen.width, frame.screen.height) * colors.iconPercentage * 0.01f;
        if (share >= 0 && share <= kLargest) size = share;
    }
    return frame.Pixels(size * kDiscShare);
}

float Margin(const QelOverlayState& overlay, float size) {
    constexpr float kGap = 2;
    if (!overlay.drawHighlightBoundary) return size / 2;
    return size / 2 + static_cast<float>(overlay.highlightBoundaryWidth) + kGap;
}

QelVector2 Turned(const QelVector2& v, float degrees) {
    const float c = std::cos(QelDegToRad(degrees));
    const float s = std::sin(QelDegToRad(degrees));
    return {c * v.x - s * v.y, s * v.x + c * v.y};
}

const char* ImageOf(const QelLight& light) {
    const bool dark = Brightest(light.color.x, light.color.y, light.color.z) < kDark;
    switch (light.type) {
        case kQelLightSpot:
            return dark ? "Property3DSpotLight_Dk.png" : "Property3DSpotLight.png";
        case kQelLightPoint:
            return dark ? "Property3DPointLight_Dk.png" : "Property3DPointLight.png";
        default:
            return dark ? "Property3DDirectionalLight_Dk.png" : "Property3DDirectionalLight.png";
    }
}

} // namespace

QelLightIcons::QelLightIcons(const QelControlFrame& frame,
                             const InfiniteLightWidgetColorScheme& colors)
    : fFrame(frame),
      fColors(colors),
      fParts(frame),
      fSize(IconSize(frame, colors)),
      fMargin(Margin(frame.overlay, fSize)) {}

std::optional<QelVector2> QelLightIcons::DirectionTo(const QelLight& light) const {
    const QelSSEMatrix toWorld = light.transform;
    if (light.type == kQelLightInfinite)
        return QelDirectionOnScreen(fFrame.view, toWorld.columns[2]);
    const float4 position = toWorld.columns[3];
    if (fFrame.screen.Shows(position)) return std::nullopt;
    return QelDirectionOfPoint(fFrame.view, position);
}

bool QelLightIcons::IsFree(const QelVector2& pixel) const {
    return std::ranges::none_of(fPlaces, [&](const QelVector2& other) {
        return std::hypot(other.x - pixel.x, other.y - pixel.y) < fSize;
    });
}

// Turns away from icons that are there already, in growing steps.
float4 QelLightIcons::FindPlace(QelVector2 direction) {
    const auto pixelOf = [this](const float4& place) {
        const float4 p = fFrame.screen.Project(place).value_or(float4(0.0f));
        return QelVector2{p.x * fFrame.screen.width / 2, p.y * fFrame.screen.height / 2};
    };
    const float4 wanted = QelPointAtBorder(fFrame.screen, direction, fMargin);
    float4 place = wanted;
    for (int i = 1; !fFull && !IsFree(pixelOf(place)); ++i) {
        fFull = i > kMostTries;
        direction = Turned(direction, 0.1f * float(i));
        place = fFull ? wanted : QelPointAtBorder(fFrame.screen, direction, fMargin);
    }
    fPlaces.push_back(pixelOf(place));
    return place;
}

void QelLightIcons::AddOutline(QelControlShapes& shapes, const float4& place,
                               const float4& icon) const {
    const float4 contrast = Brightest(icon.x, icon.y, icon.z) >= 0.5f ? kBlack : kWhite;
    shapes.AddDisc(place, fSize + fFrame.Pixels(2 * fColors.outlineThickness),
                   fColors.contrastOutline ? contrast : fColors.outline);
}

void QelLightIcons::Draw(const QelLight& light, bool highlighted) {
    if (light.type == kQelLightImageBased) return;
    const uint32_t part = kFirstPart + (fCount <= kLastOwnPart ? fCount : kLastOwnPart - 1);
    ++fCount;
    const std::optional<QelVector2> direction = DirectionTo(light);
    if (!direction) return;

    const bool lit = highlighted || fParts.IsHovered(part);
    float4 color = fColors.icon;
    if (fColors.iconInLightColor) color = float4(light.color.x, light.color.y, light.color.z, 1);
    if (lit && !fColors.outlineForHover) color = fColors.iconHovered;

    QelControlShapes shapes(fFrame);
    const float4 place = FindPlace(*direction);
    if (lit && fColors.outlineForHover && !fFrame.IsHitTest()) AddOutline(shapes, place, color);
    shapes.AddDisc(place, fSize, fParts.Color(part, color));
    shapes.AddIcon(ImageOf(light), place);
    fFrame.Register({.id = kQelLightIcon, .key = fParts.Key(part), .light = &light});

    glDisable(GL_DEPTH_TEST);
    shapes.DrawTriangles();
    shapes.DrawImages();
    glEnable(GL_DEPTH_TEST);
}
