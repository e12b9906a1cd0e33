#pragma once

#include <cstdint>
#include <vector>

namespace ZYN {

// Picks bins with probabilities given by their weights. The arrays are its own, or rows of an
// AreaSampler's tables.
class ImportanceSampler1D {
public:
    ImportanceSampler1D() = default;
    ImportanceSampler1D(float* values, float* integralValues, int32_t size)
        : mnSize(size), mpValues(values), mpIntegralValues(integralValues) {}
    ImportanceSampler1D(ImportanceSampler1D&&) = default; // a copy would share the arrays
    ImportanceSampler1D& operator=(ImportanceSampler1D&&) = default;

    // Makes arrays of its own.
    void createIntegralTable(int32_t size);

    // Sums up the weights. Call it before any function below.
    void computeIntegral();

    // The index of the first running sum that isn't below x: i + 1 for an x inside bin i.
    // sampleIndex stays below the size.
    int32_t sampleIndex(float x) const;
    int32_t findIndex(float x) const;

    // findIndex for a fraction of the total, 0 to 1. Even 1 gives a bin with a weight.
    int32_t findShare(float share) const;

    // The place from 0 to 1 whose running weight is the fraction x of the total, with its bin and
    // its position inside the bin.
    float sampleContinuous(float x, int32_t* bin, float* fraction) const;

    int32_t getSize() const { return mnSize; }
    float* getValues() { return mpValues; }
    float getIntegral(int32_t index) const;
    float getTotal() const { return getIntegral(mnSize); }

private:
    int32_t mnSize = 0;
    float* mpValues = nullptr;         // mnSize weights
    float* mpIntegralValues = nullptr; // mnSize + 1 running sums
    std::vector<float> mOwnedValues;
    std::vector<float> mOwnedIntegralValues;
};

} // namespace ZYN
