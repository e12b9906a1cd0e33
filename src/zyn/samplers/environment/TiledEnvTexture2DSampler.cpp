#include "zyn/samplers/environment/TiledEnvTexture2DSampler.h"

#include <algorithm>
#include <new>

#include "zyn/core/Trace.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {
namespace {

constexpr float k60Degrees = kPi / 3; // where a cosine falls to one half

// The lobes fall to one half at multiples of this angle. The narrowest one is two bands wide:
// narrower ones would fall between the tiles.
constexpr float kLobeStep = k60Degrees / 16;
constexpr int32_t kNarrowestLobe = 2;

// Uses the first mip level that isn't larger than this, unless the image is very narrow.
constexpr int32_t kLargestSide = 256;
constexpr int32_t kSmallestSide = 2;

// The level whose texels are averaged for it is the first that isn't larger than this. In coarser
// ones a small sun may be lost or doubled: below a level of odd size, not all texels count.
constexpr int32_t kLargestAveragedSide = 2048;

// The directions with tables are on bands around the y axis, with about the same density
// everywhere.
constexpr int32_t kBands = 32;

struct Bands {
    int32_t mnFirst[kBands + 1]; // index of each band's first direction; the last is the count

    Bands() {
        mnFirst[0] = 0;
        for (int32_t i = 0; i < kBands; ++i) {
            const float sine = std::sin((i + 0.5f) * kPi / kBands);
            mnFirst[i + 1] = mnFirst[i] + 2 + static_cast<int32_t>(std::ceil(sine * 62));
        }
    }
};

const Bands& directionBands() {
    static const Bands bands;
    return bands;
}

// Where a texel of a fine row or column lies in a coarse one: in a cell, and perhaps the next.
struct Shares {
    int32_t mnCell;
    float mfHere, mfNext; // in cells

    Shares(int32_t texel, int32_t texels, int32_t cells) {
        const double scale = static_cast<double>(cells) / texels, begin = texel * scale;
        mnCell = std::min(static_cast<int32_t>(begin), cells - 1);
        const double here = std::min(mnCell + 1 - begin, scale);
        mfHere = static_cast<float>(here);
        mfNext = mnCell + 1 < cells ? static_cast<float>(scale - here) : 0;
    }
};

// A direction's tables include tiles down to one band below its horizon.
const float kHorizon = -std::sin(2 * kPi / kBands);

// The minimum weight of light from the side or behind: tiles are large, so a part may still be in
// front.
constexpr float kSmallestDiffuseWeight = 0.15f;

} // namespace

struct TiledEnvTexture2DSampler::TileLight {
    float4 mDirection;
    float mfTotal;
};

// The lobes as functions of a tile's height above the horizon of the lobe's axis, from 0 to 1.
// Tabulated, since computing a power for each lobe, tile and direction would take longer than
// everything else.
struct TiledEnvTexture2DSampler::LobeShapes {
    static constexpr int32_t kSteps = 2048;
    static constexpr int32_t kVectors = (kTables + 3) / 4;

    // The lobes of a tile, four to a vector.
    struct Weights {
        float4 mLobes[kVectors];

        const float& operator[](int32_t lobe) const { return mLobes[lobe / 4][lobe % 4]; }
        float& operator[](int32_t lobe) { return mLobes[lobe / 4][lobe % 4]; }
    };

    LobeShapes() : mValues(kSteps + 1) {
        for (int32_t lobe = 0; lobe < kLobes; ++lobe) {
            const float halfAngle = kLobeStep * (lobe + kNarrowestLobe + 1);
            const float exponent = std::log(0.5f) / std::log(std::cos(halfAngle));
            for (int32_t step = 0; step <= kSteps; ++step)
                mValues[step][lobe] = std::pow(static_cast<float>(step) / kSteps, exponent);
        }
        for (int32_t step = 0; step <= kSteps; ++step)
            mValues[step][kLobes] =
                std::max(static_cast<float>(step) / kSteps, kSmallestDiffuseWeight);
    }

    // Adds the values at x, times `scale`.
    void add(float x, float scale, Weights* sums) const {
        const float position = std::clamp(x, 0.0f, 1.0f) * kSteps;
        const int32_t step = std::min(static_cast<int32_t>(position), kSteps - 1);
        const float upper = (position - step) * scale, lower = scale - upper;
        for (int32_t i = 0; i < kVectors; ++i)
            sums->mLobes[i] +=
                mValues[step].mLobes[i] * lower + mValues[step + 1].mLobes[i] * upper;
    }

    std::vector<Weights> mValues;
};

void TiledEnvTexture2DSampler::setEnvironmentTexture(const Texture2D* texture) {
    if (!ZYN_QEL_ASSERT(texture, "There is no environment texture")) return;
    if (texture == mpTexture && hasTables()) return;
    release();
    try {
        build(texture);
    } catch (...) {
        release();
        throw;
    }
}

void TiledEnvTexture2DSampler::build(const Texture2D* texture) {
    const int32_t width = texture->getWidth(), height = texture->getHeight();
    if (width <= 0 || height <= 0) return;
    mpTexture = texture;
    mnMipLevel = 0;
    while (std::max(width, height) >> mnMipLevel > kLargestSide &&
           std::min(width, height) >> mnMipLevel > kSmallestSide)
        ++mnMipLevel;
    setRegion(0, width >> mnMipLevel, 0, height >> mnMipLevel);
    if (mnMipLevel == 0)
        fetchColors();
    else
        fetchMeanColors();
    computeWeights();
    mTiles = {std::min(kTileColumns, mnWidth), std::min(kTileRows, mnHeight)};
    buildTables(buildTiles());
}

// Each cell's mean over the solid angle that it covers. The texture's own levels count all texels
// alike, and a small sun at the zenith would become several times as bright.
void TiledEnvTexture2DSampler::fetchMeanColors() {
    const int32_t longest = std::max(mpTexture->getWidth(), mpTexture->getHeight());
    int32_t level = 0;
    while (longest >> level > kLargestAveragedSide && level < static_cast<int32_t>(mnMipLevel))
        ++level;
    const int32_t width = ((mpTexture->getWidth() - 1) >> level) + 1;
    const int32_t height = ((mpTexture->getHeight() - 1) >> level) + 1;

    mColors.assign(mValues.size(), float4(0.0f));
    std::vector<float> solidAngles(mnHeight);
    std::vector<float4> row(mnWidth);
    for (int32_t y = 0; y < height; ++y) {
        std::ranges::fill(row, float4(0.0f));
        const float v = (y + 0.5f) / height;
        for (int32_t x = 0; x < width; ++x) {
            const Shares shares(x, width, mnWidth);
            const float4 color =
                mpTexture->fetchTexel({(x + 0.5f) / width, v}, level, CLAMP_UV, FILTER_NEAREST);
            row[shares.mnCell] += color * shares.mfHere;
            if (shares.mfNext > 0) row[shares.mnCell + 1] += color * shares.mfNext;
        }
        const Shares shares(y, height, mnHeight);
        const auto addTo = [&](int32_t cellRow, float share) {
            const float solidAngle = share * std::sin(v * kPi);
            solidAngles[cellRow] += solidAngle;
            for (int32_t x = 0; x < mnWidth; ++x)
                mColors[cellRow * mnWidth + x] += row[x] * solidAngle;
        };
        addTo(shares.mnCell, shares.mfHere);
        if (shares.mfNext > 0) addTo(shares.mnCell + 1, shares.mfNext);
    }
    for (int32_t y = 0; y < mnHeight; ++y)
        for (int32_t x = 0; x < mnWidth; ++x)
            mColors[y * mnWidth + x] *= 1 / solidAngles[y];
}

TiledEnvTexture2DSampler::TileRegion TiledEnvTexture2DSampler::regionOf(int32_t column,
                                                                        int32_t row) const {
    const int32_t x = mnWidth * column / mTiles.mnColumns;
    const int32_t y = mnHeight * row / mTiles.mnRows;
    return {
        x,
        y,
        {mnWidth * (column + 1) / mTiles.mnColumns - x, mnHeight * (row + 1) / mTiles.mnRows - y}};
}

std::vector<TiledEnvTexture2DSampler::TileLight> TiledEnvTexture2DSampler::buildTiles() {
    const GridSums largest = {mnWidth / mTiles.mnColumns + 1, mnHeight / mTiles.mnRows + 1};
    mnTexelSumsSize = largest.size();
    if (!mTexelSums.resize(mTiles.mnColumns * mTiles.mnRows * mnTexelSumsSize, false))
        throw std::bad_alloc();

    std::vector<TileLight> tiles;
    float* sums = mTexelSums.begin();
    for (int32_t row = 0; row < mTiles.mnRows; ++row)
        for (int32_t column = 0; column < mTiles.mnColumns; ++column, sums += mnTexelSumsSize) {
            const TileRegion tile = regionOf(column, row);
            float total = sums[0] = 0;
            for (int32_t y = 0; y < tile.mTexels.mnRows; ++y) {
                float* rowSums = sums + tile.mTexels.columnSumsOf(y);
                rowSums[0] = 0;
                for (int32_t x = 0; x < tile.mTexels.mnColumns; ++x)
                    rowSums[x + 1] = rowSums[x] + getCellWeight(tile.x + x, tile.y + y);
                sums[y + 1] = total += rowSums[tile.mTexels.mnColumns];
            }
            tiles.push_back(
                {uvToDirection((column + 0.5f) / mTiles.mnColumns, (row + 0.5f) / mTiles.mnRows),
                 total});
        }
    return tiles;
}

void TiledEnvTexture2DSampler::buildTables(const std::vector<TileLight>& tiles) {
    const LobeShapes shapes;
    const Bands& bands = directionBands();
    const int32_t tablesSize = kTables * mTiles.size();
    if (!mTables.resize(bands.mnFirst[kBands] * tablesSize, false)) throw std::bad_alloc();
    float* tables = mTables.begin();
    for (int32_t band = 0; band < kBands; ++band) {
        const int32_t count = bands.mnFirst[band + 1] - bands.mnFirst[band];
        for (int32_t i = 0; i < count; ++i, tables += tablesSize)
            fillTables(uvToDirection((i + 0.5f) / count, (band + 0.5f) / kBands), tiles, shapes,
                       tables);
    }
}

void TiledEnvTexture2DSampler::fillTables(const float4& direction,
                                          const std::vector<TileLight>& tiles,
                                          const LobeShapes& shapes, float* tables) const {
    const int32_t size = mTiles.size();
    const TileLight* tile = tiles.data();
    LobeShapes::Weights sums[kTileColumns + 1] = {};
    float rowSums[kTables] = {};
    for (int32_t row = 0; row < mTiles.mnRows; ++row) {
        for (int32_t column = 0; column < mTiles.mnColumns; ++column, ++tile) {
            sums[column + 1] = sums[column];
            const float height = Dot4(direction, tile->mDirection);
            if (height >= kHorizon)
                shapes.add((height - kHorizon) / (1 - kHorizon), tile->mfTotal, &sums[column + 1]);
        }
        for (int32_t i = 0; i < kTables; ++i) {
            float* table = tables + i * size;
            table[row] = rowSums[i];
            rowSums[i] += sums[mTiles.mnColumns][i];
            for (int32_t column = 0; column <= mTiles.mnColumns; ++column)
                table[mTiles.columnSumsOf(row) + column] = sums[column][i];
        }
    }
    for (int32_t i = 0; i < kTables; ++i)
        tables[i * size + mTiles.mnRows] = rowSums[i];
}

const float* TiledEnvTexture2DSampler::tablesFor(const float4& direction) const {
    const float2 uv = directionToTexCoord(direction);
    const Bands& bands = directionBands();
    const int32_t band = std::clamp(static_cast<int32_t>(uv.y * kBands), 0, kBands - 1);
    const int32_t first = bands.mnFirst[band], count = bands.mnFirst[band + 1] - first;
    const int32_t index = first + std::clamp(static_cast<int32_t>(uv.x * count), 0, count - 1);
    return mTables.begin() + index * kTables * mTiles.size();
}

TiledEnvTexture2DSampler::Sample TiledEnvTexture2DSampler::sampleDiffuse(
    float u, float v, const float4& normal) const {
    if (!hasTables()) return {};
    const float* table = tablesFor(normal) + kLobes * mTiles.size();
    return sampleTile(mTiles.draw(table, u, v));
}

// The lobe as wide as a cosine to the power of `exponent`. May be between two lobes, or beyond the
// widest.
static float lobeFor(float exponent) {
    const float halfAngle = std::acos(std::exp2(-1 / std::max(exponent, 1.0f)));
    return std::max(halfAngle / kLobeStep - kNarrowestLobe, 0.0f);
}

TiledEnvTexture2DSampler::Sample TiledEnvTexture2DSampler::sampleGlossy(float u, float v,
                                                                        const float4& axis,
                                                                        float exponent) const {
    if (!hasTables()) return {};
    const float position = lobeFor(exponent);
    const int32_t lobe = std::min(static_cast<int32_t>(position), kLobes - 1);
    const int32_t next = std::min(lobe + 1, kLobes - 1);
    const float share = position - std::floor(position);
    const float* tables = tablesFor(axis);
    return sampleTile(mTiles.draw({tables + lobe * mTiles.size(), 1 - share},
                                  {tables + next * mTiles.size(), share}, u, v));
}

TiledEnvTexture2DSampler::Sample TiledEnvTexture2DSampler::sampleCombined(
    float u, float v, const float4& normal, const float4& axis, float exponent, float diffuseWeight,
    float glossyWeight) const {
    if (!hasTables()) return {};
    const int32_t lobe = std::min(static_cast<int32_t>(lobeFor(exponent) + 0.5f), kLobes - 1);
    return sampleTile(mTiles.draw({tablesFor(normal) + kLobes * mTiles.size(), diffuseWeight},
                                  {tablesFor(axis) + lobe * mTiles.size(), glossyWeight}, u, v));
}

TiledEnvTexture2DSampler::Sample TiledEnvTexture2DSampler::sampleTile(
    const GridSums::Cell& tile) const {
    const TileRegion region = regionOf(tile.mnColumn, tile.mnRow);
    const int32_t index = tile.mnRow * mTiles.mnColumns + tile.mnColumn;
    const GridSums::Cell texel = region.mTexels.draw(mTexelSums.begin() + index * mnTexelSumsSize,
                                                     tile.mFraction.x, tile.mFraction.y);
    return {{(region.x + texel.mnColumn + texel.mFraction.x) / mnWidth,
             (region.y + texel.mnRow + texel.mFraction.y) / mnHeight},
            tile.mfProbability * texel.mfProbability * mnWidth * mnHeight};
}

float4 TiledEnvTexture2DSampler::getCellColor(float2 uv) const {
    const int32_t column = std::clamp(static_cast<int32_t>(mnWidth * uv.x), 0, mnWidth - 1);
    const int32_t row = std::clamp(static_cast<int32_t>(mnHeight * uv.y), 0, mnHeight - 1);
    return mColors[row * mnWidth + column];
}

void TiledEnvTexture2DSampler::release() {
    mTiles = {};
    mTexelSums.clear();
    mTables.clear();
    mpTexture = nullptr;
    EnvTexture2DSampler::release();
}

} // namespace ZYN
