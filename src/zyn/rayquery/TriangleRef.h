#pragma once

#include <bit>

#include "zyn/geometry/Triangle.h"

namespace ZYN {

// A box as builds use it, in two registers. Its fourth lanes mean nothing, but are numbers.
struct BuildBox {
    __m128 mLow = _mm_set1_ps(kBigValuef);
    __m128 mHigh = _mm_set1_ps(-kBigValuef);

    void extend(const BuildBox& box) {
        mLow = _mm_min_ps(mLow, box.mLow);
        mHigh = _mm_max_ps(mHigh, box.mHigh);
    }
    void extend(__m128 point) { extend({point, point}); }
    BuildBox intersect(const BuildBox& box) const {
        return {_mm_max_ps(mLow, box.mLow), _mm_min_ps(mHigh, box.mHigh)};
    }
    __m128 doubleCentre() const { return _mm_add_ps(mLow, mHigh); }
    bool isEmpty() const { return (_mm_movemask_ps(_mm_cmple_ps(mLow, mHigh)) & 7) != 7; }

    BBox toBBox() const { return {mLow, mHigh}; }

    // Half of what the six sides cover.
    float halfSurface() const {
        const __m128 extent = _mm_sub_ps(mHigh, mLow);
        const __m128 sides =
            _mm_mul_ps(extent, _mm_shuffle_ps(extent, extent, _MM_SHUFFLE(3, 0, 2, 1)));
        return _mm_cvtss_f32(_mm_add_ss(_mm_add_ss(sides, _mm_shuffle_ps(sides, sides, 1)),
                                        _mm_movehl_ps(sides, sides)));
    }
};

// A triangle on its way into the scene's tree. Its box holds the part that is meant: splits may
// have cut the triangle.
class alignas(32) TriangleRef {
public:
    TriangleRef() = default;
    TriangleRef(const Triangle& triangle, uint32_t number) {
        BuildBox box;
        for (const float4* vertex : triangle.mpVertices)
            box.extend(*vertex);
        set(number, box);
    }
    TriangleRef(const TriangleRef& whole, const BuildBox& part) { set(whole.getNumber(), part); }

    uint32_t getNumber() const { return std::bit_cast<uint32_t>(mLow.w); } // see TriangleNumbers
    BuildBox getBox() const {
        const __m128 xyz = _mm_castsi128_ps(_mm_setr_epi32(-1, -1, -1, 0));
        return {_mm_and_ps(mLow, xyz), mHigh};
    }
    // Of twice the centre of the box.
    float getCentre(int axis) const { return mLow[axis] + mHigh[axis]; }

private:
    void set(uint32_t number, const BuildBox& box) {
        mLow = box.mLow;
        mHigh = box.mHigh;
        mLow.w = std::bit_cast<float>(number);
    }

    float4 mLow, mHigh; // the fourth lane of one holds the number
};

} // namespace ZYN
