#include "zyn/samplers/ImportanceSampler1D.h"

#include <algorithm>

#include "zyn/core/Trace.h"

namespace ZYN {

void ImportanceSampler1D::createIntegralTable(int32_t size) {
    ZYN_QEL_ASSERT(size > 0, "The table has no bins");
    if (size <= 0 || size == mnSize) return;
    mOwnedValues.assign(size, 0.0f);
    mOwnedIntegralValues.assign(size + size_t{1}, 0.0f);
    mpValues = mOwnedValues.data();
    mpIntegralValues = mOwnedIntegralValues.data();
    mnSize = size;
}

void ImportanceSampler1D::computeIntegral() {
    ZYN_QEL_ASSERT(mpIntegralValues, "The sampler has no running sums");
    ZYN_QEL_ASSERT(mpValues, "The sampler has no values");
    if (!mpIntegralValues || !mpValues) return;
    float sum = 0;
    for (int32_t i = 0; i < mnSize; ++i) {
        mpIntegralValues[i] = sum;
        sum += mpValues[i];
    }
    mpIntegralValues[mnSize] = sum == 0 ? 1e-8f : sum;
}

int32_t ImportanceSampler1D::sampleIndex(float x) const {
    return std::max(std::min(findIndex(x), mnSize - 1), 0);
}

int32_t ImportanceSampler1D::findIndex(float x) const {
    if (!mpIntegralValues) {
        ReportFailedAssertion(__FILE_NAME__, __LINE__, "[ mpIntegralValues!=0 ]");
        return 0;
    }
    // A lower bound without branches, since a sample's random x can't be predicted.
    const float* first = mpIntegralValues;
    for (uint32_t left = mnSize; left > 0; left /= 2)
        first += (left + 1) / 2 * (first[(left - 1) / 2] < x);
    return static_cast<int32_t>(first - mpIntegralValues);
}

int32_t ImportanceSampler1D::findShare(float share) const {
    return findIndex(share * getTotal() * 0.999999f);
}

float ImportanceSampler1D::sampleContinuous(float x, int32_t* bin, float* fraction) const {
    ZYN_QEL_ASSERT(bin, "There is no place for the bin");
    ZYN_QEL_ASSERT(fraction, "There is no place for the fraction");
    if (!bin || !fraction) return 0;
    *bin = 0;
    *fraction = 0;
    ZYN_QEL_ASSERT(mpIntegralValues, "The sampler has no running sums");
    if (!mpIntegralValues) return 0;

    *bin = std::max(findShare(x) - 1, 0);
    const float total = std::max(getTotal(), 1e-12f);
    const float below = mpIntegralValues[*bin] / total;
    const float above = mpIntegralValues[*bin + 1] / total;
    // The search used a slightly smaller x, which may be beyond a narrow bin.
    if (below < above) *fraction = std::clamp((x - below) / (above - below), 0.0f, 1.0f);
    return (static_cast<float>(*bin) + *fraction) / static_cast<float>(mnSize);
}

float ImportanceSampler1D::getIntegral(int32_t index) const {
    ZYN_QEL_ASSERT(mpIntegralValues, "The sampler has no running sums");
    return mpIntegralValues ? mpIntegralValues[index] : 0;
}

} // namespace ZYN
