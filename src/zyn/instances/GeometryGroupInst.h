#pragma once

#include "zyn/instances/BaseGeometryInst.h"
#include "zyn/instances/IGeometryGroupInst.h"

namespace ZYN {

class GeometryGroupInst : public BaseGeometryInst, public virtual IGeometryGroupInst {
public:
    ~GeometryGroupInst() override;

    void addChild(const Ref<IBaseGeometryInst>& child) override;
    void removeChild(const Ref<IBaseGeometryInst>& child) override;
    void setLoader(const Ref<IGroupLoadCallback>& loader) override;

    void ensureLoaded() override;
    bool isModifiedSince(uint32_t stamp) const override;
    bool contains(const BaseGeometryInst* instance) const override;

    const std::vector<Ref<BaseGeometryInst>>& getChildren() const { return mChildren; }
    bool isLoaded() const { return mbLoaded; }
    void unload();

protected:
    void addChildNodes(RenderTree* node) override;

private:
    size_t findChild(const BaseGeometryInst* child) const;
    static void leavePlace(RenderTree* node, size_t place);

    Ref<IGroupLoadCallback> mpLoader;
    bool mbLoaded = false;
    std::vector<Ref<BaseGeometryInst>> mChildren;
};

} // namespace ZYN
