/*
 * Describes a client's stream, resolving the two special strides.
 */
#include "zyn/core/parameters/StreamDesc.h"

namespace ZYN {

void StreamDesc::set(uint32_t components, DATA_TYPE type, const void* data, int16_t stride) {
    mnComponents = static_cast<uint16_t>(components);
    // Three UINT with a stride of 0 get 12; INT16_MIN becomes 0, so at() ignores the index.
    mnStride = stride == INT16_MIN ? 0
               : stride            ? stride
                                   : static_cast<int16_t>(components * GetDataTypeSize(type));
    mType = type;
    mpData = data;
}

} // namespace ZYN
