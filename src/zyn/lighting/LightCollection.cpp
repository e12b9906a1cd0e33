#include "zyn/lighting/LightCollection.h"

#include <utility>

namespace ZYN {

void LightCollection::addLight(const Ref<ILight>& light) {
    const Ref<BaseLight> added(light);
    if (mnCount == kMaxLights || !added || !added->getType().isKindOf(Light::staticType())) return;
    added->mnCollectionIndex = mnCount;
    mpLights[mnCount++] = added;
}

void LightCollection::removeLight(const Ref<ILight>& light) {
    const Ref<BaseLight> removed(light);
    if (!removed) return;
    for (uint32_t i = 0; i < mnCount; ++i) {
        if (mpLights[i] != removed) continue;
        --mnCount;
        std::swap(mpLights[i], mpLights[mnCount]);
        mpLights[mnCount] = nullptr;
    }
}

Ref<ILight> LightCollection::getLight(int32_t index) const {
    if (index < 0 || index >= static_cast<int32_t>(mnCount)) return nullptr;
    return mpLights[index];
}

void LightCollection::clearLights() {
    while (mnCount > 0)
        mpLights[--mnCount] = nullptr;
}

} // namespace ZYN
