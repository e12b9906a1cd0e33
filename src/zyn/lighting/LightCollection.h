#pragma once

#include <vector>

#include "zyn/lighting/ILightCollection.h"
#include "zyn/lighting/Light.h"

namespace ZYN {

class LightCollection : public virtual ILightCollection {
public:
    static constexpr int kMaxLights = 512; // all lamps of a large scene shine

    void addLight(const Ref<ILight>& light) override;
    void removeLight(const Ref<ILight>& light) override;
    uint32_t getLightCount() const override { return uint32_t(mLights.size()); }
    Ref<ILight> getLight(int32_t index) const override;
    void clearLights() override;

    // The lights in order, without counting, as render threads need them:
    //     for (const Light* light : *hit.mpLightCollection)
    class Iterator {
    public:
        explicit Iterator(const Ref<BaseLight>* at) : mpAt(at) {}
        const Light* operator*() const { return static_cast<const Light*>(mpAt->get()); }
        Iterator& operator++() {
            ++mpAt;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return mpAt != other.mpAt; }

    private:
        const Ref<BaseLight>* mpAt;
    };
    Iterator begin() const { return Iterator(mLights.data()); }
    Iterator end() const { return Iterator(mLights.data() + mLights.size()); }

private:
    // Each is a Light. Storing the base class keeps users of a scene independent of the lights'
    // code.
    std::vector<Ref<BaseLight>> mLights;
};

} // namespace ZYN
