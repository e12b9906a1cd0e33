#include "zyn/scene/RayQueryRebuild.h"

#include "zyn/core/Trace.h"
#include "zyn/instances/RenderTree.h"
#include "zyn/rayquery/RayQueryTree.h"
#include "zyn/scene/RayQueryBuilder.h"

namespace ZYN {

bool RayQueryRebuild(RayQueryTree* tree, const Ref<RenderTree>& root, bool force) {
    if (force) tree->mpRoot = nullptr;
    if (!root) return true;
    if (tree->mpRoot == root.get()) return true;

    TracePrint("\tZYNLOG: Rebuilding Acceleration structure...\n");
    tree->clear();
    RayQueryBuilder builder;
    BuildNode* built = builder.build(*root);
    if (!built || !tree->assign(built, builder.getTriangles())) {
        TracePrint("\tZYNLOG ERROR!!!!: Failed to build acceleration structure.\n");
        return false;
    }
    tree->mpRoot = root;
    TracePrint("\tZYNLOG: Rebuilding Acceleration OK!.\n");
    return true;
}

} // namespace ZYN
