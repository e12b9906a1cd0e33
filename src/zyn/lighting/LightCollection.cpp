#include "zyn/lighting/LightCollection.h"

#include <algorithm>
#include <utility>

namespace ZYN {

void LightCollection::addLight(const Ref<ILight>& light) {
    const Ref<BaseLight> added(light);
    if (getLightCount() == kMaxLights || !added || !added->getType().isKindOf(Light::staticType()))
        return;
    added->mnCollectionIndex = getLightCount();
    mLights.push_back(added);
}

void LightCollection::removeLight(const Ref<ILight>& light) {
    const Ref<BaseLight> removed(light);
    if (!removed) return;
    for (auto found = mLights.begin();
         (found = std::find(found, mLights.end(), removed)) != mLights.end();) {
        std::swap(*found, mLights.back());
        mLights.pop_back();
    }
}

Ref<ILight> LightCollection::getLight(int32_t index) const {
    if (index < 0 || index >= static_cast<int32_t>(getLightCount())) return nullptr;
    return mLights[size_t(index)];
}

void LightCollection::clearLights() { mLights.clear(); }

} // namespace ZYN
