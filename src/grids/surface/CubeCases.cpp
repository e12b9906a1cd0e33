#include "grids/surface/CubeCases.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

namespace GRZ {

namespace {

// Corners by their index in kCornerOrder, counter-clockwise seen from outside.
constexpr uint8_t kFaces[6][4] = {{0, 1, 2, 3}, {4, 7, 6, 5}, {0, 4, 5, 1},
                                  {1, 5, 6, 2}, {2, 6, 7, 3}, {0, 3, 7, 4}};
constexpr uint8_t kEdgeCorners[12][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                         {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

int8_t EdgeBetween(int a, int b) {
    for (int8_t edge = 0; edge < 12; ++edge) {
        const uint8_t* corners = kEdgeCorners[edge];
        if ((corners[0] == a && corners[1] == b) || (corners[0] == b && corners[1] == a))
            return edge;
    }
    return -1;
}

// For each crossed edge the edge where the surface continues, across one face.
std::array<int8_t, 12> FollowFaces(int below) {
    std::array<int8_t, 12> next;
    next.fill(-1);
    const auto isBelow = [below](int corner) { return below >> corner & 1; };
    for (const auto& face : kFaces)
        for (int start = 0; start < 4; ++start) {
            // Finds a run of corners above the surface that follows one below it.
            if (!isBelow(face[start]) || isBelow(face[(start + 1) % 4])) continue;
            int end = start + 1;
            while (!isBelow(face[(end + 1) % 4]))
                ++end;
            const int8_t from = EdgeBetween(face[end % 4], face[(end + 1) % 4]);
            next[size_t(from)] = EdgeBetween(face[start], face[(start + 1) % 4]);
        }
    return next;
}

// Whether both edges bound one face of the cube.
bool ShareFace(int8_t a, int8_t b) {
    const auto bounds = [](const uint8_t(&face)[4], int8_t edge) {
        return std::all_of(kEdgeCorners[edge], kEdgeCorners[edge] + 2, [&face](uint8_t corner) {
            return std::find(face, face + 4, corner) != face + 4;
        });
    };
    return std::any_of(kFaces, kFaces + 6,
                       [&](const auto& face) { return bounds(face, a) && bounds(face, b); });
}

// Turns a polygon so that no line of the fan from its first edge runs within a face of the cube:
// the neighbouring cube may have the same line, and four triangles would meet there. Starts at the
// smallest such edge, or at the smallest of all where there is none.
void TurnToBestFan(std::vector<int8_t>& polygon) {
    std::vector<int8_t> best = polygon;
    int8_t smallest = std::numeric_limits<int8_t>::max();
    for (size_t turn = 0; turn < polygon.size(); ++turn) {
        const bool isInside = std::none_of(polygon.begin() + 2, polygon.end() - 1,
                                           [&](int8_t e) { return ShareFace(polygon[0], e); });
        if (isInside && polygon[0] < smallest) {
            smallest = polygon[0];
            best = polygon;
        }
        std::rotate(polygon.begin(), polygon.begin() + 1, polygon.end());
    }
    polygon = best;
}

} // namespace

const std::array<CubeEdge, 12> CubeCases::kEdges = {{{0, 1},
                                                     {1, 5},
                                                     {4, 5},
                                                     {0, 4},
                                                     {2, 3},
                                                     {3, 7},
                                                     {6, 7},
                                                     {2, 6},
                                                     {0, 2},
                                                     {1, 3},
                                                     {5, 7},
                                                     {4, 6}}};

const CubeCases& CubeCases::Get() {
    static const CubeCases cases;
    return cases;
}

CubeCases::CubeCases() {
    for (int below = 0; below < 256; ++below) {
        crossedEdges[below] = 0;
        for (int edge = 0; edge < 12; ++edge) {
            const uint8_t* corners = kEdgeCorners[edge];
            if ((below >> corners[0] ^ below >> corners[1]) & 1) crossedEdges[below] |= 1 << edge;
        }

        std::array<int8_t, 12> next = FollowFaces(below);
        triangles[below].fill(-1);
        auto out = triangles[below].begin();
        for (int8_t start = 0; start < 12; ++start) {
            std::vector<int8_t> polygon;
            for (int8_t edge = start; next[size_t(edge)] >= 0;) {
                polygon.push_back(edge);
                edge = std::exchange(next[size_t(edge)], int8_t(-1));
            }
            if (!polygon.empty()) TurnToBestFan(polygon);
            for (size_t i = 2; i < polygon.size(); ++i)
                for (const int8_t edge : {polygon[0], polygon[i - 1], polygon[i]})
                    *out++ = edge;
        }
    }
}

} // namespace GRZ
