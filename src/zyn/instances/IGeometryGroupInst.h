#pragma once

#include "zyn/instances/IBaseGeometryInst.h"

namespace ZYN {

class IGroupLoadCallback;

// Nodes that move together. A node may be in several groups, but a group never below itself.
class IGeometryGroupInst : public virtual IBaseGeometryInst {
public:
    // Throws std::bad_alloc without memory; nothing changes then.
    virtual void addChild(const Ref<IBaseGeometryInst>& child) = 0;
    virtual void removeChild(const Ref<IBaseGeometryInst>& child) = 0;

    // Lets a client fill the group when a scene first needs it.
    virtual void setLoader(const Ref<IGroupLoadCallback>& loader) = 0;
};

class IGroupLoadCallback : public virtual RefCountedObject {
public:
    virtual void load(const Ref<IGeometryGroupInst>& group) = 0;
    virtual void unload(const Ref<IGeometryGroupInst>& group) = 0;
};

} // namespace ZYN
