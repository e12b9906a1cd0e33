#include "gl/passes/transparency/QelPaneTree.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "gl/passes/transparency/QelPaneGeometry.h"
#include "math/QelVector.h"

QelPaneTree::QelPaneTree(std::span<const Face> faces, std::vector<uint32_t> panes)
    : fTolerance(QelPaneTolerance(faces, panes)) {
    fNodes.clear();
    Build(faces, std::move(panes));
}

int QelPaneTree::SideOf(const Face& face, const float4& plane) const {
    const float height = Dot4(plane, ToPoint(face.centre));
    const auto isInPlane = [&](const QelVector3& corner) {
        return std::abs(Dot4(plane, ToPoint(corner))) <= fTolerance;
    };
    if (std::abs(height) <= fTolerance && std::ranges::all_of(face.corners, isInPlane)) return 0;
    return height > 0 ? 1 : -1;
}

uint32_t QelPaneTree::Build(std::span<const Face> faces, std::vector<uint32_t> panes) {
    const auto own = uint32_t(fNodes.size());
    fNodes.emplace_back();
    if (panes.empty()) return own;

    // The plane that the fewest others reach over, and of equal ones that which divides them best.
    constexpr size_t kCandidates = 32;
    const size_t candidates = std::min(panes.size(), kCandidates);
    float4 plane = float4(0.0f);
    uint32_t chosen = 0;
    std::pair<std::ptrdiff_t, std::ptrdiff_t> best = {std::ptrdiff_t(panes.size()) + 1, 0};
    for (size_t i = 0; i < candidates; ++i) {
        const uint32_t place = panes[i * panes.size() / candidates];
        const float4 candidate = QelPlaneOf(faces[place]);
        std::ptrdiff_t others = 0, onSide[3] = {};
        for (const uint32_t pane : panes) {
            others += QelReachesOver(faces[pane].corners, candidate, fTolerance);
            ++onSide[1 + SideOf(faces[pane], candidate)];
        }
        const std::pair split = {others, std::max(onSide[0], onSide[2])};
        if (split >= best) continue;
        best = split;
        plane = candidate;
        chosen = place;
    }
    // Those are sorted by their centres, which serves better where it would be many.
    constexpr std::ptrdiff_t kMostOthers = 8; // one in so many
    if (best.first * kMostOthers > std::ptrdiff_t(panes.size())) return own;
    std::vector<uint32_t> behind, before;
    for (const uint32_t pane : panes) {
        const int side = SideOf(faces[pane], plane);
        // The plane of a thin face is so imprecise that the face may lie beside it.
        if (side != 0 && pane != chosen) (side < 0 ? behind : before).push_back(pane);
    }
    panes = {};
    const uint32_t first = Build(faces, std::move(behind));
    const uint32_t second = Build(faces, std::move(before));
    fNodes[own] = {plane, first, second};
    return own;
}

uint32_t QelPaneTree::CellOf(const Face& face) const {
    uint32_t node = 0;
    while (fNodes[node].before) {
        const int side = SideOf(face, fNodes[node].plane);
        if (side == 0) break;
        node = side < 0 ? fNodes[node].behind : fNodes[node].before;
    }
    return node;
}

std::vector<uint32_t> QelPaneTree::FarthestFirst(const float4& eye) const {
    std::vector<uint32_t> places(fNodes.size());
    uint32_t place = 0;
    const auto visit = [&](const auto& self, uint32_t index) -> void {
        const Node& node = fNodes[index];
        const bool isBefore = Dot4(node.plane, eye) > 0;
        if (node.before) self(self, isBefore ? node.behind : node.before);
        places[index] = place++;
        if (node.before) self(self, isBefore ? node.before : node.behind);
    };
    visit(visit, 0);
    return places;
}
