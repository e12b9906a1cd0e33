#include "zyn/instances/GeometryGroupInst.h"

#include <algorithm>

#include "zyn/core/Trace.h"

namespace ZYN {

GeometryGroupInst::~GeometryGroupInst() {
    for (const Ref<RenderTree>& node : getNodes())
        clearNode(node.get());
}

void GeometryGroupInst::addChild(const Ref<IBaseGeometryInst>& child) {
    const Ref<BaseGeometryInst> instance(child);
    if (!instance) return;
    if (!ZYN_QEL_ASSERT(!instance->contains(this), "A group can't stand below itself")) return;
    mChildren.push_back(instance);
    size_t places = 0;
    try {
        for (; places < getNodes().size(); ++places)
            instance->standBelow(getNodes()[places].get());
    } catch (...) {
        // Or it would be missing at some places without anybody knowing.
        while (places > 0)
            leavePlace(getNodes()[--places].get(), mChildren.size() - 1);
        mChildren.pop_back();
        throw;
    }
    mbLoaded = true;
    markChanged();
}

void GeometryGroupInst::removeChild(const Ref<IBaseGeometryInst>& child) {
    ZYN_QEL_ASSERT(isLoaded());
    const Ref<BaseGeometryInst> instance(child);
    const size_t place = findChild(instance.get());
    if (place == mChildren.size()) return;
    for (const Ref<RenderTree>& node : getNodes())
        leavePlace(node.get(), place);
    mChildren[place] = mChildren.back();
    mChildren.pop_back();
    markChanged();
}

// The first place of the child among all, or their number. Below each of the group's nodes the
// children have the same order, so that one with few places needn't be searched for.
size_t GeometryGroupInst::findChild(const BaseGeometryInst* child) const {
    if (!child) return mChildren.size();
    if (child->getNodes().size() >= mChildren.size())
        return std::find(mChildren.begin(), mChildren.end(), child) - mChildren.begin();
    size_t first = mChildren.size();
    for (const Ref<RenderTree>& node : child->getNodes())
        if (node->getParent() == getFirstNode()) first = std::min(first, node->getPlace());
    return first;
}

void GeometryGroupInst::leavePlace(RenderTree* node, size_t place) {
    const Ref<RenderTree> left = node->takeChild(place);
    left->getOwner()->releaseNode(left.get());
}

void GeometryGroupInst::addChildNodes(RenderTree* node) {
    for (const Ref<BaseGeometryInst>& child : mChildren)
        child->standBelow(node);
}

void GeometryGroupInst::setLoader(const Ref<IGroupLoadCallback>& loader) {
    mpLoader = loader;
    if (!mbLoaded) invalidateNodes(); // they may have been measured without the contents
}

void GeometryGroupInst::ensureLoaded() {
    if (mbLoaded || !mpLoader) return;
    const size_t before = mChildren.size();
    mbLoaded = true;
    try {
        mpLoader->load(Ref<IGeometryGroupInst>(this));
    } catch (...) {
        // The next scene asks again, and would get twice what came before the failure.
        while (mChildren.size() > before)
            removeChild(mChildren.back());
        mbLoaded = false;
        throw;
    }
}

void GeometryGroupInst::unload() {
    ZYN_QEL_ASSERT(mbLoaded);
    if (!mpLoader) return;
    mpLoader->unload(Ref<IGeometryGroupInst>(this));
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
