/*
 * Takes a mesh's counts and data streams from a client and hands them out again by attribute. A
 * setter checks its arguments, logs a fault as an error, and otherwise stores the stream under the
 * number of the attribute's lowest set bit. The masks record which streams are present, and
 * touch() follows an accepted change. Lookups use the same numbering, so both sides agree on the
 * slot.
 */
#include "zyn/geometry/TriangleMesh.h"

#include <bit>
#include <string>

#include "zyn/core/Trace.h"
#include "zyn/log/ILog.h"

namespace ZYN {
namespace {

// The error in a stream from a client; null if there is none.
const char* findVertexStreamFault(int stream, uint32_t components, DATA_TYPE type,
                                  const void* data) {
    if (components < 1 || components > 4) return "components must be between 1..4";
    if (type != FLOAT && type != UCHAR) return "unsupported data type";
    if (!data) return "null pointer to data";
    // Attribute 0 has no set bit, so countr_zero gives 32 and it is refused here, before the
    // number serves as an index.
    return stream < kVertexStreams ? nullptr : "unknown vertex attribute";
}

// Expects a single attribute bit, since the switch compares whole values. Attributes without a
// case pass with any component count and type accepted at the top.
const char* findFaceStreamFault(uint32_t attribute, uint32_t components, DATA_TYPE type) {
    if (components != 1 && components != 3) return "components must be between 1 and 3";
    if (type != UCHAR && type != UINT && type != POINTER) return "unsupported data type";

    // Readers rely on the element type, and would read past the end of a smaller one. Of the flags
    // they only read the first byte.
    switch (attribute) {
        case FACE_INDICES:
            return type == UINT && components == 3 ? nullptr : "vertex indices must be three UINT";
        case FACE_SHADER:
            return type == POINTER ? nullptr : "face shaders must be POINTER";
        case FACE_ID:
            return type == UINT ? nullptr : "face ids must be UINT";
    }
    return nullptr;
}

// An unknown attribute yields an empty descriptor instead of null. It is static because a
// reference to it leaves the function.
const StreamDesc& findStream(const StreamDesc* streams, int count, uint32_t attribute) {
    static constexpr StreamDesc kNone;
    const int stream = std::countr_zero(attribute);
    return stream < count ? streams[stream] : kNone;
}

} // namespace

void TriangleMesh::setCounts(int32_t vertices, int32_t faces) {
    if (vertices < 0) {
        postLogEntry("vertex count" + std::to_string(vertices) + " is negative", SEVERITY_ERROR);
        ZYN_QEL_ASSERT(vertices >= 0);
    }
    if (faces < 0) {
        postLogEntry("face count" + std::to_string(faces) + " is negative", SEVERITY_ERROR);
        ZYN_QEL_ASSERT(faces >= 0);
    }
    // Setting the same counts again must not look like a change, so this returns before touch().
    if (vertices == mnVertexCount && faces == mnFaceCount) return;
    touch();
    mnVertexCount = vertices;
    mnFaceCount = faces;
}

void TriangleMesh::setVertexStream(uint32_t attribute, uint32_t components, DATA_TYPE type,
                                   const void* data, int16_t stride) {
    mbLoaded = true;
    // Only the lowest bit counts: attribute 6, binary 110, selects stream 1.
    const int stream = std::countr_zero(attribute);
    if (const char* fault = findVertexStreamFault(stream, components, type, data)) {
        postLogEntry(fault, SEVERITY_ERROR);
        ZYN_QEL_ASSERT(!fault);
        return;
    }
    mVertexStreams[stream].set(components, type, data, stride);
    mnVertexMask |= 1u << stream;
    touch();
}

void TriangleMesh::setFaceStream(uint32_t attribute, uint32_t components, DATA_TYPE type,
                                 const void* data, int16_t stride) {
    if (data) mbLoaded = true;
    const int stream = std::countr_zero(attribute);
    // The range test comes first and keeps the shift within the mask. Null data skips the type
    // check because it removes the stream.
    const char* fault = stream >= kFaceStreams ? "unknown face attribute"
                        : data                 ? findFaceStreamFault(1u << stream, components, type)
                                               : nullptr;
    if (fault) {
        postLogEntry(fault, SEVERITY_ERROR);
        ZYN_QEL_ASSERT(!fault);
        return;
    }
    if (data) {
        mFaceStreams[stream].set(components, type, data, stride);
        mnFaceMask |= 1u << stream;
    } else {
        mFaceStreams[stream].set(1, type, nullptr, 0);
        mnFaceMask &= ~(1u << stream);
    }
    touch();
}

const StreamDesc& TriangleMesh::getVertexStreamByAttribute(uint32_t attribute) const {
    return findStream(mVertexStreams, kVertexStreams, attribute);
}

const StreamDesc& TriangleMesh::getFaceStream(uint32_t attribute) const {
    return findStream(mFaceStreams, kFaceStreams, attribute);
}

// The cast relies on three UINT per face, which findFaceStreamFault demands of FACE_INDICES. The
// indices aren't compared with the vertex count here; VertexRecords::hasVerticesOf does that.
const uint32_t* TriangleMesh::getFace(int32_t nFace) const {
    ZYN_QEL_ASSERT(isLoaded());
    ZYN_QEL_ASSERT(nFace >= 0 && nFace < mnFaceCount);
    ZYN_QEL_ASSERT(mFaceStreams[0].isValid());
    // Repeats the asserted conditions, so a bad face number gives null even where the asserts
    // don't stop the program.
    if (nFace < 0 || nFace >= mnFaceCount || !mFaceStreams[0].isValid()) return nullptr;
    return static_cast<const uint32_t*>(mFaceStreams[0].at(nFace));
}

} // namespace ZYN
