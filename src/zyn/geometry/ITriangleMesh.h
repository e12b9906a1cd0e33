#pragma once

#include "zyn/core/parameters/DataType.h"
#include "zyn/core/parameters/VertexAttribute.h"
#include "zyn/geometry/IGeometry.h"

namespace ZYN {

// The stride of a stream whose one element stands for all.
constexpr int16_t SAME_FOR_ALL = INT16_MIN;

// A mesh that refers to the client's vertex and face arrays. These must stay alive and unchanged as
// long as the mesh may be rendered.
class ITriangleMesh : public virtual IGeometry {
public:
    virtual void setCounts(int32_t vertices, int32_t faces) = 0;

    // `attribute` is one bit. One to four FLOAT or UCHAR components; stride 0 means packed.
    virtual void setVertexStream(uint32_t attribute, uint32_t components, DATA_TYPE type,
                                 const void* data, int16_t stride = 0) = 0;

    // One or three UCHAR, UINT or POINTER components. Null data removes the stream.
    virtual void setFaceStream(uint32_t attribute, uint32_t components, DATA_TYPE type,
                               const void* data, int16_t stride = 0) = 0;
};

} // namespace ZYN
