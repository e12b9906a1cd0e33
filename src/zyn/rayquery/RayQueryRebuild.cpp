/*
 * Rebuilds a tree when it was made for another root than the one given, or when forced, and
 * otherwise returns at once; the root is recorded last, after the tree has taken over the build.
 */
#include "zyn/rayquery/RayQueryRebuild.h"

#include "zyn/core/Trace.h"
#include "zyn/rayquery/RayQueryBuilder.h"
#include "zyn/scene/BaseGeometryInst.h"

namespace ZYN {

bool RayQueryRebuild(RayQueryTree* tree, const Ref<BaseGeometryInst>& root, bool force) {
    // With no root recorded, the comparison below can't match, so an unchanged root is built again
    // too.
    if (force) tree->mpRootInstance = nullptr;
    if (!root) return true;
    if (tree->mpRootInstance == root.get()) return true;

    TracePrint("\tZYNLOG: Rebuilding Acceleration structure...\n");
    tree->clear();
    RayQueryBuilder builder;
    const BuildNode* built = builder.build(QueryObject::of(*root->getFirstNode()));
    if (!built || !tree->assign(*built)) {
        TracePrint("\tZYNLOG ERROR!!!!: Failed to build acceleration structure.\n");
        return false;
    }
    tree->mpRootInstance = root;
    TracePrint("\tZYNLOG: Rebuilding Acceleration OK!.\n");
    return true;
}

} // namespace ZYN
