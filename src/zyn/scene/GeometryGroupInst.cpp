/*
 * Mirrors a group's list of children in the render tree: each node of the group has its own node
 * for each child. Adding or removing a child changes the list first and then every place, while
 * addChildNodes() fills a new place from the list. Contents may also come from a loader, which
 * ensureLoaded() calls if the group doesn't count as loaded yet.
 */
#include "zyn/scene/GeometryGroupInst.h"

#include <algorithm>

#include "zyn/core/Trace.h"

namespace ZYN {

// Children are shared and may outlive the group, so their nodes below it are given back here.
GeometryGroupInst::~GeometryGroupInst() {
    for (const Ref<BaseGeometryInst>& child : mChildren)
        leavePlaces(child.get());
}

void GeometryGroupInst::addChild(const Ref<IBaseGeometryInst>& child) {
    const Ref<BaseGeometryInst> instance(child);
    if (!instance) return;
    // A cycle would make contains() and isModifiedSince() recurse without end.
    if (instance->contains(this)) {
        ZYN_QEL_ASSERT(false, "A group can't stand below itself");
        return;
    }
    // Contents added directly count as loaded too, so ensureLoaded() won't call the loader
    // afterwards.
    mbLoaded = true;
    mChildren.push_back(instance);
    try {
        for (const Ref<RenderTree>& node : getNodes())
            node->addChild(instance->obtainNode());
    } catch (...) {
        removeChild(child); // or it would be missing at some places without anybody knowing
        throw;
    }
    markChanged();
}

void GeometryGroupInst::removeChild(const Ref<IBaseGeometryInst>& child) {
    ZYN_QEL_ASSERT(isLoaded());
    const Ref<BaseGeometryInst> instance(child);
    const auto place = std::find(mChildren.begin(), mChildren.end(), instance);
    if (place == mChildren.end()) return;
    *place = mChildren.back();
    // The last child has filled the gap, so order isn't kept; `instance` still holds the removed
    // one.
    mChildren.pop_back();
    leavePlaces(instance.get());
    markChanged();
}

// Takes one node of the child from each of the group's.
void GeometryGroupInst::leavePlaces(BaseGeometryInst* child) {
    for (const Ref<RenderTree>& node : getNodes()) {
        const auto& places = node->getChildren();
        const auto place = std::find_if(places.begin(), places.end(), [child](const auto& below) {
            return below->isOwnedBy(child);
        });
        // A place may lack the child after addChild() failed: if the third of three places throws,
        // only two have it.
        if (place == places.end()) continue;
        // Holds the node while both the tree and its owner drop it.
        const Ref<RenderTree> left = *place;
        node->removeChild(left.get());
        child->releaseNode(left.get());
    }
}

void GeometryGroupInst::addChildNodes(RenderTree* node) {
    for (const Ref<BaseGeometryInst>& child : mChildren)
        node->addChild(child->obtainNode());
}

void GeometryGroupInst::setLoader(const Ref<IGroupLoadCallback>& loader) {
    mpLoader = loader;
    if (!mbLoaded) invalidateNodes(); // they may have been measured without the contents
}

void GeometryGroupInst::ensureLoaded() {
    if (mbLoaded || !mpLoader) return;
    // Set first, so that a call from within the loader returns at once.
    mbLoaded = true;
    mpLoader->load(Ref<IGeometryGroupInst>(this));
}

void GeometryGroupInst::unload() {
    ZYN_QEL_ASSERT(mbLoaded);
    if (!mpLoader) return;
    mpLoader->unload(Ref<IGeometryGroupInst>(this));
    // Cleared after the callback, since removeChild() asserts that the group is loaded.
    mbLoaded = false;
    invalidateNodes(); // the contents are loaded again when they are needed
}

bool GeometryGroupInst::isModifiedSince(uint32_t stamp) const {
    const Transformer* transformer = getOwnTransformer();
    return IsLaterStamp(getChangeStamp(), stamp) ||
           (transformer && IsLaterStamp(transformer->getChangeStamp(), stamp)) ||
           std::any_of(mChildren.begin(), mChildren.end(),
                       [stamp](const auto& child) { return child->isModifiedSince(stamp); });
}

bool GeometryGroupInst::contains(const BaseGeometryInst* instance) const {
    return instance == this ||
           std::any_of(mChildren.begin(), mChildren.end(),
                       [instance](const auto& child) { return child->contains(instance); });
}

} // namespace ZYN
