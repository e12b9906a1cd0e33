#include "zyn/scene/SceneTree.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "zyn/scene/RayQueryBuilder.h"
#include "zyn/scene/RayQueryRebuild.h"

namespace ZYN {
namespace {

// More than that share of the scene isn't worth a tree of its own, nor a hole in the large one.
constexpr int64_t kMostAside = 16;

int64_t countTriangles(const std::vector<Ref<TransformedTriMesh>>& meshes) {
    int64_t count = 0;
    for (const Ref<TransformedTriMesh>& mesh : meshes)
        count += mesh->mnElementCount;
    return count;
}

constexpr auto kByAddress = [](const Ref<TransformedTriMesh>& a, const Ref<TransformedTriMesh>& b) {
    return a.get() < b.get();
};

// What of the ordered meshes isn't among the others, which are ordered too.
std::vector<Ref<TransformedTriMesh>> without(const std::vector<Ref<TransformedTriMesh>>& meshes,
                                             const std::vector<Ref<TransformedTriMesh>>& others) {
    std::vector<Ref<TransformedTriMesh>> rest;
    std::ranges::set_difference(meshes, others, std::back_inserter(rest), kByAddress);
    return rest;
}

} // namespace

void SceneTree::clear() {
    mTree.clear();
    mTree.mpRoot = nullptr;
    mSettled.clear();
}

void SceneTree::dropMissing(const RenderTree& root) {
    Meshes staying;
    root.visitMeshes([&](const Ref<TransformedTriMesh>& mesh) { staying.push_back(mesh); });
    std::ranges::sort(staying, kByAddress);
    const Meshes gone = without(mSettled, staying);
    if (countTriangles(gone) * kMostAside > countTriangles(mSettled)) return clear();
    for (const Ref<TransformedTriMesh>& mesh : gone)
        mTree.forget({mesh->getElements(), size_t(mesh->mnElementCount)}, mesh->mBounds);
    mSettled = without(mSettled, gone);
}

bool SceneTree::update(const Ref<RenderTree>& root) {
    dropMissing(*root); // first: there may be no room for the new ones beside them
    Meshes meshes = root->collectMeshes();
    if (!root->isComplete()) return false;
    std::ranges::sort(meshes, kByAddress);
    if (get() && putBeside(without(meshes, mSettled))) return true;
    clear();
    if (!RayQueryRebuild(&mTree, root, true)) return false;
    mSettled = std::move(meshes);
    return true;
}

// False when they had better be built into the large tree.
bool SceneTree::putBeside(const Meshes& added) {
    if (countTriangles(added) == 0) {
        mTree.clearBeside();
        return true;
    }
    if (countTriangles(added) * kMostAside > countTriangles(mSettled)) return false;
    RayQueryBuilder builder;
    BuildNode* built = builder.build(added);
    return built && mTree.assignBeside(built, builder.getTriangles());
}

} // namespace ZYN
