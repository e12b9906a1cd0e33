#pragma once

#include "zyn/core/Ref.h"

namespace ZYN {

class RayQueryTree;
class RenderTree;

// Brings the tree over all triangles below the root up to date, while no ray is traced.
// Nothing happens without a root, or when the tree was built for this root before and `force` isn't
// set: the caller knows what has changed since.
// False when the build fails; the tree is then empty, and the next call builds it whatever `force`
// says.
bool RayQueryRebuild(RayQueryTree* tree, const Ref<RenderTree>& root, bool force);

} // namespace ZYN
