/*
 * Keeps a render-tree node for each place where an instance stands, and passes changes on to all
 * of them. A parent takes a node with obtainNode(), and detaches it before giving it back with
 * releaseNode(). The list starts with one node and removal stops at the last, so getFirstNode()
 * can answer for bounds and shaders even while the instance stands nowhere.
 */
#include "zyn/scene/BaseGeometryInst.h"

#include <algorithm>
#include <new>

namespace ZYN {

BaseGeometryInst::BaseGeometryInst() { addNode(new RenderTree(this)); }

void BaseGeometryInst::setTransformer(const Ref<ITransformer>& transformer) {
    mpTransformer = Ref<Transformer>(transformer);
    for (const Ref<RenderTree>& node : mNodes)
        node->updateTransforms();
    markChanged();
}

void BaseGeometryInst::getBounds(float* minX, float* minY, float* minZ, float* maxX, float* maxY,
                                 float* maxZ) {
    getFirstNode()->refresh();
    const BBox& box = getFirstNode()->getBounds();
    *minX = box.mvMin.x;
    *minY = box.mvMin.y;
    *minZ = box.mvMin.z;
    *maxX = box.mvMax.x;
    *maxY = box.mvMax.y;
    *maxZ = box.mvMax.z;
}

bool BaseGeometryInst::checkAndClearShaderChanges() {
    return getFirstNode()->checkAndClearShaderChanges();
}

void BaseGeometryInst::addToMeshLight(EmissiveTriangles* light) {
    getFirstNode()->addToMeshLight(light);
}

Ref<RenderTree> BaseGeometryInst::obtainNode() {
    // A first node without a parent is free: the first place takes it, and a second place gets a
    // new one.
    if (!getFirstNode()->getParent()) return mNodes.front();
    const Ref<RenderTree> node(new RenderTree(this));
    if (!node) throw std::bad_alloc();
    addChildNodes(node.get()); // first: a node that lacks some must not be used later
    addNode(node);
    return node;
}

void BaseGeometryInst::releaseNode(RenderTree* node) {
    // The last node stays, with its children, for obtainNode() to hand out again.
    if (mNodes.size() == 1) return;
    while (!node->getChildren().empty()) {
        RenderTree* child = node->getChildren().back().get();
        BaseGeometryInst* owner = child->getOwner();
        // Detached first: if this is its owner's last node, it is kept and must count as free.
        node->removeChild(child);
        owner->releaseNode(child);
    }
    removeNode(node);
}

void BaseGeometryInst::removeNode(const RenderTree* node) {
    const auto place = std::find(mNodes.begin(), mNodes.end(), node);
    if (place == mNodes.end() || mNodes.size() == 1) return;
    mNodes.erase(place);
    markChanged(); // a scene may have been built from what stood there
}

void BaseGeometryInst::invalidateNodes() {
    for (const Ref<RenderTree>& node : mNodes)
        node->invalidate();
    markChanged();
}

} // namespace ZYN
