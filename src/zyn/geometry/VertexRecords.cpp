/*
 * Turns a mesh's client streams into records that can be read per vertex. Building picks a reader
 * function for each stream present, then uses the one for stream 0 to fill an array of transformed
 * positions. The other attributes are decoded on demand, so the client's data must stay in place
 * after the build.
 */
#include "zyn/geometry/VertexRecords.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cstring>

#include "zyn/core/memory/Memory.h"
#include "zyn/geometry/TriangleMesh.h"

namespace ZYN {
namespace {

constexpr int32_t kOwnThread = 1 << 13; // as many vertices are worth a thread

// One element with (0, 0, 0, 1) behind its components.
template <int kComponents>
__m128 readFloats(const void* element) {
    const auto* floats = static_cast<const float*>(element);
    if constexpr (kComponents == 4) return _mm_loadu_ps(floats);
    // The loads below zero the missing components, so OR fills them in: (0.5, 0.25) becomes (0.5,
    // 0.25, 0, 1).
    const __m128 rest = _mm_setr_ps(0, 0, 0, 1);
    if constexpr (kComponents == 1) return _mm_or_ps(_mm_load_ss(floats), rest);
    const __m128 two = _mm_castsi128_ps(_mm_loadl_epi64(static_cast<const __m128i*>(element)));
    if constexpr (kComponents == 2) return _mm_or_ps(two, rest);
    // Loads 8 and then 4 bytes, because a 16-byte load could run past the end of the last element.
    return _mm_or_ps(_mm_movelh_ps(two, _mm_load_ss(floats + 2)), rest);
}

// The same for bytes, which stand for 0 to 1.
template <int kComponents>
__m128 readBytes(const void* element) {
    // The preset 255 becomes w = 1 after scaling; three bytes 255, 0, 51 give about (1, 0, 0.2,
    // 1).
    uint8_t bytes[4] = {0, 0, 0, 255};
    std::memcpy(bytes, element, kComponents);
    return float4(bytes[0], bytes[1], bytes[2], bytes[3]) * (1 / 255.0f);
}

auto findReader(const StreamDesc& stream) {
    using Reader = __m128 (*)(const void*);
    static constexpr Reader kFloats[] = {readFloats<1>, readFloats<2>, readFloats<3>,
                                         readFloats<4>};
    static constexpr Reader kBytes[] = {readBytes<1>, readBytes<2>, readBytes<3>, readBytes<4>};
    // TriangleMesh::setVertexStream admits only FLOAT and UCHAR with 1 to 4 components, which
    // keeps the index within 0..3.
    return (stream.mType == FLOAT ? kFloats : kBytes)[stream.mnComponents - 1];
}

} // namespace

bool VertexRecords::build(const TriangleMesh& source, const Matrix4& matrix) {
    // Starting empty means that a failed build leaves a count of 0, with which hasVerticesOf
    // refuses every face.
    clear();
    const int32_t count = source.getVertexCount();
    if (count <= 0 || !(source.getVertexMask() & VERTEX_POSITION)) return false;
    mpPositions = static_cast<float4*>(AlignedAlloc(sizeof(float4) * uint64_t(count)));
    if (!mpPositions) return false;
    mnCount = count;
    mNormals = normalMatrix(matrix);
    for (int k = 0; k < kVertexStreams; ++k) {
        if (!(source.getVertexMask() >> k & 1)) continue;
        mStreams[k] = source.getVertexStream(k);
        mReaders[k] = findReader(mStreams[k]);
    }

    // Needs the readers set above. The ranges don't overlap, so threads never write the same
    // position.
    const auto transform = [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i)
            mpPositions[i] = TransformPoint(matrix, read(0, i));
    };
    if (count < kOwnThread)
        transform(0, count);
    else
        tbb::parallel_for(tbb::blocked_range<int32_t>(0, count, kOwnThread),
                          [&](const auto& range) { transform(range.begin(), range.end()); });
    return true;
}

void VertexRecords::clear() {
    if (mpPositions) AlignedFree(mpPositions);
    mpPositions = nullptr;
    mnCount = 0;
    // has() goes by the readers, so old stream descriptors may stay behind.
    std::ranges::fill(mReaders, nullptr);
}

} // namespace ZYN
