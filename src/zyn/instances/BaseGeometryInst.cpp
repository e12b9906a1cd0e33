#include "zyn/instances/BaseGeometryInst.h"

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

Ref<RenderTree> BaseGeometryInst::obtainNode() {
    if (getFirstNode()->isFree()) return mNodes.front();
    const Ref<RenderTree> node(new RenderTree(this));
    if (!node) throw std::bad_alloc();
    try {
        addChildNodes(node.get());
        addNode(node);
    } catch (...) {
        clearNode(node.get());
        throw;
    }
    return node;
}

void BaseGeometryInst::standBelow(RenderTree* node) {
    const Ref<RenderTree> place = obtainNode();
    try {
        node->addChild(place);
    } catch (...) {
        releaseNode(place.get());
        throw;
    }
}

void BaseGeometryInst::releaseNode(RenderTree* node) {
    if (mNodes.size() == 1) return;
    clearNode(node);
    removeNode(node);
}

void BaseGeometryInst::clearNode(RenderTree* node) {
    if (!node) return; // there was no memory for it
    while (const Ref<RenderTree> child = node->takeLastChild())
        child->getOwner()->releaseNode(child.get());
}

void BaseGeometryInst::removeNode(const RenderTree* node) {
    // From the end, where a scene that is taken apart backwards finds it at once.
    const auto place = std::find(mNodes.rbegin(), mNodes.rend(), node);
    if (place == mNodes.rend() || mNodes.size() == 1) return;
    mNodes.erase(place.base() - 1);
    markChanged(); // a scene may have been built from what stood there
}

void BaseGeometryInst::invalidateNodes() {
    for (const Ref<RenderTree>& node : mNodes)
        node->invalidate();
    markChanged();
}

} // namespace ZYN
