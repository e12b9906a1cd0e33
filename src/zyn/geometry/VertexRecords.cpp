// The streams of a mesh are converted one after another, a few vertices at a time: each loop knows
// its stream's type and nothing else, and the records stay in the fastest cache until they are
// complete.
#include "zyn/geometry/VertexRecords.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <type_traits>

#include "zyn/core/memory/Memory.h"
#include "zyn/geometry/TriangleMesh.h"

namespace ZYN {
namespace {

constexpr int32_t kBlock = 128; // vertices

// One element with (0, 0, 0, 1) behind its components. Bytes stand for 0 to 1.
template <class Component, int kComponents>
float4 readElement(const void* element) {
    constexpr bool kBytes = std::is_same_v<Component, uint8_t>;
    const auto component = [element](int i) -> float {
        if (i >= kComponents) return i < 3 ? 0 : kBytes ? 255 : 1;
        Component value;
        std::memcpy(&value, static_cast<const char*>(element) + i * sizeof value, sizeof value);
        return value;
    };
    const float4 values(component(0), component(1), component(2), component(3));
    return kBytes ? values * (1 / 255.0f) : values;
}

template <class Component, int kComponents>
void readStream(const StreamDesc& stream, int32_t first, int32_t end, float4* out, int stride) {
    for (int32_t i = first; i < end; ++i, out += stride)
        *out = readElement<Component, kComponents>(stream.at(i));
}

using StreamReader = void (*)(const StreamDesc&, int32_t first, int32_t end, float4*, int stride);

StreamReader findReader(const StreamDesc& stream) {
    static constexpr StreamReader kFloats[] = {readStream<float, 1>, readStream<float, 2>,
                                               readStream<float, 3>, readStream<float, 4>};
    static constexpr StreamReader kBytes[] = {readStream<uint8_t, 1>, readStream<uint8_t, 2>,
                                              readStream<uint8_t, 3>, readStream<uint8_t, 4>};
    return (stream.mType == FLOAT ? kFloats : kBytes)[stream.mnComponents - 1];
}

// From the mesh's space to the world: the position comes first in a record, its directions follow.
void transformRecords(float4* record, const float4* end, int slots, int directions,
                      const Matrix4& matrix, const Matrix4& normals) {
    for (; record != end; record += slots) {
        record[0] = TransformPoint(matrix, record[0]);
        for (int k = 1; k <= directions; ++k)
            record[k] = TransformDirection(normals, record[k]);
    }
}

} // namespace

bool VertexRecords::build(const TriangleMesh& source, const Matrix4& matrix) {
    clear();
    const uint32_t mask = source.getVertexMask();
    const int32_t count = source.getVertexCount();
    if (count <= 0 || !(mask & VERTEX_POSITION)) return false;

    StreamReader readers[kVertexStreams] = {};
    int slots = 0;
    for (int k = 0; k < kVertexStreams; ++k) {
        if (!(mask >> k & 1)) continue;
        readers[k] = findReader(source.getVertexStream(k));
        mSlots[k] = static_cast<int8_t>(slots++);
    }
    mpRecords = static_cast<float4*>(AlignedAlloc(sizeof(float4) * slots * uint64_t(count)));
    if (!mpRecords) return false;
    mnCount = count;
    mnSlots = slots;

    const Matrix4 normals = normalMatrix(matrix);
    const int directions = std::popcount(mask & (VERTEX_NORMAL | VERTEX_TANGENT | VERTEX_BINORMAL));
    tbb::parallel_for(0, (count - 1) / kBlock + 1, [&](int32_t block) {
        const int32_t first = block * kBlock, end = first + std::min(count - first, kBlock);
        float4* records = mpRecords + int64_t(first) * slots;
        for (int k = 0; k < kVertexStreams; ++k)
            if (readers[k])
                readers[k](source.getVertexStream(k), first, end, records + mSlots[k], slots);
        transformRecords(records, mpRecords + int64_t(end) * slots, slots, directions, matrix,
                         normals);
    });
    return true;
}

void VertexRecords::clear() {
    if (mpRecords) AlignedFree(mpRecords);
    mpRecords = nullptr;
    mnCount = mnSlots = 0;
    std::fill(std::begin(mSlots), std::end(mSlots), int8_t(-1));
}

} // namespace ZYN
