#include "zyn/lights/mesh/MeshLightTree.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/ray/ShadeHit.h"

namespace ZYN {
namespace {

// Three times the centroid, for comparisons. NaN counts as 0, since it would break the sort.
float sortKey(const MeshLightNode& triangle, int axis) {
    float sum = 0;
    for (const float4* position : triangle.mpPosition)
        sum += (*position)[axis];
    return std::isnan(sum) ? 0 : sum;
}

// Ties go to the later axis.
int longestAxis(const float4& extent) {
    if (extent.x > extent.y) return extent.x > extent.z ? 0 : 2;
    return extent.y > extent.z ? 1 : 2;
}

} // namespace

float MeshLightNode::getArea() const {
    return length(Cross(*mpPosition[1] - *mpPosition[0], *mpPosition[2] - *mpPosition[0])) / 2;
}

BBox MeshLightNode::getBox() const {
    BBox box;
    for (const float4* position : mpPosition)
        box.extend(*position);
    return box;
}

float4 MeshLightNode::getEmission(float2 weights, float footprint, const float4& place,
                                  RenderContext& context) const {
    ZYN_QEL_ASSERT(mpPreShader, "The glowing triangle has no pre-shader");
    if (!mpPreShader) return float4(0.0f);
    return GetEmissiveColorAt(*mpPreShader, mnFace, weights, footprint, place, context);
}

int32_t MeshLightTree::addTriangle(MeshLightNode triangle) {
    triangle.mnId = mMeshLightNodes.getSize();
    mbDirty = true;
    mbComplete &= mMeshLightNodes.push(triangle);
    if (!mbComplete) return -1;
    return triangle.mnId;
}

void MeshLightTree::clear() {
    mMeshLightNodes.clear();
    mNodeOfId.clear();
    mBVH.clear();
    mbDirty = false;
    mbComplete = true;
}

bool MeshLightTree::rebuildIfDirty() {
    if (!mbDirty) return true;
    mbDirty = false;
    const int32_t count = mMeshLightNodes.getSize();
    // With this numbering, the indices stay below four times the number of leaves.
    if (!mbComplete || count > INT32_MAX / 4 || !mBVH.setSize(4 * count) ||
        !mNodeOfId.setSize(count)) {
        clear();
        return false;
    }
    std::fill(mBVH.begin(), mBVH.end(), -1);
    build(kRoot, 0, count);
    for (int32_t i = 0; i < count; ++i)
        mNodeOfId[mMeshLightNodes[i].mnId] = i;
    return true;
}

// Halves the triangles along their longest side. The first half is the larger one.
void MeshLightTree::build(int32_t branch, int32_t begin, int32_t end) {
    if (end - begin == 1) {
        mBVH[branch] = begin;
        mMeshLightNodes[begin].mnLeaf = branch;
        return;
    }
    BBox box;
    MeshLightNode* const nodes = mMeshLightNodes.begin();
    for (int32_t i = begin; i < end; ++i)
        box.extend(nodes[i].getBox());
    const int axis = longestAxis(box.extent());
    const int32_t middle = end - (end - begin) / 2;
    std::nth_element(nodes + begin, nodes + middle, nodes + end,
                     [axis](const MeshLightNode& a, const MeshLightNode& b) {
                         return sortKey(a, axis) < sortKey(b, axis);
                     });
    build(2 * branch + 1, begin, middle);
    build(2 * branch + 2, middle, end);
}

bool MeshLightTree::overlapsBox(int32_t branch, const BBox& box) const {
    if (isEmpty()) return false;
    if (!isLeaf(branch))
        return overlapsBox(2 * branch + 1, box) || overlapsBox(2 * branch + 2, box);
    return !getTriangle(branch).getBox().intersect(box).isEmpty();
}

const MeshLightNode* MeshLightTree::findTriangle(int32_t id) const {
    if (id < 0 || id >= mNodeOfId.getSize()) return nullptr;
    return &mMeshLightNodes[mNodeOfId[id]];
}

} // namespace ZYN
