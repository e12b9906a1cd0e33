#pragma once

#include <cstdint>

#include "zyn/geometry/Triangle.h"
#include "zyn/instances/RenderTree.h"
#include "zyn/rayquery/TriTreeNode.h"

namespace ZYN {

// What a build distributes over the scene's tree: a triangle, or something that holds triangles and
// is opened only once that matters.
struct QueryObject {
    enum KIND : uint32_t { TRIANGLE, RENDER_NODE, MESH_NODE };

    BBox mBounds; // of a triangle that was cut: only the part that is meant
    union {
        const Triangle* mpTriangle;
        RenderTree* mpRenderNode;
        const TriTreeNode* mpMeshNode;
    };
    KIND mnKind;
    uint32_t mnCount; // triangles inside

    static QueryObject of(const Triangle& triangle) {
        return {triangle.getBounds(), {.mpTriangle = &triangle}, TRIANGLE, 1};
    }
    static QueryObject of(const TriTreeNode& node) {
        return {node.mBounds, {.mpMeshNode = &node}, MESH_NODE, node.mnCount};
    }
    static QueryObject of(RenderTree& node) {
        const BBox& bounds = node.getBounds();
        return {bounds, {.mpRenderNode = &node}, RENDER_NODE, node.getPrimitiveCount()};
    }

    // Calls add(object) for everything directly inside, as long as that answers true. Nodes without
    // triangles are passed over.
    template <class Add>
    bool open(Add&& add) const {
        const auto addNode = [&](auto& node) {
            const QueryObject object = of(node);
            return object.mnCount == 0 || add(object);
        };
        if (mnKind == RENDER_NODE) {
            if (mpRenderNode->isLeaf()) return addNode(*mpRenderNode->getMeshTree());
            for (const Ref<RenderTree>& child : mpRenderNode->getChildren())
                if (!addNode(*child)) return false;
            return true;
        }
        if (!mpMeshNode->isLeaf())
            return addNode(*mpMeshNode->mpLower) && addNode(*mpMeshNode->mpUpper);
        for (uint32_t i = 0; i < mnCount; ++i)
            if (!add(of(*mpMeshNode->mpTriangles[i]))) return false;
        return true;
    }
};

} // namespace ZYN
