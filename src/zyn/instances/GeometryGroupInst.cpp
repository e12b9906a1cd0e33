#include "zyn/instances/GeometryGroupInst.h"

#include <algorithm>

#include "zyn/core/Trace.h"

namespace ZYN {

GeometryGroupInst::~GeometryGroupInst() {
    for (const Ref<RenderTree>& node : getNodes())
        clearNode(node.get());
    while (!mChildren.empty()) // the last first, see removeNode
        mChildren.pop_back();
}

void GeometryGroupInst::addChild(const Ref<IBaseGeometryInst>& child) {
    const Ref<BaseGeometryInst> instance(child);
    if (!instance) return;
    if (instance->contains(this)) {
        ZYN_QEL_ASSERT(false, "A group can't stand below itself");
        return;
    }
    mChildren.push_back(instance);
    size_t places = 0;
    try {
        for (; places < getNodes().size(); ++places)
            instance->standBelow(getNodes()[places].get());
    } catch (...) {
        // Or it would be missing at some places without anybody knowing.
        while (places > 0)
            instance->releaseNode(getNodes()[--places]->takeLastChild().get());
        mChildren.pop_back();
        throw;
    }
    mbLoaded = true;
    markChanged();
}

void GeometryGroupInst::removeChild(const Ref<IBaseGeometryInst>& child) {
    ZYN_QEL_ASSERT(isLoaded());
    const Ref<BaseGeometryInst> instance(child);
    const auto place = std::find(mChildren.begin(), mChildren.end(), instance);
    if (place == mChildren.end()) return;
    *place = mChildren.back();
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
        if (place == places.end()) continue;
        const Ref<RenderTree> left = *place;
        node->removeChild(left.get());
        child->releaseNode(left.get());
    }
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
    mbLoaded = true;
    mpLoader->load(Ref<IGeometryGroupInst>(this));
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
