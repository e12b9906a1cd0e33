// The tree over a scene's triangles, kept up to date. Meshes that stay keep their part of it; those
// that come or move get a small tree beside it, until they are too many.
#pragma once

#include <vector>

#include "zyn/instances/RenderTree.h"
#include "zyn/rayquery/RayQueryTree.h"

namespace ZYN {

class SceneTree {
public:
    // Null when there is none.
    const RayQueryTree* get() const { return mTree.mpRoot ? &mTree : nullptr; }
    void clear();

    // Takes the meshes that stand below the root after its refresh(). False when there is no
    // memory: then clear it, because it may point to meshes that are gone.
    bool update(const Ref<RenderTree>& root);

private:
    using Meshes = std::vector<Ref<TransformedTriMesh>>;

    void dropMissing(const RenderTree& root);
    bool putBeside(const Meshes& added);

    RayQueryTree mTree;
    Meshes mSettled; // in the tree's first build, ordered by their addresses
};

} // namespace ZYN
