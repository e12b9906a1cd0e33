/*
 * Keeps an instance's list of render-tree nodes, one for each place where it stands. Taking a
 * place obtains a node along with nodes for everything below it; leaving one releases that whole
 * subtree, as clearNode and releaseNode call each other down the levels. Each node stores its
 * index in the list, which lets it be removed without a search.
 */
#include "zyn/instances/BaseGeometryInst.h"

#include <new>
#include <utility>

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
    // The bounds are those of the first place only, and must be brought up to date before they are
    // read.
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
        // The node joins the list last, so after a failure only its children have to be given
        // back.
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
    // The last node stays with its children attached, ready for obtainNode to reuse once it is
    // free.
    if (mNodes.size() == 1) return;
    clearNode(node);
    removeNode(node);
}

void BaseGeometryInst::clearNode(RenderTree* node) {
    if (!node) return; // there was no memory for it
    while (!node->getChildren().empty()) {
        // The local reference keeps the child alive while its owner drops it from the list.
        const Ref<RenderTree> child = node->takeChild(node->getChildren().size() - 1);
        child->getOwner()->releaseNode(child.get());
    }
}

void BaseGeometryInst::addNode(const Ref<RenderTree>& node) {
    mNodes.push_back(node);
    if (node) node->setOwnerPlace(mNodes.size() - 1); // a new instance checks for lack of memory
}

void BaseGeometryInst::removeNode(const RenderTree* node) {
    const size_t place = node->getOwnerPlace();
    // A node that isn't at its recorded index, such as one already removed, leaves the list
    // unchanged.
    if (mNodes.size() == 1 || place >= mNodes.size() || mNodes[place].get() != node) return;
    // Removing A from A, B, C moves C to index 0, so its stored index must follow. Order isn't
    // kept, and the first node can change.
    std::swap(mNodes[place], mNodes.back());
    mNodes[place]->setOwnerPlace(place);
    mNodes.pop_back();
    markChanged(); // a scene may have been built from what stood there
}

void BaseGeometryInst::invalidateNodes() {
    for (const Ref<RenderTree>& node : mNodes)
        node->invalidate();
    markChanged();
}

} // namespace ZYN
