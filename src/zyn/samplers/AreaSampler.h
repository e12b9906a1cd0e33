#pragma once

#include <vector>

#include "zyn/core/memory/Memory.h"
#include "zyn/core/objects/RefCountedObject.h"
#include "zyn/math/Vector.h"
#include "zyn/samplers/ImportanceSampler1D.h"

namespace ZYN {

// Picks points of the unit square with a density given by a weight function, tabulated on a grid.
// To set it up, call setSize, optionally allocateSampleTable, computeValues, computeIntegralTables
// and computeSampleTable. After that it is only read.
class AreaSampler : public virtual RefCountedObject, public LibraryAllocated {
public:
    AreaSampler();
    ~AreaSampler() override;

    // The weight function; the base reads the grid.
    virtual float getValue(float u, float v) const;

    // The density at a point: of its cell, interpolated, and its bounds around the point.
    float pdf(float u, float v) const;
    float pdfBilinear(float u, float v) const;
    float pdfMin(float u, float v) const;
    float pdfMax(float u, float v, bool wrapU) const;

    virtual void release(); // frees everything
    virtual void clear();   // frees all but the sample table
    virtual void setSize(int32_t width, int32_t height) { setRegion(0, width, 0, height); }
    virtual void setRegion(int32_t x0, int32_t x1, int32_t y0, int32_t y1);
    void allocateSampleTable(int32_t log2Size);
    void computeValues();
    void computeIntegralTables();
    void computeSampleTable();
    void setValue(int32_t x, int32_t y, float weight);

    float getIntegralU(int32_t index, int32_t row) const;
    float getIntegralV(int32_t index) const;

    // The searches of ImportanceSampler1D, where x is a fraction of the total, 0 to 1. The find
    // functions stay within the total even for x = 1.
    int32_t findIndexU(float x, int32_t row) const;
    int32_t findIndexV(float x) const;
    int32_t sampleIndexU(float x, int32_t row) const;
    int32_t sampleIndexV(float x) const;

    // The point for two random numbers, and the probability of its cell.
    float2 sampleWithProbability(float u, float v, float* probability) const;
    virtual float2 sample(float u, float v) const;

    // One of the precomputed points, from -1 to 1. Each quarter of the table belongs to a quarter
    // of the random numbers' square; indices wrap around.
    const float4& getPresampled(uint32_t index) const {
        return mSampleTable[index & (mSampleTable.size() - 1)];
    }

    int32_t getWidth() const { return mnWidth; }
    int32_t getHeight() const { return mnHeight; }

protected:
    int32_t mnOriginX = 0; // of the region within the whole image
    int32_t mnOriginY = 0;
    int32_t mnWidth = 0;
    int32_t mnHeight = 0;
    std::vector<float> mValues;            // mnWidth x mnHeight weights
    std::vector<float> mRowIntegralValues; // mnWidth + 1 running sums for each row
    float mfDensityScale = 0;              // weight times this is the density

private:
    struct Place {
        float2 mPoint;
        size_t mnCell;
    };
    Place findPlace(float u, float v) const;
    const ImportanceSampler1D& getColumns(int32_t row) const;
    float getWeight(int32_t x, int32_t y) const {
        return mValues[static_cast<size_t>(y) * mnWidth + x];
    }

    ImportanceSampler1D mRows;                 // picks a row
    std::vector<ImportanceSampler1D> mColumns; // one for each row: picks the cell
    std::vector<float4> mSampleTable;          // points that were drawn in advance
};

} // namespace ZYN
