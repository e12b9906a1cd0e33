#include "gl/passes/transparency/QelPaneGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "math/QelVector.h"
#include "scene/section/QelSlicePolygon.h"

namespace {

using Face = QelSeeThroughFace;

// More would cost more time than they are worth, most of all where a rounded body has many alike.
constexpr size_t kMostPanes = 512;

QelVector3 CrossOfSides(const Face& face) {
    return Cross(face.corners[1] - face.corners[0], face.corners[2] - face.corners[0]);
}

// Where a face meets a plane, as the span of a direction that lies in both.
std::pair<float, float> MeetingOf(const Face& face, const float4& plane,
                                  const QelVector3& direction) {
    std::pair<float, float> span = {INFINITY, -INFINITY};
    for (int i = 0; i < 3; ++i) {
        const QelVector3 &from = face.corners[i], &to = face.corners[(i + 1) % 3];
        const float start = Dot4(plane, ToPoint(from)), end = Dot4(plane, ToPoint(to));
        if ((start < 0) == (end < 0)) continue;
        const float place = Dot(Lerp(from, to, start / (start - end)), direction);
        span = {std::min(span.first, place), std::max(span.second, place)};
    }
    return span;
}

bool AreCrossing(const Face& a, const Face& b, float tolerance) {
    const float4 planeA = QelPlaneOf(a), planeB = QelPlaneOf(b);
    if (!QelReachesOver(a.corners, planeB, tolerance) ||
        !QelReachesOver(b.corners, planeA, tolerance))
        return false;
    const float4 along = Cross(planeA, planeB);
    const QelVector3 direction = Normalized(QelVector3{along.x, along.y, along.z});
    const auto [fromA, toA] = MeetingOf(a, planeB, direction);
    const auto [fromB, toB] = MeetingOf(b, planeA, direction);
    return QelRangesOverlap({fromA, toA}, {fromB, toB}, tolerance);
}

// The polygons lie in the space of the weights, where a plane is a plane too.
void CutAll(std::vector<QelSlicePolygon>* parts, const Face& face, const float4& plane,
            float tolerance) {
    const auto heightOf = [&](int corner) { return Dot4(plane, ToPoint(face.corners[corner])); };
    const float4 heights = {heightOf(0), heightOf(1), heightOf(2), 0};
    const size_t count = parts->size();
    for (size_t i = 0; i < count; ++i) {
        const QelSlicePolygon whole = (*parts)[i];
        if (whole.Points().size() == QelSlicePolygon::kMostPoints ||
            !QelReachesOver(whole.Points(), heights, tolerance))
            continue;
        (*parts)[i] = QelClipToPlane(whole, heights);
        parts->push_back(QelClipToPlane(whole, -heights));
    }
}

} // namespace

std::vector<uint32_t> QelFindPanes(std::span<const Face> faces) {
    constexpr float kStandsOut = 16; // times the usual area
    std::vector<float> areas(faces.size());
    std::ranges::transform(faces, areas.begin(), [](const Face& face) {
        const float area = Length(CrossOfSides(face));
        return std::isfinite(area) ? area : 0;
    });
    float smallest = 0;
    if (faces.size() > kMostPanes) {
        std::vector<float> sorted = areas;
        const auto middle = sorted.begin() + std::ptrdiff_t(sorted.size() / 2);
        std::ranges::nth_element(sorted, middle);
        smallest = kStandsOut * *middle;
    }
    std::vector<uint32_t> panes;
    for (uint32_t i = 0; i < faces.size(); ++i)
        if (areas[i] > smallest) panes.push_back(i);
    std::ranges::stable_sort(panes, [&](uint32_t a, uint32_t b) { return areas[a] > areas[b]; });
    if (panes.size() > kMostPanes) panes.resize(kMostPanes);
    return panes;
}

float QelPaneTolerance(std::span<const Face> faces, std::span<const uint32_t> panes) {
    constexpr float kRounding = 1e-5f;
    float farthest = 0;
    for (const uint32_t pane : panes)
        for (const QelVector3& corner : faces[pane].corners)
            farthest =
                std::max({farthest, std::abs(corner.x), std::abs(corner.y), std::abs(corner.z)});
    return kRounding * farthest;
}

bool QelRangesOverlap(std::pair<double, double> a, std::pair<double, double> b, double least) {
    const auto [lowA, highA] = std::minmax(a.first, a.second);
    const auto [lowB, highB] = std::minmax(b.first, b.second);
    return highB - lowA >= least && highA - lowB >= least;
}

float4 QelPlaneOf(const Face& face) {
    const QelVector3 normal = Normalized(CrossOfSides(face));
    return {normal.x, normal.y, normal.z, -Dot(normal, face.corners[0])};
}

bool QelReachesOver(std::span<const QelVector3> corners, const float4& plane, float tolerance) {
    float lowest = 0, highest = 0;
    for (const QelVector3& corner : corners) {
        const float height = Dot4(plane, ToPoint(corner));
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
    }
    return lowest < -tolerance && highest > tolerance;
}

QelVector3 QelWeigh(const QelVector3 (&corners)[3], const QelVector3& weights) {
    return corners[0] * weights.x + corners[1] * weights.y + corners[2] * weights.z;
}

std::vector<QelPanePart> QelCutCrossingPanes(std::span<const Face> faces,
                                             std::span<const uint32_t> panes) {
    constexpr size_t kMostParts = 64; // of a face
    const float tolerance = QelPaneTolerance(faces, panes);
    std::vector<QelPanePart> all;
    for (const uint32_t pane : panes) {
        std::vector<QelSlicePolygon> parts(1);
        for (const QelVector3& corner : {QelVector3{1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
            parts[0].Add(corner);
        for (const uint32_t other : panes)
            if (parts.size() < kMostParts && AreCrossing(faces[pane], faces[other], tolerance))
                CutAll(&parts, faces[pane], QelPlaneOf(faces[other]), tolerance);
        if (parts.size() == 1) continue;
        for (const QelSlicePolygon& part : parts)
            for (size_t i = 2; i < part.Points().size(); ++i)
                all.push_back({pane, {part.Points()[0], part.Points()[i - 1], part.Points()[i]}});
    }
    return all;
}
