#include "overlay/widgets/meshes/QelMeshCageWidget.h"

#include <GL/gl.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "math/QelSSEVector.h"
#include "math/shapes/QelPlane.h"

namespace {

constexpr float kSmallestCage = 25; // pixels, as the following
constexpr float kCornerPatch = 20;
constexpr float kBand = 14;
constexpr float kTile = 16;

// The first part of each kind. There is one for each face or edge.
enum Part : uint32_t {
    kFaces = 80,
    kBands = 86,
    kEdges = 98,
    kCornerPatches = 110,
    kTiles = 110, // of the flat cage: nine, and four larger ones behind those in the corners
};

constexpr int kX = 0, kY = 1, kZ = 2;

// Opposite faces are neighbours, with their corners in the same order.
constexpr int kFaceCorners[6][4] = {{0, 2, 3, 1}, {4, 6, 7, 5}, {0, 4, 5, 1},
                                    {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 5, 7, 3}};
constexpr int kFaceAxis[6] = {kZ, kZ, kY, kY, kX, kX};

constexpr int kEdgeEnds[12][2] = {{0, 4}, {2, 6}, {1, 5}, {3, 7}, {0, 1}, {4, 5},
                                  {2, 3}, {6, 7}, {0, 2}, {4, 6}, {1, 3}, {5, 7}};
constexpr int kEdgeAxis[12] = {kZ, kZ, kZ, kZ, kX, kX, kX, kX, kY, kY, kY, kY};
constexpr int kEdgePlane[12] = {4, 4, 5, 5, 2, 2, 3, 3, 0, 1, 0, 1}; // the face it moves in

// The axis widget's handles that do the same as a part of the cage.
constexpr int kTranslations[3] = {kQelTranslateX, kQelTranslateY, kQelTranslateZ};
constexpr int kRotations[3] = {kQelRotateZ, kQelRotateX, kQelRotateY}; // about x, y and z

bool HasCorner(int face, int corner) {
    return std::ranges::find(kFaceCorners[face], corner) != std::end(kFaceCorners[face]);
}

bool Meet(int face, int edge) {
    return HasCorner(face, kEdgeEnds[edge][0]) && HasCorner(face, kEdgeEnds[edge][1]);
}

int FindEdge(int cornerA, int cornerB) {
    for (int edge = 0; edge < 12; ++edge) {
        const auto& [a, b] = kEdgeEnds[edge];
        if ((a == cornerA && b == cornerB) || (a == cornerB && b == cornerA)) return edge;
    }
    return 0;
}

// A piece of the edge that is `size` long. At most a third of it: what lies between two handles has
// to stay within reach.
float4 PartOf(const float4& edge, float size) {
    return edge * std::clamp(size / std::max(Length(edge), 1e-20f), 0.001f, 0.33f);
}

float4 Middle(const QelBoundingBox9& box) {
    return float4((box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2, (box.zMin + box.zMax) / 2,
                  1);
}

// Flat and small meshes get a cage that can still be grabbed.
QelBoundingBox9 WithSmallestSize(const QelBoundingBox9& box, const QelSSEMatrix& matrix,
                                 const QelControlFrame& frame) {
    const float4 middle = matrix * Middle(box);
    const auto square =
        QelGetConstantScreenSizeTransform(frame.screen, middle, frame.Pixels(kSmallestCage));
    const std::optional<QelSSEMatrix> toBox = Inverse(matrix);
    QEL_ASSERT(toBox,
               "Cannot invert mesh transformation matrix! (one of the scales is ZERO somewhere "
               "maybe?)");
    if (!square || !toBox) return box;

    // Half the edges of a cube that faces the viewer.
    const auto point = [&square](float x, float y) {
        const float4 p = *square * float4(x, y, 0, 1);
        return p / float4(p.w);
    };
    const float4 right = point(1, 0) - middle, up = point(0, 1) - middle;
    const float4 depth = Normalized(Cross(right, up), 0) * Length(right);

    QelBoundingBox9 grown = box;
    float* const axes[3] = {&grown.xMin, &grown.yMin, &grown.zMin};
    for (int i = 0; i < 3; ++i) {
        float reach = 0;
        for (const float4& edge : {right, up, depth})
            reach += std::fabs((*toBox * edge)[i]);
        float &low = axes[i][0], &high = axes[i][1];
        if (!(2 * reach > high - low) || !std::isfinite(reach)) continue;
        const float centre = (low + high) / 2;
        low = centre - reach;
        high = centre + reach;
    }
    return grown;
}

QelSSEMatrix UnitAxes(const QelSSEMatrix& matrix, const float4& middle) {
    constexpr const char* kNoExtent[3] = {
        "Cannot normalize xVectorWorld (one of the scales is ZERO somewhere maybe?)",
        "Cannot normalize yVectorWorld (one of the scales is ZERO somewhere maybe?)",
        "Cannot normalize zVectorWorld (one of the scales is ZERO somewhere maybe?)"};
    QelSSEMatrix axes = QelSSEMatrix::Identity();
    for (int i = 0; i < 3; ++i) {
        const std::optional<float4> axis = TryNormalize(matrix.columns[i], 1e-20f);
        QEL_ASSERT(axis, kNoExtent[i]);
        if (axis) axes.columns[i] = *axis;
    }
    axes.columns[3] = matrix * middle;
    return axes;
}

// Moves everything closer to the viewer, by what that many pixels measure at the middle. It looks
// the same from there. However long the lens, lines on the far side stay behind the mesh.
QelSSEMatrix MovedCloser(const QelControlFrame& frame, const float4& middle, float pixels) {
    const QelSSEMatrix& toWorld = frame.view.inverseModelview;
    const float4 position = toWorld.columns[3];
    const float distance =
        WorldLengthOfScreenOffset(frame.screen, middle, 2 * frame.Pixels(pixels));
    if (frame.Eye().w == 0) {
        const float4 step = frame.ImagePlaneNormal() * distance;
        return QelSSEMatrix::Translation(step.x, step.y, step.z);
    }
    const float share = distance / std::max(Length(position - middle), 1e-20f), scale = 1 - share;
    return QelSSEMatrix::Translation(share * position.x, share * position.y, share * position.z) *
           QelSSEMatrix::Scaling(scale, scale, scale);
}

// In which drags will move.
void LogPlanes(const float4 (&planes)[6], const float4& imagePlane) {
    constexpr std::pair<const char*, int> kNames[] = {{"X MIN", 4}, {"X MAX", 5}, {"Y MIN", 2},
                                                      {"Y MAX", 3}, {"Z MIN", 0}, {"Z MAX", 1}};
    QelLogPrint("MESH CAGE PLANES:\n");
    for (const auto& [name, face] : kNames) {
        const float4& plane = planes[face];
        QelLogPrint("%s : %f %f %f %f\n", name, plane.x, plane.y, plane.z, plane.w);
    }
    QelLogPrint("IMAGE PLANE NORMAL (in WORLD SPACE): %f %f %f %f\n", imagePlane.x, imagePlane.y,
                imagePlane.z, imagePlane.w);
}

} // namespace

QelMeshCageWidget::QelMeshCageWidget(const QelControlFrame& frame, const QelBoundingBox9& box,
                                     const QelSSEMatrix& matrix,
                                     const MeshCageWidgetColorScheme& colors, QelCageKind kind)
    : fFrame(frame),
      fColors(colors),
      fParts(frame),
      fKind(kind),
      fHovered(frame.overlay.currentWidgetRenderSettings.activeCagePart ? 0 : fParts.Hovered()),
      fAxes(UnitAxes(matrix, Middle(box))),
      fShapes(frame) {
    const QelBoundingBox9 grown = WithSmallestSize(box, matrix, frame);
    for (int i = 0; i < 8; ++i)
        fCorners[i] =
            matrix * float4(i & 1 ? grown.xMax : grown.xMin, i & 2 ? grown.yMax : grown.yMin,
                            i & 4 ? grown.zMax : grown.zMin, 1);
    if (kind != QelCageKind::kFull) {
        AddPlainEdges();
        if (kind == QelCageKind::kFlat) AddTiles();
        return;
    }
    for (int face = 0; face < 6; ++face)
        AddFace(face);
    AddEdges();
    RegisterParts(Middle(box));
}

QelMeshCageWidget::Corners QelMeshCageWidget::FaceCorners(int face) const {
    const int(&c)[4] = kFaceCorners[face];
    return {fCorners[c[0]], fCorners[c[1]], fCorners[c[2]], fCorners[c[3]]};
}

float4 QelMeshCageWidget::Axis(int axis) const {
    return Normalized(fCorners[1 << axis] - fCorners[0], 1e-20f);
}

bool QelMeshCageWidget::IsFaceLit(int face) const {
    const int active = fFrame.overlay.currentWidgetRenderSettings.activeCagePart;
    return fHovered == kFaces + face || fHovered == kFaces + (face ^ 1) ||
           active == kTranslations[kFaceAxis[face]];
}

bool QelMeshCageWidget::IsTurning(int axis, uint32_t firstPart) const {
    if (fFrame.overlay.currentWidgetRenderSettings.activeCagePart == kRotations[axis]) return true;
    const bool patches = firstPart == kCornerPatches;
    const uint32_t part = fHovered - firstPart; // beyond all parts when a lower one is hovered
    return part < (patches ? 6 : 12) && (patches ? kFaceAxis : kEdgeAxis)[part] == axis;
}

uint32_t QelMeshCageWidget::LitHandles() const {
    if (fFrame.IsHitTest() || fHovered < kFaces || fHovered >= kCornerPatches + 6) return 0;
    if (fHovered < kBands) return 1u << kTranslations[kFaceAxis[fHovered - kFaces]];
    if (fHovered < kEdges) return 1u << kRotations[kEdgeAxis[fHovered - kBands]];
    if (fHovered >= kCornerPatches) return 1u << kRotations[kFaceAxis[fHovered - kCornerPatches]];
    const int along = kEdgeAxis[fHovered - kEdges];
    return 1u << kTranslations[(along + 1) % 3] | 1u << kTranslations[(along + 2) % 3];
}

float4 QelMeshCageWidget::FaceColor(int face) const {
    const bool edgeHovered = fHovered >= kEdges && fHovered < kCornerPatches;
    const bool lit = IsFaceLit(face) || (edgeHovered && Meet(face, int(fHovered - kEdges)));
    return fParts.Color(kFaces + face, lit ? fColors.faceHighlighted : fColors.face);
}

// How large a square of that many pixels is in the world, from corner to corner.
float QelMeshCageWidget::WorldSize(const float4& point, float pixels) const {
    const auto square =
        QelGetConstantScreenSizeTransform(fFrame.screen, point, fFrame.Pixels(pixels));
    if (!square) return 0;
    const float4 a = *square * float4(1, 1, 0, 1), b = *square * float4(-1, -1, 0, 1);
    return Length(a / float4(a.w) - b / float4(b.w));
}

void QelMeshCageWidget::AddFace(int face) {
    const Corners corners = FaceCorners(face);
    float cornerSize = INFINITY;
    for (const float4& corner : corners)
        if (const float size = WorldSize(corner, kCornerPatch); size > 0)
            cornerSize = std::min(cornerSize, size);
    if (!std::isfinite(cornerSize)) cornerSize = 0;

    const bool lit = IsFaceLit(face) && !fFrame.IsHitTest();
    Corners inner = corners; // a face lights up between its handles
    for (int i = 0; lit && i < 4; ++i)
        inner[i] += PartOf(corners[(i + 1) % 4] - corners[i], cornerSize) +
                    PartOf(corners[(i + 3) % 4] - corners[i], cornerSize);
    fShapes.triangles.AddQuad({inner[0], inner[1], inner[2], inner[3]}, FaceColor(face));
    if (fFrame.IsHitTest() || IsTurning(kFaceAxis[face], kCornerPatches))
        AddCornerPatches(face, cornerSize,
                         fParts.Color(kCornerPatches + face, fColors.faceHighlighted));
    AddBands(face, cornerSize);
}

void QelMeshCageWidget::AddCornerPatches(int face, float size, const float4& color) {
    const Corners corners = FaceCorners(face);
    for (int i = 0; i < 4; ++i) {
        const float4& corner = corners[i];
        const float4 a = PartOf(corners[(i + 1) % 4] - corner, size),
                     b = PartOf(corners[(i + 3) % 4] - corner, size);
        fHandles.AddQuad({corner, corner + a, corner + a + b, corner + b}, color);
    }
}

// Along each edge of the face, between its corner patches.
void QelMeshCageWidget::AddBands(int face, float cornerSize) {
    const Corners corners = FaceCorners(face);
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        const int edge = FindEdge(kFaceCorners[face][i], kFaceCorners[face][next]);
        if (!fFrame.IsHitTest() && !IsTurning(kEdgeAxis[edge], kBands)) continue;

        const float4 &from = corners[i], &to = corners[next];
        const float4 along = PartOf(to - from, cornerSize), a = from + along, b = to - along;
        const float4 inwards = corners[(i + 3) % 4] - from;
        fHandles.AddQuad({a, b, b + PartOf(inwards, WorldSize(to, kBand)),
                          a + PartOf(inwards, WorldSize(from, kBand))},
                         fParts.Color(kBands + edge, fColors.faceHighlighted));
    }
}

void QelMeshCageWidget::AddEdges() {
    for (int edge = 0; edge < 12; ++edge) {
        const float4 &from = fCorners[kEdgeEnds[edge][0]], &to = fCorners[kEdgeEnds[edge][1]];
        const auto color = [&](uint32_t part, const float4& usual, const float4& hovered) {
            return fParts.Color(part, fHovered == part ? hovered : usual);
        };
        if (!fFrame.IsHitTest()) // there the bands lie in its place
            fShapes.lines.AddLine(from, to,
                                  color(kBands + edge, fColors.band, fColors.bandHighlighted));
        fThinLines.AddLine(from, to, color(kEdges + edge, fColors.edge, fColors.edgeHighlighted));
    }
}

void QelMeshCageWidget::AddPlainEdges() {
    if (fFrame.IsHitTest()) return; // they can't be grabbed, and would cut through the tiles
    for (const auto& [from, to] : kEdgeEnds)
        fThinLines.AddLine(fCorners[from], fCorners[to], fColors.inactive);
}

void QelMeshCageWidget::RegisterParts(const float4& pivot) const {
    if (!fFrame.IsHitTest()) return;
    float4 planes[6], middles[6];
    for (int face = 0; face < 6; ++face) {
        const Corners corners = FaceCorners(face);
        planes[face] = PlaneThrough(corners[0], corners[1], corners[2]).value_or(float4(0.0f));
        middles[face] = (corners[0] + corners[2]) * 0.5f;
    }
    LogPlanes(planes, fFrame.ImagePlaneNormal());
    const auto add = [&](QelCanvasControl control, uint32_t part, int face) {
        control.key = fParts.Key(part);
        control.plane = planes[face];
        control.values = fFrame.ImagePlaneNormal();
        fFrame.Register(control);
    };
    const auto turning = [&](int axis) {
        return QelCanvasControl{.id = kQelCageRotation,
                                .pivot = QelCanvasControl::Pivot{pivot, Axis(axis)}};
    };
    for (int face = 0; face < 6; ++face)
        add({.id = kQelCageFace}, kFaces + face, face);
    for (int edge = 0; edge < 12; ++edge)
        add(turning(kEdgeAxis[edge]), kBands + edge, kEdgePlane[edge]);
    for (int edge = 0; edge < 12; ++edge)
        add({.id = kQelCageEdge}, kEdges + edge, kEdgePlane[edge]);
    for (int face = 0; face < 6; ++face) {
        QelCanvasControl control = turning(kFaceAxis[face]);
        control.clockPivot = middles[face];
        add(control, kCornerPatches + face, face);
    }
}

// Nine handles on the face of highest z: its corners, the middles of its edges, and its middle.
void QelMeshCageWidget::AddTiles() {
    const float4& origin = fCorners[0];
    const float4 x = fCorners[1] - origin, y = fCorners[2] - origin, z = fCorners[4] - origin;
    const float4 middle = (fCorners[4] + fCorners[7]) * 0.5f;
    const float pixels = WorldLengthOfScreenOffset(fFrame.screen, middle, fFrame.Pixels(kTile));
    const float size =
        std::min(std::max(0.1f * std::min(Length(x), Length(y)), pixels), 2 * pixels);
    const float u = size / std::max(Length(x), 1e-20f), v = size / std::max(Length(y), 1e-20f);

    const auto add = [&](uint32_t tile, float left, float top, float scale, float height) {
        const auto at = [&](float across, float down) {
            return origin + (left + across * scale * u) * x + (top + down * scale * v) * y +
                   height * z;
        };
        const uint32_t part = kTiles + tile;
        const bool corner = tile >= 9, hovered = fHovered == part;
        const float4& usual = corner ? fColors.cornerTile : fColors.tile;
        const float4& lit = corner ? fColors.cornerTileHighlighted : fColors.tileHighlighted;
        fShapes.triangles.AddQuad({at(0, 0), at(0, 1), at(1, 1), at(1, 0)},
                                  fParts.Color(part, hovered ? lit : usual));
    };
    // They lie behind the others, and stick out beyond the corners.
    for (uint32_t i = 0; i < 4; ++i)
        add(9 + i, i & 1 ? 1 - u : -0.4f * u, i & 2 ? 1 - v : -0.4f * v, 1.4f, 1.005f);
    for (uint32_t tile = 0; tile < 9; ++tile)
        add(tile, float(tile % 3) * (1 - u) / 2, float(tile / 3) * (1 - v) / 2, 1, 1.01f);

    const Corners face = FaceCorners(1);
    const float4 plane = PlaneThrough(face[0], face[1], face[2]).value_or(float4(0.0f));
    for (uint32_t tile = 0; tile < 13; ++tile)
        fFrame.Register({.id = kQelDrevaneHandle,
                         .key = fParts.Key(kTiles + tile),
                         .plane = plane,
                         .partIndex = tile});
}

void QelMeshCageWidget::Draw() const {
    // In the picture one sees through the faces.
    glDepthMask(fFrame.IsHitTest() ? GL_TRUE : GL_FALSE);
    fShapes.DrawTriangles();

    // Handles win over the face that they lie on, and lines over both: half of a line's width lies
    // behind a face that it borders, or behind the ground on which the mesh stands.
    const QelGLMatrixGuard matrices;
    const float4& middle = fAxes.columns[3];
    glMultMatrixf(MovedCloser(fFrame, middle, 0.7f).Data());
    fHandles.Render();
    glMultMatrixf(MovedCloser(fFrame, middle, 5).Data());
    fShapes.DrawLines(fFrame.Pixels(9));
    const float width = fFrame.IsHitTest() ? 4 : fKind == QelCageKind::kFull ? 3 : 1;
    fShapes.Draw(fThinLines, fFrame.Pixels(width));
}
