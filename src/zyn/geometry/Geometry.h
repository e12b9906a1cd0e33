#pragma once

#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/geometry/IGeometryLoader.h"

namespace ZYN {

// Base of the geometries: the load state, and what the client attaches.
class Geometry : public Asset, public virtual IGeometry, public TimeStampedObject {
    ZYN_ASSET_TYPE(Geometry, Asset)

public:
    void setLoader(const Ref<IGeometryLoader>& loader) override;
    uint32_t touch() override;
    void setUserData(uint64_t data) override { mnUserData = data; }
    uint64_t getUserData() const override { return mnUserData; }
    void setUserScalar(float opacity) override { mfUserScalar = 1 - opacity; }
    float getUserScalar() const override { return mfUserScalar; }
    void setUserRef(const Ref<RefCountedObject>& object) override { mpUserRef = object; }
    Ref<RefCountedObject> getUserRef() const override { return mpUserRef; }

    // The attached object without counting, as render threads need it.
    RefCountedObject* getUserObject() const { return mpUserRef.get(); }

    bool isLoaded() const { return mbLoaded; }

    // Called before a scene reads the data; runs the loader once.
    void ensureLoaded();
    void unload();

protected:
    Geometry() = default;

    bool mbLoaded = false;

private:
    Ref<IGeometryLoader> mpLoader;
    Ref<RefCountedObject> mpUserRef;
    uint64_t mnUserData = 0;
    float mfUserScalar = 0;
};

} // namespace ZYN
