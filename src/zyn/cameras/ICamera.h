#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/transformers/ITransformer.h"

namespace ZYN {

// The client's view of a camera, which looks along its own -z axis.
class ICamera : public virtual IParameterCollection {
public:
    virtual void setTransformer(const Ref<ITransformer>& transformer) = 0;
    virtual Ref<ITransformer> getTransformer() const = 0;
};

} // namespace ZYN
