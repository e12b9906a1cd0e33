#include "zyn/scene/SplitSearch.h"

#include <algorithm>
#include <array>

#include "zyn/geometry/TriangleBlock.h"
#include "zyn/scene/TriangleCut.h"

namespace ZYN {
namespace {

// Rays meet a side by its surface, and test its triangles in blocks.
float costOf(const BuildBox& side, uint32_t triangles) {
    return side.halfSurface() * static_cast<float>(TriangleBlock::countFor(triangles));
}

// Tries to divide a row of boxes between any two of them.
void sweep(int axis, const BuildBox* boxes, const uint32_t* first, const uint32_t* last, int count,
           TreeSplit* best) {
    float rightCosts[std::max<int>(OrderSearch::kMost, SplitBins::kBins)];
    BuildBox right, left;
    uint32_t inRight = 0, inLeft = 0;
    for (int i = count - 1; i > 0; --i) {
        right.extend(boxes[i]);
        inRight += last[i];
        rightCosts[i] = inRight ? costOf(right, inRight) : std::numeric_limits<float>::infinity();
    }
    int found = 0;
    for (int i = 1; i < count; ++i) {
        left.extend(boxes[i - 1]);
        inLeft += first[i - 1];
        if (inLeft == 0) continue;
        const float cost = costOf(left, inLeft) + rightCosts[i];
        if (!(cost < best->mfCost)) continue;
        best->mfCost = cost;
        found = i;
    }
    if (!found) return;

    best->mnAxis = axis;
    best->mnFirstRight = found;
    best->mLeft = best->mRight = {};
    best->mnLeft = best->mnRight = 0;
    for (int i = 0; i < count; ++i) {
        (i < found ? best->mLeft : best->mRight).extend(boxes[i]);
        if (i < found)
            best->mnLeft += first[i];
        else
            best->mnRight += last[i];
    }
}

} // namespace

float TreeSplit::overlap() const {
    const BuildBox common = mLeft.intersect(mRight);
    return common.isEmpty() ? 0 : common.halfSurface();
}

SplitBins::SplitBins(const BuildBox& range) : mOrigin(range.mLow) {
    const float4 extent = _mm_sub_ps(range.mHigh, range.mLow);
    mSize = extent * (1.0f / kBins);
    mPerSize = float4(0.0f);
    for (int i = 0; i < 3; ++i)
        if (extent[i] > 0) mPerSize[i] = kBins / extent[i];
}

inline __m128i SplitBins::binsOf(__m128 point) const {
    const __m128 cells = _mm_mul_ps(_mm_sub_ps(point, mOrigin), mPerSize);
    return _mm_cvttps_epi32(
        _mm_max_ps(_mm_min_ps(cells, _mm_set1_ps(kBins - 1)), _mm_setzero_ps()));
}

void SplitBins::add(const SplitBins& other) {
    for (int axis = 0; axis < 3; ++axis)
        for (int i = 0; i < kBins; ++i) {
            mBoxes[axis][i].extend(other.mBoxes[axis][i]);
            mnFirst[axis][i] += other.mnFirst[axis][i];
            mnLast[axis][i] += other.mnLast[axis][i];
        }
}

const TreeSplit& SplitBins::findSplit() {
    for (int axis = 0; axis < 3; ++axis)
        sweep(axis, mBoxes[axis], mnFirst[axis], mnLast[axis], kBins, &mSplit);
    return mSplit;
}

void CentreSearch::collect(const TriangleRef* begin, const TriangleRef* end) {
    for (const TriangleRef* triangle = begin; triangle != end; ++triangle) {
        const BuildBox box = triangle->getBox();
        alignas(16) int32_t at[4];
        _mm_store_si128(reinterpret_cast<__m128i*>(at), binsOf(box.doubleCentre()));
        for (int axis = 0; axis < 3; ++axis) {
            mBoxes[axis][at[axis]].extend(box);
            ++mnFirst[axis][at[axis]];
            ++mnLast[axis][at[axis]];
        }
    }
}

void SpaceSearch::collect(const TriangleRef* begin, const TriangleRef* end) {
    for (const TriangleRef* triangle = begin; triangle != end; ++triangle) {
        const BuildBox box = triangle->getBox();
        const Triangle& whole = (*mpTriangles)[triangle->getNumber()];
        alignas(16) int32_t first[4], last[4];
        _mm_store_si128(reinterpret_cast<__m128i*>(first), binsOf(box.mLow));
        _mm_store_si128(reinterpret_cast<__m128i*>(last), binsOf(box.mHigh));
        for (int axis = 0; axis < 3; ++axis) {
            ++mnFirst[axis][first[axis]];
            ++mnLast[axis][last[axis]];
            TriangleRef rest = *triangle;
            for (int i = first[axis]; i < last[axis]; ++i) {
                TriangleRef upper;
                if (!cutTriangle(whole, axis, getStart(axis, i + 1), &rest, &upper)) continue;
                mBoxes[axis][i].extend(rest.getBox());
                rest = upper;
            }
            mBoxes[axis][last[axis]].extend(rest.getBox());
        }
    }
}

// A triangle is cut only where that costs less than having all of it on one side.
SIDE SpaceSearch::sideOf(const TriangleRef& triangle, uint32_t) const {
    const TreeSplit& split = mSplit;
    const float plane = getStart(split.mnAxis, split.mnFirstRight);
    const BuildBox box = triangle.getBox();
    const float4 low = box.mLow, high = box.mHigh;
    if (high[split.mnAxis] <= plane) return SIDE_LEFT;
    if (low[split.mnAxis] >= plane) return SIDE_RIGHT;

    BuildBox left = split.mLeft, right = split.mRight;
    left.extend(box);
    right.extend(box);
    const auto inLeft = static_cast<float>(split.mnLeft),
               inRight = static_cast<float>(split.mnRight);
    const float leftSurface = split.mLeft.halfSurface(), rightSurface = split.mRight.halfSurface();
    const float both = leftSurface * inLeft + rightSurface * inRight;
    const float onlyLeft = left.halfSurface() * inLeft + rightSurface * (inRight - 1);
    const float onlyRight = leftSurface * (inLeft - 1) + right.halfSurface() * inRight;
    if (both < std::min(onlyLeft, onlyRight)) return SIDE_BOTH;
    return onlyLeft < onlyRight ? SIDE_LEFT : SIDE_RIGHT;
}

void SpaceSearch::cut(TriangleRef* lower, TriangleRef* upper) const {
    cutTriangle((*mpTriangles)[lower->getNumber()], mSplit.mnAxis,
                getStart(mSplit.mnAxis, mSplit.mnFirstRight), lower, upper);
}

OrderSearch::OrderSearch(const TriangleRef* triangles, uint32_t count) {
    static constexpr auto kOnes = [] {
        std::array<uint32_t, kMost> ones{};
        ones.fill(1);
        return ones;
    }();
    for (int axis = 0; axis < 3; ++axis) {
        sort(axis, triangles, count);
        BuildBox sorted[kMost];
        for (uint32_t i = 0; i < count; ++i)
            sorted[mRanks[axis][i]] = triangles[i].getBox();
        sweep(axis, sorted, kOnes.data(), kOnes.data(), static_cast<int>(count), &mSplit);
    }
}

// A key orders like the centre; its lowest bits tell equal ones apart. So a triangle's rank is the
// number of lower keys, which is found without a branch.
void OrderSearch::sort(int axis, const TriangleRef* triangles, uint32_t count) {
    alignas(16) int32_t keys[kMost];
    for (uint32_t i = 0; i < count; ++i) {
        const int32_t bits = std::bit_cast<int32_t>(triangles[i].getCentre(axis) + 0.0f);
        const int32_t ordered = bits ^ (bits >> 31 & INT32_MAX);
        keys[i] = static_cast<int32_t>((ordered & ~(kMost - 1)) | i);
    }
    const uint32_t end = (count + 3) & ~3u;
    std::fill(keys + count, keys + end, INT32_MAX);
    for (uint32_t i = 0; i < count; ++i) {
        const __m128i key = _mm_set1_epi32(keys[i]);
        __m128i lower = _mm_setzero_si128();
        for (uint32_t k = 0; k < end; k += 4) {
            const __m128i others = _mm_load_si128(reinterpret_cast<const __m128i*>(keys + k));
            lower = _mm_sub_epi32(lower, _mm_cmplt_epi32(others, key));
        }
        lower = _mm_add_epi32(lower, _mm_shuffle_epi32(lower, _MM_SHUFFLE(1, 0, 3, 2)));
        lower = _mm_add_epi32(lower, _mm_shuffle_epi32(lower, _MM_SHUFFLE(2, 3, 0, 1)));
        mRanks[axis][i] = static_cast<uint8_t>(_mm_cvtsi128_si32(lower));
    }
}

} // namespace ZYN
