#pragma once

#include "zyn/core/parameters/StreamDesc.h"
#include "zyn/geometry/Geometry.h"
#include "zyn/geometry/ITriangleMesh.h"

namespace ZYN {

// The only kind of geometry that can be traced.
class TriangleMesh : public Geometry, public virtual ITriangleMesh {
    ZYN_ASSET_TYPE(TriangleMesh, Geometry)

public:
    void setCounts(int32_t vertices, int32_t faces) override;
    void setVertexStream(uint32_t attribute, uint32_t components, DATA_TYPE type, const void* data,
                         int16_t stride = 0) override;
    void setFaceStream(uint32_t attribute, uint32_t components, DATA_TYPE type, const void* data,
                       int16_t stride = 0) override;

    int32_t getVertexCount() const { return mnVertexCount; }
    int32_t getFaceCount() const { return mnFaceCount; }
    uint32_t getVertexMask() const { return mnVertexMask; } // VERTEX_ATTRIBUTE bits
    uint32_t getFaceMask() const { return mnFaceMask; }     // FACE_ATTRIBUTE bits

    // By stream number, and by the lowest bit of an attribute mask.
    const StreamDesc& getVertexStream(int stream) const { return mVertexStreams[stream]; }
    const StreamDesc& getVertexStreamByAttribute(uint32_t attribute) const;
    const StreamDesc& getFaceStreamAt(int stream) const { return mFaceStreams[stream]; }
    const StreamDesc& getFaceStream(uint32_t attribute) const;

    // The three vertex indices of a face, or null if there is no such face.
    const uint32_t* getFace(int32_t face) const;

private:
    int32_t mnVertexCount = 0;
    int32_t mnFaceCount = 0;
    uint32_t mnVertexMask = 0;
    uint32_t mnFaceMask = 0;
    StreamDesc mVertexStreams[kVertexStreams];
    StreamDesc mFaceStreams[kFaceStreams];
};

} // namespace ZYN
