#pragma once

#include "zyn/lighting/ILightCollection.h"
#include "zyn/lighting/Light.h"

namespace ZYN {

class LightCollection : public virtual ILightCollection {
public:
    static constexpr int kMaxLights = 16;

    void addLight(const Ref<ILight>& light) override;
    void removeLight(const Ref<ILight>& light) override;
    uint32_t getLightCount() const override { return mnCount; }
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
    Iterator begin() const { return Iterator(mpLights); }
    Iterator end() const { return Iterator(mpLights + mnCount); }

private:
    uint32_t mnCount = 0;
    // Each is a Light. Storing the base class keeps users of a scene independent of the lights'
    // code.
    Ref<BaseLight> mpLights[kMaxLights];
};

} // namespace ZYN
