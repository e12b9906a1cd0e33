#include "zyn/backgrounds/PreparedEnvironment.h"

#include <mutex>
#include <new>
#include <utility>
#include <vector>

#include "zyn/core/Trace.h"
#include "zyn/textures/TextureSampling.h"

namespace ZYN {
namespace {

// All existing objects. Several clients' contexts may be active at the same time.
std::mutex gListMutex;
PreparedEnvironment* gNewest = nullptr;

} // namespace

Ref<PreparedEnvironment> PreparedEnvironment::get(const Ref<Texture>& map) {
    const Texture2D& image = asTexture2D(*map);
    if (image.getWidth() <= 0 || image.getHeight() <= 0) return nullptr;

    if (PreparedEnvironment* known = find(*map)) return known;
    const Ref<PreparedEnvironment> made(new PreparedEnvironment(map));
    if (!made) throw std::bad_alloc();
    made->mSampler.setEnvironmentTexture(&image);
    return made;
}

PreparedEnvironment* PreparedEnvironment::find(const Texture& map) {
    const std::lock_guard lock(gListMutex);
    for (PreparedEnvironment* known = gNewest; known; known = known->mpNext)
        if (known->mpMap == &map && known->mnMapStamp == map.getChangeStamp()) return known;
    return nullptr;
}

PreparedEnvironment::PreparedEnvironment(const Ref<Texture>& map)
    : mpMap(map), mnMapStamp(map->getChangeStamp()) {
    const std::lock_guard lock(gListMutex);
    mpNext = std::exchange(gNewest, this);
}

PreparedEnvironment::~PreparedEnvironment() {
    const std::lock_guard lock(gListMutex);
    PreparedEnvironment** link = &gNewest;
    while (*link != this)
        link = &(*link)->mpNext;
    *link = mpNext;
}

const SphericalHarmonics9& PreparedEnvironment::getLight() {
    if (!mLight) mLight = projectLight();
    return *mLight;
}

SphericalHarmonics9 PreparedEnvironment::projectLight() const {
    TracePrint("\tZYNLOG: Computing diffuse spherical harmonics.\n");
    // Nine terms vary so slowly that the sampler's cells are fine enough.
    const int32_t width = mSampler.getWidth(), height = mSampler.getHeight();

    std::vector<float2> azimuths(width);
    for (int32_t x = 0; x < width; ++x) {
        const float phi = ((x + 0.5f) / width - 0.5f) * 2 * kPi;
        azimuths[x] = {std::sin(phi), std::cos(phi)};
    }

    SphericalHarmonics9 light;
    for (int32_t y = 0; y < height; ++y) {
        const float v = (y + 0.5f) / height;
        const float sine = std::sin(v * kPi), cosine = std::cos(v * kPi);
        // Separate sums for each row, or single texels would be lost to rounding.
        SphericalHarmonics9 row;
        for (int32_t x = 0; x < width; ++x)
            row.addSample(mSampler.getCellColor({(x + 0.5f) / width, v}),
                          {azimuths[x].x * sine, cosine, azimuths[x].y * sine, 0}, 1);
        light.add(row, sine * 2 * kPi / (static_cast<float>(width) * height));
    }
    return light;
}

} // namespace ZYN
