#include "overlay/widgets/lights/QelLightOutlineWidget.h"

#include <GL/gl.h>

#include <cmath>

#include "math/QelSSEVector.h"
#include "scene/lights/QelLightOutlines.h"
#include "scene/lights/QelLightPlacement.h"

namespace {

constexpr float kHandleSize = 8;
constexpr float kRimInside = 8, kRimOutside = 10; // of an ellipse

enum Part : uint32_t {
    kEllipse = 28,
    kEllipseCentre = 29,
    kLongAxis = 30,
    kShortAxis = 31,
    kSkirt = 32,
    kHotspotEllipse = 33,
    kPointCentre = 52,
    kOuterCircle = 55,
    kInnerCircle = 56,
};

// Calls `use` with the two ends of every piece of the outline that there is.
template <typename Use>
void ForEachSegment(const QelConeOutline& outline, const Use& use) {
    for (int i = 0; i < kQelOutlinePoints; ++i) {
        const int next = (i + 1) % kQelOutlinePoints;
        if (outline.hits[i] && outline.hits[next]) use(outline.points[i], outline.points[next]);
    }
}

void AddCircle(GLLineCache& lines, const QelOutline& circle, const float4& color) {
    for (int i = 0; i < kQelOutlinePoints; ++i)
        lines.AddLine(circle[i], circle[(i + 1) % kQelOutlinePoints], color);
}

// A band along the outline, as wide on the screen as `pixels` tells; with a negative width it lies
// inside.
void AddRim(GLTriangleCache& triangles, const QelControlFrame& frame, const QelConeOutline& outline,
            float pixels, const float4& color) {
    const auto moved = [&](const float4& p) {
        const float width = WorldLengthOfScreenOffset(frame.screen, p, 2 * frame.Pixels(pixels));
        return p + Normalized(p - outline.centre, 1e-30f) * std::copysign(width, pixels);
    };
    ForEachSegment(outline, [&](const float4& a, const float4& b) {
        triangles.AddQuad({a, b, moved(b), moved(a)}, color);
    });
}

// The part of a spot light's cone that is fully lit.
QelLight HotspotOf(const QelLight& light) {
    QelLight hotspot = light;
    const float share = (QelSpotLightHotspotFromExponent(light.spotExponent) + 100) / 200;
    hotspot.falloff = light.falloff * share;
    hotspot.hotspot = 0;
    return hotspot;
}

} // namespace

QelLightOutlineWidget::QelLightOutlineWidget(const QelControlFrame& frame, const QelLight& light,
                                             const QelLightingPlane& plane,
                                             const QelControlStyles& styles, uint32_t index)
    : fFrame(frame), fParts(frame, index), fPlane(plane.plane), fShapes(frame), fHandles(frame) {
    if (light.type == kQelLightSpot) AddSpotLight(light, plane.reference, styles.spotLight);
    if (light.type == kQelLightPoint) AddPointLight(light, styles.pointLight);
}

void QelLightOutlineWidget::Register(const Handle& handle) const {
    fFrame.Register({.id = handle.id, .key = fParts.Key(handle.part), .plane = fPlane});
}

void QelLightOutlineWidget::AddSpotLight(const QelLight& light, const float4& reference,
                                         const QelSpotLightColorTable& colors) {
    const auto outline = QelComputeSpotLightConeOutline(light, fPlane, true, &reference);
    if (!outline) return;
    fMiddle = outline->centre;

    AddRim(fShapes.triangles, fFrame, *outline, kRimOutside, fParts.Color(kSkirt, colors.skirt));
    Register({kSkirt, kQelSpotSkirt, colors.skirt});
    const float4 edge = fParts.Color(kEllipse, colors.outline, colors.falloffSideSelected);
    if (fFrame.IsHitTest()) {
        // A drag inside moves the light.
        const float4 inside = fParts.Color(kEllipseCentre, colors.outlineCenter);
        ForEachSegment(*outline, [&](const float4& a, const float4& b) {
            fShapes.triangles.AddTriangle(outline->centre, a, b, inside);
        });
        AddRim(fShapes.triangles, fFrame, *outline, -kRimInside, edge);
        Register({kEllipse, kQelSpotOutline, colors.outline});
    } else {
        ForEachSegment(
            *outline, [&](const float4& a, const float4& b) { fShapes.lines.AddLine(a, b, edge); });
    }
    if (const auto hotspot = QelComputeSpotLightConeOutline(HotspotOf(light), fPlane)) {
        const float4 color = fParts.Color(kHotspotEllipse, colors.hotspotOutline);
        ForEachSegment(*hotspot, [&](const float4& a, const float4& b) {
            fShapes.lines.AddLine(a, b, color);
        });
        Register({kHotspotEllipse, kQelSpotHotspotOutline, colors.hotspotOutline});
    }
    AddCentre({kEllipseCentre, kQelSpotCentre, colors.outlineCenter});
    if (!outline->closed) return;
    AddKnobs({kLongAxis, kQelSpotLongAxis, colors.longAxis}, outline->axisA);
    AddKnobs({kShortAxis, kQelSpotShortAxis, colors.shortAxis}, outline->axisB);
}

void QelLightOutlineWidget::AddPointLight(const QelLight& light,
                                          const QelPointLightColorTable& colors) {
    constexpr float kHeightAbovePlane = -1; // in place of a radius
    const float radius = light.attenuationOn ? light.attenuationOuter : kHeightAbovePlane;
    const auto outer = QelComputePointLightRadiusOutline(light, radius, fPlane);
    if (!outer) return;
    fMiddle = outer->centre;
    AddCircle(fShapes.lines, outer->circle,
              fParts.Color(kOuterCircle, colors.outerCircle, colors.selected));
    Register({kOuterCircle, kQelPointOuterCircle, colors.outerCircle});
    if (light.attenuationOn) {
        const auto inner = QelComputePointLightRadiusOutline(light, light.attenuationInner, fPlane);
        if (inner) {
            AddCircle(fShapes.lines, inner->circle,
                      fParts.Color(kInnerCircle, colors.innerCircle, colors.selected));
            Register({kInnerCircle, kQelPointInnerCircle, colors.innerCircle});
        }
    }
    AddCentre({kPointCentre, kQelPointCentre, colors.center});
}

void QelLightOutlineWidget::AddCentre(const Handle& handle) {
    if (fFrame.IsHitTest())
        fHandles.AddDisc(*fMiddle, fFrame.Pixels(3 * kHandleSize),
                         fParts.Color(handle.part, handle.color));
    fHandles.AddIcon("Pin_Selected.png", *fMiddle);
    Register(handle);
}

void QelLightOutlineWidget::AddKnobs(const Handle& handle, const std::array<float4, 2>& ends) {
    for (const float4& end : ends) {
        if (fFrame.IsHitTest())
            fHandles.AddDisc(end, fFrame.Pixels(3 * kHandleSize),
                             fParts.Color(handle.part, handle.color));
        fHandles.AddIcon("HUDHandleSM.png", end);
    }
    Register(handle);
}

void QelLightOutlineWidget::Draw() const {
    // All of it lies in one plane: what comes later lies over what was there.
    glDisable(GL_DEPTH_TEST);
    fShapes.DrawTriangles();
    fShapes.DrawLines(fFrame.Pixels(fFrame.IsHitTest() ? 6 : 1.5f));
    fHandles.DrawTriangles();
    fHandles.DrawImages();
    glEnable(GL_DEPTH_TEST);
}
