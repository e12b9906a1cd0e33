#include "overlay/widgets/lights/QelSpotLightWidget.h"

#include <GL/gl.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "gl/context/QelGLGuards.h"
#include "gl/draw/QelUnitCircle.h"
#include "math/QelSSEVector.h"
#include "math/shapes/QelPlane.h"

namespace {

constexpr float kHandleSize = 8, kHandleReach = 14; // as it is seen, and for the pointer
constexpr int kDegreesPerSegment = 5;
constexpr float kQuarterTurn = 1.5707964f;
constexpr float4 kApex(0, 0, 0, 1);

// Parts in the order of their keys. Sides come as four fixed ones and the two of the outline, and
// each side has a handle.
enum Part : uint32_t {
    kFalloffSides = 3,
    kFalloffOutline = 7,
    kInnerCoil = 9,
    kOuterCoil = 10,
    kHotspotSides = 11,
    kHotspotOutline = 15,
    kHotspotHandles = 17,
    kFalloffHandles = 21,
};

// On the rim of a cone that opens along -z.
float4 RimPoint(float slope, float distance, float radians) {
    return float4(distance * slope * std::cos(radians), distance * slope * std::sin(radians),
                  -distance, 1);
}

// The circle of the cone at this distance, from the unit circle.
QelSSEMatrix CoilMatrix(const QelSSEMatrix& light, float slope, float distance) {
    return light * QelSSEMatrix::Translation(0, 0, -distance) *
           QelSSEMatrix::Scaling(distance * slope, distance * slope, 1);
}

float SlopeOf(float degrees) { return std::tan(QelDegToRad(degrees / 2)); }

// Where around the cone its outline runs, for an eye in the light's space. None when the viewer
// looks into the cone or along it.
std::optional<std::array<float, 2>> OutlineAngles(float slope, const float4& eye) {
    // The surface is seen edge-on where its normal (cos a, sin a, slope) is perpendicular to the
    // way to the eye.
    const float cosine = -slope * eye.z / std::hypot(eye.x, eye.y);
    if (!(std::fabs(cosine) < 1)) return std::nullopt;
    const float middle = std::atan2(eye.y, eye.x), half = std::acos(cosine);
    return std::array<float, 2>{middle - half, middle + half};
}

} // namespace

struct QelSpotLightWidget::Cone {
    float slope; // radius for each unit of distance
    float4 side, sideSelected, handle;
    uint32_t id, sides, outline, handles; // the control, and its first parts of each kind
};

QelSpotLightWidget::QelSpotLightWidget(const QelControlFrame& frame, const QelLight& light,
                                       const QelSpotLightColorTable& colors, float reach,
                                       uint32_t index)
    : fFrame(frame),
      fLight(light),
      fColors(colors),
      fParts(frame, index),
      fShapes(frame),
      fHandles(frame) {
    const bool usable = light.hotspot >= 0 && light.falloff >= 0 && light.falloff < 180;
    QEL_ASSERT(usable, "Invalid EmitCone input!");
    if (!usable) return;

    const std::vector<Coil> coils = MakeCoils(reach);
    fLength = std::ranges::max(coils, {}, &Coil::distance).distance;
    AddCone({SlopeOf(light.falloff), colors.falloffSide, colors.falloffSideSelected,
             colors.falloffPoint, kQelSpotFalloff, kFalloffSides, kFalloffOutline, kFalloffHandles},
            coils);
    AddCone({SlopeOf(std::min(light.hotspot, light.falloff)), colors.hotspotSide,
             colors.hotspotSideSelected, colors.hotspotPoint, kQelSpotHotspot, kHotspotSides,
             kHotspotOutline, kHotspotHandles},
            coils);
    const QelSSEMatrix& toWorld = light.transform;
    if (!frame.IsHitTest()) // it can't be grabbed, and would cut through the coils
        fShapes.lines.AddLine(toWorld * kApex, toWorld * float4(0, 0, -fLength, 1),
                              colors.centerLine);
    if (!light.attenuationOn) return;
    RegisterCoil(kQelSpotInnerAttenuation, kInnerCoil, light.attenuationInner);
    RegisterCoil(kQelSpotOuterAttenuation, kOuterCoil, light.attenuationOuter);
}

std::vector<QelSpotLightWidget::Coil> QelSpotLightWidget::MakeCoils(float reach) const {
    const float4& source = fColors.sourceCoil;
    const Coil near = {reach / 20, source, source, false};
    if (!fLight.attenuationOn) return {near, {reach, source, source, false}};
    const auto coil = [this](uint32_t part, float distance, const float4& color) {
        const bool filled = fFrame.IsHitTest() || fParts.IsHovered(part);
        return Coil{distance, fParts.Color(part, color, fColors.coilSelected), color, filled};
    };
    return {near, coil(kInnerCoil, fLight.attenuationInner, fColors.innerCoil),
            coil(kOuterCoil, fLight.attenuationOuter, fColors.outerCoil)};
}

void QelSpotLightWidget::AddCone(const Cone& cone, const std::vector<Coil>& coils) {
    const QelSSEMatrix toWorld = fLight.transform;
    for (const Coil& coil : coils) {
        const QelSSEMatrix m = CoilMatrix(toWorld, cone.slope, coil.distance);
        if (coil.filled) fShapes.triangles.AddDisc(m, kDegreesPerSegment, coil.color);
        if (!fFrame.IsHitTest()) fShapes.lines.AddCircle(m, kDegreesPerSegment, coil.line);
    }

    const float4 eye = Inverse(toWorld).value_or(QelSSEMatrix::Identity()) * fFrame.Eye();
    if (const auto angles = OutlineAngles(cone.slope, eye)) {
        for (uint32_t i = 0; i < 2; ++i)
            AddSide(cone, toWorld * RimPoint(cone.slope, fLength, (*angles)[i]), cone.outline + i,
                    cone.handles + i);
        return;
    }
    for (uint32_t i = 0; i < 4; ++i)
        AddSide(cone, toWorld * RimPoint(cone.slope, fLength, float(i) * kQuarterTurn),
                cone.sides + i, cone.handles + i);
}

void QelSpotLightWidget::AddSide(const Cone& cone, const float4& rimPoint, uint32_t part,
                                 uint32_t handle) {
    const float4 apex = QelSSEMatrix(fLight.transform) * kApex;
    QelControlShapes& shapes = fFrame.IsHitTest() ? fHandles : fShapes;
    shapes.lines.AddLine(apex, rimPoint, fParts.Color(part, cone.side, cone.sideSelected));
    fHandles.AddDisc(rimPoint, fFrame.Pixels(fFrame.IsHitTest() ? kHandleReach : kHandleSize),
                     fParts.Color(handle, cone.handle, fColors.pointSelected));
    const float4 plane = DragPlane(rimPoint);
    fFrame.Register({.id = cone.id, .key = fParts.Key(part), .plane = plane});
    fFrame.Register({.id = cone.id, .key = fParts.Key(handle), .plane = plane});
}

// The plane of the axis and the side. Seen edge-on it is of no use: then the one that faces the
// viewer.
float4 QelSpotLightWidget::DragPlane(const float4& rimPoint) const {
    constexpr float kEdgeOn = 0.45f;
    const QelSSEMatrix toWorld = fLight.transform;
    const float4 apex = toWorld * kApex, axisPoint = toWorld * float4(0, 0, -fLength, 1);
    const float4 middle = (apex + axisPoint) * 0.5f;
    const float4 toViewer = fFrame.DirectionToViewer(middle);
    const std::optional<float4> plane = PlaneThrough(apex, axisPoint, rimPoint);
    if (plane && std::fabs(Dot3(toViewer, *plane)) >= kEdgeOn) return *plane;
    return PlaneAt(middle, toViewer);
}

void QelSpotLightWidget::RegisterCoil(uint32_t id, uint32_t part, float distance) const {
    const QelSSEMatrix toWorld = fLight.transform;
    const float4 centre = toWorld * float4(0, 0, -distance, 1);
    fFrame.Register({.id = id,
                     .key = fParts.Key(part),
                     .plane = PlaneAt(centre, toWorld.columns[2]),
                     .values = fFrame.DirectionToViewer(centre)});
}

void QelSpotLightWidget::Draw() const {
    fShapes.DrawLines(fFrame.Pixels(fFrame.IsHitTest() ? 6 : 2.5f));
    fShapes.DrawTriangles();
    // The pointer takes a coil by the whole disc in it, through which one sees the sides and their
    // handles: it mustn't hide them.
    const QelGLAttributeGuard attributes(GL_DEPTH_BUFFER_BIT);
    if (fFrame.IsHitTest()) glDepthFunc(GL_ALWAYS);
    fHandles.DrawLines(fFrame.Pixels(6)); // only in a hit test
    fHandles.DrawTriangles();
}

QelSmallSpotLight::QelSmallSpotLight(const QelControlFrame& frame, const QelLight& light,
                                     const QelSpotLightColorTable& colors)
    : fFrame(frame), fShapes(frame) {
    constexpr float kOpening = 45;
    const float4 yellow(1, 1, 0, 1);
    const QelSSEMatrix toWorld = light.transform;
    const float length = WorldLengthOfScreenOffset(frame.screen, toWorld.columns[3],
                                                   frame.Pixels(3 * colors.unselectedConeSize));
    if (frame.IsHitTest() || !(length > 0)) return;
    const float slope = SlopeOf(kOpening);
    for (int i = 0; i < 4; ++i)
        fShapes.lines.AddLine(toWorld * kApex,
                              toWorld * RimPoint(slope, length, float(i) * kQuarterTurn), yellow);
    fShapes.lines.AddCircle(CoilMatrix(toWorld, slope, length), kDegreesPerSegment, yellow);
}
