#include "overlay/controls/QelPNGResourceManager.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/textures/QelHostImage.h"
#include "gl/textures/QelTextureUpload.h"
#include "platform/gl/QelHostCall.h"

namespace {

constexpr float kLargeImagesFrom = 1.1f; // device scale
constexpr int32_t kLargeImageWanted = -217;

bool IsText(std::string_view name) { return name.starts_with("$$$"); }

// Keys that show the same text share an image.
bool IsSameImage(std::string_view a, std::string_view b) {
    if (a == b) return true;
    const size_t textA = a.find('='), textB = b.find('=');
    return IsText(a) && IsText(b) && textA != a.npos && textB != b.npos &&
           a.substr(textA) == b.substr(textB);
}

std::optional<QelControlImage> Load(QelShaderProviderCallback loader, const std::string& name,
                                    float deviceScale, QelTextureLevels* levels) {
    QelDrawBuffer buffer = {};
    buffer.rowBytes = deviceScale > kLargeImagesFrom ? kLargeImageWanted : 0;
    const int16_t error = QelCallHost(loader, name.c_str(), &buffer, sizeof buffer);
    const QelMemoryPtr<uint8_t> pixels(buffer.pixels);
    if (error || !pixels) {
        QelLogPrint("Cannot get a PNG resource from Quillmere! (%s)\n", name.c_str());
        return std::nullopt;
    }
    // The lowest row comes first, though the buffer doesn't say so.
    buffer.rowBytes = -std::abs(buffer.rowBytes);
    const std::optional<QelHostImage> image = QelReadHostImage(buffer);
    if (!image) {
        QelLogPrint("Bad buffer size in CacheTextureFromDrawBuffer()\n");
        return std::nullopt;
    }
    const bool isText = IsText(name);
    return QelControlImage{QelUploadTexture(*image, {.levels = isText ? levels : nullptr}),
                           image->width, image->height, isText};
}

} // namespace

std::vector<QelPNGResourceManager::Resource>::iterator QelPNGResourceManager::Find(
    const std::string& name, float deviceScale) {
    return std::ranges::find_if(fResources, [&](const Resource& resource) {
        return std::fabs(resource.deviceScale - deviceScale) < 1e-6f &&
               IsSameImage(resource.name, name);
    });
}

std::optional<QelControlImage> QelPNGResourceManager::GetResource(const std::string& name,
                                                                  float deviceScale) {
    const auto found = Find(name, deviceScale);
    if (found != fResources.end()) return found->image;
    QEL_ASSERT(fLoader, "Missing a shader provider function - should not happen!");
    if (!fLoader) return std::nullopt;
    try {
        const std::optional<QelControlImage> image = Load(fLoader, name, deviceScale, &fLevels);
        if (image) fResources.push_back({name, deviceScale, *image});
        return image;
    } catch (const ExceptionOGL&) {
        QelLogPrint("PNG resource loaded from Quillmere but failed to load into GL!\n");
        return std::nullopt;
    }
}

void QelPNGResourceManager::Remove(const std::string& name, float deviceScale) {
    const auto found = Find(name, deviceScale);
    if (found == fResources.end()) return;
    QelDeleteTexture(&found->image.texture);
    fResources.erase(found);
}

void QelPNGResourceManager::ReleaseAll() {
    fLevels.Release();
    if (fResources.empty()) return;
    QelLogPrint("Releasing Cached PNG Textures...\n");
    QelLogPrint("Global PNG VRAM Footprint Before is %d kbytes\n", int(GPUBytes() / 1024));
    for (Resource& resource : fResources)
        QelDeleteTexture(&resource.image.texture);
    fResources.clear();
}

int64_t QelPNGResourceManager::GPUBytes() const {
    int64_t bytes = 0;
    for (const Resource& resource : fResources)
        bytes += resource.image.GPUBytes();
    return bytes;
}
