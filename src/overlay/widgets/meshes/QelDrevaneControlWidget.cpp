#include "overlay/widgets/meshes/QelDrevaneControlWidget.h"

#include <cmath>

#include "gl/draw/QelUnitCircle.h"

namespace {

constexpr uint32_t kBevelFace = 2; // the host's mode
constexpr int kDegreesPerSegment = 5;

// The handles in the order of their keys, which is that of their part indices.
enum Handle : uint32_t {
    kBend = 150,
    kTwist,
    kExtrude,
    kTaper,
    kBevelStrength,
    kBevelAngle,
    kInflateStrength,
    kInflateAngle,
    kEnd,
};

using Quad = float4[4];

constexpr Quad kSquare = {{-1, -1, 0, 1}, {-1, 1, 0, 1}, {1, 1, 0, 1}, {1, -1, 0, 1}};
constexpr Quad kTrapezoid = {
    {-1, 0.2f, 0, 1}, {-0.5f, -0.7f, 0, 1}, {0.5f, -0.7f, 0, 1}, {1, 0.2f, 0, 1}};
constexpr Quad kBase = {{-1, 0.2f, 0, 1}, {1, 0.2f, 0, 1}, {1, 1, 0, 1}, {-1, 1, 0, 1}};
constexpr Quad kSlanted = {{0, 0, 0, 1}, {0.5f, -1, 0, 1}, {1.5f, -1, 0, 1}, {1, 0, 0, 1}};

QelSSEMatrix Scaled(const QelSSEMatrix& m, float scale) {
    return m * QelSSEMatrix::Scaling(scale, scale, 1);
}

void AddOutline(GLLineCache& lines, const QelSSEMatrix& m, const Quad& quad, const float4& color) {
    lines.AddQuadOutline({m * quad[0], m * quad[1], m * quad[2], m * quad[3]}, color);
}

// Between a square and the smaller one inside it.
void AddFrame(GLTriangleCache& triangles, const QelSSEMatrix& outer, const QelSSEMatrix& inner,
              const float4& color) {
    for (int i = 0; i < 4; ++i) {
        const float4 &a = kSquare[i], &b = kSquare[(i + 1) % 4];
        triangles.AddQuad({outer * a, outer * b, inner * b, inner * a}, color);
    }
}

// What a disc has beyond the square inside it.
void AddSegments(GLTriangleCache& triangles, const QelSSEMatrix& disc, const float4& color) {
    const auto at = [&disc](int degrees) {
        return disc * QelUnitCirclePoint(QelDegToRad(float(degrees)));
    };
    for (int corner = 45; corner < 405; corner += 90)
        for (int a = corner; a < corner + 90; a += kDegreesPerSegment)
            triangles.AddTriangle(at(corner), at(a), at(a + kDegreesPerSegment), color);
}

} // namespace

// Angles in the ring, in degrees. `sweep` is what there is of it.
struct QelDrevaneControlWidget::Turn {
    float start, sweep, zero, direction;
    bool limited;

    static const Turn kTwist, kBevel, kInflation;

    QelDrevaneRingRecord Describe(const Ring& ring) const {
        return {.frame = QelPanel::Placed(ring.center, ring.outerDiameter),
                .zeroAngle = zero,
                .direction = direction,
                .limited = limited,
                .pad73 = {},
                .minimumAngle = limited ? start : 0,
                .maximumAngle = limited ? start + sweep : 0};
    }
};

constexpr QelDrevaneControlWidget::Turn QelDrevaneControlWidget::Turn::kTwist = {0, 360, -90, 1,
                                                                                 false};
constexpr QelDrevaneControlWidget::Turn QelDrevaneControlWidget::Turn::kBevel = {90, 180, 180, 1,
                                                                                 true};
constexpr QelDrevaneControlWidget::Turn QelDrevaneControlWidget::Turn::kInflation = {-90, 180, 0,
                                                                                     -1, true};

QelDrevaneControlWidget::QelDrevaneControlWidget(const QelControlFrame& frame, const float4& anchor,
                                                 const QelDrevaneControlState& state,
                                                 const DrevaneControlStyleSheet& style)
    : fFrame(frame),
      fState(state),
      fStyle(style),
      fParts(frame),
      fPanel(frame, anchor, frame.Pixels(style.size)) {
    if (state.mode == kBevelFace) {
        AddBevel();
        AddInflation();
    } else {
        AddBend();
        AddTwist();
        AddTaper();
        AddExtrude();
    }
    Register();
}

float4 QelDrevaneControlWidget::Color(uint32_t handle, const QelColorPair& colors) const {
    float4 color = fParts.Color(handle, colors.usual, colors.hovered);
    constexpr float kFaint = 0.4f;
    if (fState.fadeOnHover && !fFrame.IsHitTest() && !fParts.IsHovered(handle))
        color.w *= fStyle.inactiveOpacity * kFaint;
    return color;
}

float4 QelDrevaneControlWidget::PictureColor(uint32_t handle, const float4& color) const {
    return fFrame.IsHitTest() ? float4(0.0f) : Color(handle, {color, color});
}

// Stays as bright as its handle, or counts as none that the pointer could be over.
float4 QelDrevaneControlWidget::WashColor(uint32_t handle) const {
    return PictureColor(fStyle.fadeWash ? handle : 0, fStyle.wash);
}

void QelDrevaneControlWidget::AddRing(const Ring& ring, const Turn& turn, const float4& color) {
    fPanel.triangles.AddRingSector(QelPanel::Placed(ring.center, ring.innerDiameter),
                                   QelPanel::Placed(ring.center, ring.outerDiameter), turn.start,
                                   turn.sweep, kDegreesPerSegment, color);
}

void QelDrevaneControlWidget::AddMeter(uint32_t handle, const Ring& ring, const Turn& turn,
                                       float angle) {
    const QelSSEMatrix outer = QelPanel::Placed(ring.center, ring.outerDiameter);
    const QelSSEMatrix inner = QelPanel::Placed(ring.center, ring.innerDiameter);
    const QelSSEMatrix tick =
        QelPanel::Placed(ring.center, ring.outerDiameter + fStyle.zeroTickLength);
    const float rotator = 2 * fStyle.rotatorSize / kQelPanelUnits;
    const float tip = turn.zero + turn.direction * angle;
    const float4 outline = Color(handle, ring.outline), degrees = Color(handle, ring.degrees);
    const float4 rim = PictureColor(handle, ring.rotatorOutline.usual);

    GLTriangleCache& triangles = fPanel.triangles;
    if (rim.w > 0) fPanel.AddRotator(outer, tip, rotator, 0.09f, rim);
    triangles.AddRingSector(inner, outer, turn.zero, turn.direction * angle, kDegreesPerSegment,
                            degrees);
    fPanel.AddRotator(outer, tip, rotator, 0, degrees);
    fPanel.lines.AddArcBand(inner, inner, turn.start, turn.sweep, kDegreesPerSegment, outline);
    const float4 zero = QelUnitCirclePoint(QelDegToRad(turn.zero));
    fPanel.lines.AddLine(inner * zero, tick * zero, outline);
}

// ---- Bend, twist, taper and extrude, from the outside to the middle

void QelDrevaneControlWidget::AddBend() {
    const QelVector3& center = fStyle.twist.center;
    const QelSSEMatrix disc = QelPanel::Placed(center, fStyle.twist.innerDiameter);
    const QelSSEMatrix whole = QelPanel::Placed(center, fStyle.twist.outerDiameter);
    const float4 wash = WashColor(kBend);
    if (wash.w > 0) fPanel.triangles.AddDisc(whole, kDegreesPerSegment, wash);
    AddSegments(fPanel.triangles, disc, Color(kBend, fStyle.bend.fill));

    if (fFrame.IsHitTest()) return;

    const Icon& icon = fState.shearActive ? fStyle.shear : fStyle.bend;
    const QelSSEMatrix m = QelPanel::Placed(icon.position, icon.size);
    const float4 fill = PictureColor(kBend, fStyle.bend.fill.hovered);
    const float4 outline = PictureColor(kBend, fStyle.bend.outline.hovered);
    if (fState.shearActive) {
        fPanel.triangles.AddQuad(m, kSlanted, fill);
        AddOutline(fPanel.lines, m, kSlanted, outline);
    } else {
        const QelSSEMatrix inner = Scaled(m, 0.32f);
        fPanel.triangles.AddRingSector(inner, m, -90, 90, kDegreesPerSegment, fill);
        fPanel.lines.AddArcBand(inner, m, -90, 90, kDegreesPerSegment, outline);
    }
    if (!fParts.IsHovered(kBend)) return;
    fPanel.lines.AddCircle(disc, kDegreesPerSegment, outline);
    AddOutline(fPanel.lines, Scaled(disc, std::sqrt(0.5f)), kSquare, outline);
}

void QelDrevaneControlWidget::AddTwist() {
    AddRing(fStyle.twist, Turn::kTwist, Color(kTwist, fStyle.twist.full));
    AddMeter(kTwist, fStyle.twist, Turn::kTwist, fState.twistAngle);
}

void QelDrevaneControlWidget::AddTaper() {
    const QelSSEMatrix outer =
        Scaled(QelPanel::Placed(fStyle.twist.center, fStyle.twist.innerDiameter), std::sqrt(0.5f));
    const QelSSEMatrix inner = Scaled(outer, fStyle.taperInnerScale);
    AddFrame(fPanel.triangles, outer, inner, Color(kTaper, fStyle.taper.fill));
    const float4 wires = Color(kTaper, fStyle.taper.outline);
    AddOutline(fPanel.lines, outer, kSquare, wires);
    AddOutline(fPanel.lines, inner, kSquare, wires);
    for (const float4& corner : kSquare)
        fPanel.lines.AddLine(outer * corner, inner * corner, wires);
    if (fFrame.IsHitTest()) return;

    const QelSSEMatrix icon = QelPanel::Placed(fStyle.taper.position, fStyle.taper.size);
    fPanel.triangles.AddQuad(icon, kTrapezoid, PictureColor(kTaper, fStyle.bend.fill.hovered));
    AddOutline(fPanel.lines, icon, kTrapezoid, PictureColor(kTaper, fStyle.bend.outline.hovered));
}

// A double arrow in the middle, which is nearer at its upper end.
void QelDrevaneControlWidget::AddExtrude() {
    const QelVector3& center = fStyle.twist.center;
    const QelSSEMatrix area = Scaled(QelPanel::Placed(center, fStyle.twist.innerDiameter),
                                     std::sqrt(0.5f) * fStyle.taperInnerScale);
    fPanel.triangles.AddQuad(area, kSquare, Color(kExtrude, fStyle.extrudeBackground));
    if (fFrame.IsHitTest()) return;

    const QelSSEMatrix m = QelPanel::Placed(center, fStyle.extrudeArrowSize);
    const auto addArrow = [&](float grown, const float4& color) {
        // Heads whose sides have moved outwards, and a shaft between them.
        const auto addHead = [&](float tip, float neck, float half) {
            const float side = neck > tip ? 1.0f : -1.0f;
            const float back = neck + side * grown, front = tip - side * 2 * grown;
            const float wide = half + 2.2f * grown;
            fPanel.triangles.AddTriangle(m, float4(0, front, 0, 1), float4(wide, back, 0, 1),
                                         float4(-wide, back, 0, 1), color);
        };
        addHead(0.72f, 0.13f, 0.9f);
        addHead(-0.9f, -0.5f, 0.7f);
        const float half = 0.15f + grown;
        fPanel.triangles.AddQuad(
            m,
            {{-half, 0.13f, 0, 1}, {half, 0.13f, 0, 1}, {half, -0.5f, 0, 1}, {-half, -0.5f, 0, 1}},
            color);
    };
    const float4 outline = Color(kExtrude, fStyle.extrudeOutline);
    addArrow(0.1f, outline);
    addArrow(0, Color(kExtrude, fStyle.extrudeArrow));
    if (fParts.IsHovered(kExtrude)) AddOutline(fPanel.lines, area, kSquare, outline);
}

// ---- Bevel and inflation

void QelDrevaneControlWidget::AddArrows(uint32_t handle, const Icon& icon, const QelVector3& from,
                                        const QelVector3& to, float degrees) {
    constexpr GLTriangleCache::Arrow kArrow = {0.1f, 0.2f, 0.35f};
    const QelSSEMatrix m = QelPanel::Placed(icon.position, icon.size);
    const float4 color = Color(handle, icon.outline);
    const float4 contrast =
        PictureColor(handle, float4(1 - color.x, 1 - color.y, 1 - color.z, icon.outline.usual.w));
    const QelVector3& offset = fStyle.arrowStrokeOffset;
    const auto add = [&](const QelSSEMatrix& place, const float4& arrowColor) {
        const float turn = QelDegToRad(degrees);
        fPanel.triangles.AddArrow(place * Translation(from) * RotationZ(turn), kArrow, arrowColor);
        fPanel.triangles.AddArrow(place * Translation(to) * RotationZ(turn + kQelFullCircle / 2),
                                  kArrow, arrowColor);
    };
    if (contrast.w > 0) add(Translation({offset.x, offset.y, 0}) * m, contrast);
    add(m, color);
}

void QelDrevaneControlWidget::AddBevel() {
    const Icon& icon = fStyle.bevel;
    const QelSSEMatrix m = QelPanel::Placed(icon.position, icon.size);
    GLTriangleCache& triangles = fPanel.triangles;
    for (const Quad* part : {&kTrapezoid, &kBase})
        triangles.AddQuad(m, *part, WashColor(kBevelStrength));
    triangles.AddQuad(m, kTrapezoid, Color(kBevelStrength, icon.fill));
    if (fFrame.IsHitTest())
        triangles.AddQuad(m * QelSSEMatrix::Scaling(2, 1, 1), kSquare,
                          Color(kBevelStrength, icon.fill));
    triangles.AddQuad(m, kBase, PictureColor(kBevelStrength, icon.base.usual));
    AddOutline(fPanel.lines, m, kTrapezoid, Color(kBevelStrength, icon.outline));
    AddOutline(fPanel.lines, m, kBase, Color(kBevelStrength, icon.outline));
    AddArrows(kBevelStrength, icon, {-2, -0.25f, 0}, {2, -0.25f, 0}, 0);
    AddRing(fStyle.bevelRing, Turn::kBevel, Color(kBevelAngle, fStyle.bevelRing.full));
    AddRing(fStyle.bevelRing, Turn::kBevel, WashColor(kBevelAngle));
    AddMeter(kBevelAngle, fStyle.bevelRing, Turn::kBevel, fState.bevelAngle);
}

void QelDrevaneControlWidget::AddInflation() {
    const Icon& icon = fStyle.inflate;
    const QelSSEMatrix m = QelPanel::Placed(icon.position, icon.size);
    const float4 fill = Color(kInflateStrength, icon.fill);
    // A bulge over the base.
    const QelSSEMatrix bulge =
        m * QelSSEMatrix::Translation(0, 0.2f, 0) * QelSSEMatrix::Scaling(1, 0.7f, 1);
    const auto at = [&bulge](int i) {
        const float x = float(i) / 9;
        return bulge * float4(x, x * x - 1, 0, 1);
    };
    const auto addBulge = [&](const float4& color) {
        for (int i = -9; color.w > 0 && i < 9; ++i)
            fPanel.triangles.AddTriangle(bulge * float4(0, 0, 0, 1), at(i), at(i + 1), color);
    };
    addBulge(WashColor(kInflateStrength));
    fPanel.triangles.AddQuad(m, kBase, WashColor(kInflateStrength));
    addBulge(fill);
    if (fFrame.IsHitTest())
        fPanel.triangles.AddQuad(m * QelSSEMatrix::Scaling(1, 2, 1), kSquare, fill);
    fPanel.triangles.AddQuad(m, kBase, PictureColor(kInflateStrength, icon.base.usual));
    fPanel.lines.AddParabola(bulge, Color(kInflateStrength, icon.outline));
    AddOutline(fPanel.lines, m, kBase, Color(kInflateStrength, icon.outline));
    AddArrows(kInflateStrength, icon, {0, -1.7f, 0}, {0, 2.1f, 0}, 90);
    AddRing(fStyle.inflateRing, Turn::kInflation, WashColor(kInflateAngle));
    AddRing(fStyle.inflateRing, Turn::kInflation, Color(kInflateAngle, fStyle.inflateRing.full));
    AddMeter(kInflateAngle, fStyle.inflateRing, Turn::kInflation, fState.inflateAngle);
}

// All of them, whichever face is shown.
void QelDrevaneControlWidget::Register() const {
    const QelDrevaneInteractionBlock block = {
        .panelToScreen = fPanel.ToScreen(),
        .twist = Turn::kTwist.Describe(fStyle.twist),
        .bevel = Turn::kBevel.Describe(fStyle.bevelRing),
        .inflate = Turn::kInflation.Describe(fStyle.inflateRing)};
    for (uint32_t handle = kBend; handle < kEnd; ++handle)
        fFrame.Register({.id = kQelDrevaneHandle,
                         .key = fParts.Key(handle),
                         .plane = fPanel.Plane(),
                         .partIndex = handle - kBend,
                         .drevane = &block});
}
