#include "zyn/samplers/AreaSampler.h"

#include <algorithm>

#include "zyn/core/Random.h"
#include "zyn/core/Trace.h"

namespace ZYN {

// The highest coordinate for reading densities, still inside the last cell.
static constexpr float kLastCoordinate = 0.99999f;

AreaSampler::AreaSampler() = default;
AreaSampler::~AreaSampler() = default;

// Setting it up

void AreaSampler::release() {
    mSampleTable = std::vector<float4>();
    clear();
}

void AreaSampler::clear() {
    mValues = std::vector<float>();
    mRowIntegralValues = std::vector<float>();
    mRows = ImportanceSampler1D();
    mColumns = std::vector<ImportanceSampler1D>();
}

void AreaSampler::setRegion(int32_t x0, int32_t x1, int32_t y0, int32_t y1) {
    mnOriginX = x0;
    mnOriginY = y0;
    const int32_t width = std::max(x1 - x0, 0);
    const int32_t height = std::max(y1 - y0, 0);
    ZYN_QEL_ASSERT(width > 0, "The table has no columns");
    ZYN_QEL_ASSERT(height > 0, "The table has no rows");
    if (width == mnWidth && height == mnHeight && !mColumns.empty()) return;

    AreaSampler::clear(); // a derived class has cleared what it wanted to
    mnWidth = width;
    mnHeight = height;
    if (width == 0 || height == 0) return;
    const size_t rowSums = width + size_t{1};
    mValues.resize(static_cast<size_t>(width) * height);
    mRowIntegralValues.resize(rowSums * height);
    mRows.createIntegralTable(height);
    mColumns.reserve(height);
    for (int32_t y = 0; y < height; ++y)
        mColumns.emplace_back(&mValues[static_cast<size_t>(width) * y],
                              &mRowIntegralValues[rowSums * y], width);
}

void AreaSampler::computeValues() {
    float* cell = mValues.data();
    for (int32_t y = 0; y < mnHeight; ++y) {
        const float v = static_cast<float>(mnOriginY + y) / static_cast<float>(mnHeight);
        for (int32_t x = 0; x < mnWidth; ++x) {
            const float u = static_cast<float>(mnOriginX + x) / static_cast<float>(mnWidth);
            *cell++ = std::max(getValue(u, v), 0.0f);
        }
    }
}

void AreaSampler::setValue(int32_t x, int32_t y, float weight) {
    mValues[static_cast<size_t>(y) * mnWidth + x] = weight;
}

void AreaSampler::computeIntegralTables() {
    ZYN_QEL_ASSERT(!mColumns.empty(), "The sampler has no values");
    if (mColumns.empty()) return;
    for (int32_t y = 0; y < mnHeight; ++y) {
        mColumns[y].computeIntegral();
        mRows.getValues()[y] = mColumns[y].getTotal();
    }
    mRows.computeIntegral();
    const float total = mRows.getTotal();
    mfDensityScale = total > 0 ? static_cast<float>(mValues.size()) / total : 0;
}

void AreaSampler::allocateSampleTable(int32_t log2Size) {
    mSampleTable.resize(size_t{4} << log2Size);
}

void AreaSampler::computeSampleTable() {
    const size_t quarter = mSampleTable.size() / 4;
    for (size_t i = 0; i < quarter; ++i) {
        for (size_t part = 0; part < 4; ++part) {
            const float u = RandomUnit() * 0.4999f + 0.5f * static_cast<float>(part & 1);
            const float v = RandomUnit() * 0.4999f + 0.5f * static_cast<float>(part >> 1);
            const float2 point = sample(u, v);
            mSampleTable[part * quarter + i] = {2 * point.x - 1, 2 * point.y - 1, -1, -1};
        }
    }
}

// Sampling

AreaSampler::Place AreaSampler::findPlace(float u, float v) const {
    int32_t row, column;
    float fraction;
    const float y = mRows.sampleContinuous(std::clamp(v, 0.0f, 1.0f), &row, &fraction);
    const float x = mColumns[row].sampleContinuous(std::clamp(u, 0.0f, 1.0f), &column, &fraction);
    return {{x, y}, static_cast<size_t>(row) * mnWidth + column};
}

float2 AreaSampler::sample(float u, float v) const {
    return mColumns.empty() ? float2{0, 0} : findPlace(u, v).mPoint;
}

float2 AreaSampler::sampleWithProbability(float u, float v, float* probability) const {
    if (probability) *probability = 0;
    if (mColumns.empty()) return {0, 0};
    const Place place = findPlace(u, v);
    if (probability) *probability = mValues[place.mnCell] / mRows.getTotal();
    return place.mPoint;
}

// An empty sampler, which always returns 0, for a row that doesn't exist.
const ImportanceSampler1D& AreaSampler::getColumns(int32_t row) const {
    static const ImportanceSampler1D kNone;
    return static_cast<size_t>(row) < mColumns.size() ? mColumns[row] : kNone;
}

float AreaSampler::getIntegralU(int32_t index, int32_t row) const {
    return getColumns(row).getIntegral(index);
}

float AreaSampler::getIntegralV(int32_t index) const { return mRows.getIntegral(index); }

int32_t AreaSampler::findIndexU(float x, int32_t row) const { return getColumns(row).findShare(x); }

int32_t AreaSampler::findIndexV(float x) const { return mRows.findShare(x); }

int32_t AreaSampler::sampleIndexU(float x, int32_t row) const {
    const ImportanceSampler1D& columns = getColumns(row);
    return columns.sampleIndex(x * columns.getTotal());
}

int32_t AreaSampler::sampleIndexV(float x) const { return mRows.sampleIndex(x * mRows.getTotal()); }

// Weights and densities

float AreaSampler::getValue(float u, float v) const {
    return getWeight(static_cast<int32_t>(u * 0.9999 * mnWidth),
                     static_cast<int32_t>(v * 0.9999 * mnHeight));
}

float AreaSampler::pdf(float u, float v) const {
    const int32_t x = std::clamp(static_cast<int32_t>(u * mnWidth), 0, mnWidth - 1);
    const int32_t y = std::clamp(static_cast<int32_t>(v * mnHeight), 0, mnHeight - 1);
    return getWeight(x, y) * mfDensityScale;
}

float AreaSampler::pdfBilinear(float u, float v) const {
    const float s = std::clamp(u, 0.0f, kLastCoordinate) * (mnWidth - 1);
    const float t = std::clamp(v, 0.0f, kLastCoordinate) * (mnHeight - 1);
    const auto x = static_cast<int32_t>(s);
    const auto y = static_cast<int32_t>(t);
    const float right = s - x;
    const float down = t - y;
    const int32_t nextX = std::min(x + 1, mnWidth - 1); // the same cell in a single column or row
    const int32_t nextY = std::min(y + 1, mnHeight - 1);
    const float upper = (1 - right) * getWeight(x, y) + right * getWeight(nextX, y);
    const float lower = (1 - right) * getWeight(x, nextY) + right * getWeight(nextX, nextY);
    return ((1 - down) * upper + down * lower) * mfDensityScale;
}

float AreaSampler::pdfMin(float u, float v) const {
    const auto x = static_cast<int32_t>(std::clamp(u, 0.0f, kLastCoordinate) * mnWidth);
    const auto y = static_cast<int32_t>(std::clamp(v, 0.0f, kLastCoordinate) * mnHeight);
    float least = getWeight(x, y);
    if (x + 1 < mnWidth) { // the last column stands for itself
        least = std::min(least, getWeight(x + 1, y));
        if (y + 1 < mnHeight)
            least = std::min({least, getWeight(x, y + 1), getWeight(x + 1, y + 1)});
    }
    return least * mfDensityScale;
}

float AreaSampler::pdfMax(float u, float v, bool wrapU) const {
    const int32_t columns = wrapU ? mnWidth : mnWidth - 1;
    const auto x = static_cast<int32_t>(std::clamp(u, 0.001f, kLastCoordinate) * columns);
    const auto y = static_cast<int32_t>(std::clamp(v, 0.001f, kLastCoordinate) * (mnHeight - 1));
    float most = getWeight(x, y);
    for (int32_t row = std::max(y - 2, 0); row <= std::min(y + 2, mnHeight - 1); ++row) {
        for (int32_t column = x - 2; column <= x + 2; ++column) {
            const int32_t inside = wrapU ? (column + mnWidth) % mnWidth : column;
            if (inside >= 0 && inside < mnWidth) most = std::max(most, getWeight(inside, row));
        }
    }
    return most * mfDensityScale;
}

} // namespace ZYN
