/*
 * Declares a group of shared child instances that can be filled directly or by a loader on demand.
 */
#pragma once

#include "zyn/scene/BaseGeometryInst.h"
#include "zyn/scene/IGeometryGroupInst.h"

namespace ZYN {

class GeometryGroupInst : public BaseGeometryInst, public virtual IGeometryGroupInst {
public:
    ~GeometryGroupInst() override;

    void addChild(const Ref<IBaseGeometryInst>& child) override;
    void removeChild(const Ref<IBaseGeometryInst>& child) override;
    void setLoader(const Ref<IGroupLoadCallback>& loader) override;

    void ensureLoaded() override;
    bool isModifiedSince(uint32_t stamp) const override;

    bool isLoaded() const { return mbLoaded; }
    void unload();

private:
    Ref<IGroupLoadCallback> mpLoader;
    // Set by addChild() or before the loader runs; unload() clears it only if there is a loader.
    bool mbLoaded = false;
    // In no fixed order, since removal moves the last one.
    std::vector<Ref<BaseGeometryInst>> mChildren;
};

} // namespace ZYN
