#pragma once

#include "zyn/core/objects/Ref.h"

namespace ZYN {

class RayQueryTree;
class RenderTree;

// Updates the tree over all triangles below the root. Don't call it while rays are traced. Does
// nothing without a root, or if the tree was already built for this root and `force` isn't set: the
// caller knows what has changed. False if the build fails; the tree is then empty, and the next
// call builds it regardless of `force`.
bool RayQueryRebuild(RayQueryTree* tree, const Ref<RenderTree>& root, bool force);

} // namespace ZYN
