#include "raytrace/look/QelTracedTextures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/QelLog.h"
#include "math/shapes/QelRectangle.h"
#include "platform/gl/QelHostCall.h"
#include "raytrace/look/QelTexelSource.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"
#include "scene/material/QelTextureKeys.h"

namespace {

// Other numbers of channels are served as four.
const char* ClassOf(const QelTexelFormat& format) {
    const bool floats = format.bitsPerChannel == 32;
    switch (format.channels) {
        case 1:
            return floats ? "Texture2D1f" : "Texture2D1ub";
        case 2:
            return floats ? "Texture2D2f" : "Texture2D2ub";
        default:
            return floats ? "Texture2D4f" : "Texture2D4ub";
    }
}

// No width when the host doesn't know the texture.
QelTexelFormat AskForFormat(const QelTextureHost& host, const QelTextureKey& key) {
    QelDrawBuffer answer = {};
    QelCallHost(host.getSize, &key, &answer, host.appData);
    const int32_t width = answer.sceneSize.width, height = answer.sceneSize.height;
    if (width < 1 || height < 1) return {};

    const int64_t bytesPerChannel = answer.bitsPerPixel > 8 ? answer.bitsPerPixel / 8 : 1;
    const int64_t channels = std::abs(int64_t(answer.rowBytes)) / (bytesPerChannel * width);
    return {.documentWidth = width,
            .documentHeight = height,
            .channels = channels == 1 || channels == 2 ? int32_t(channels) : 4,
            .mayBeShrunk = bytesPerChannel == 1};
}

} // namespace

QelTracedTextures::QelTracedTextures(const ZYN::Ref<ZYN::IContext>& context, bool forPreview)
    : fContext(context), fForPreview(forPreview), fHost(std::make_shared<QelTextureHost>()) {}

void QelTracedTextures::SetHost(const QelRenderState& renderState, QelInBetweenPixels* inBetween) {
    *fHost = {renderState.getTextureSizeFunction,
              renderState.getTextureFunction,
              renderState.appData,
              renderState.textureRequestFlag,
              inBetween,
              std::move(fHost->incomplete)};
}

void QelTracedTextures::DropIncomplete() {
    for (const int32_t id : std::exchange(fHost->incomplete, {}))
        Drop(id);
}

ZYN::Ref<ZYN::ITexture2D> QelTracedTextures::Make(const QelTextureKey& key,
                                                  const QelInterpolatedTextureKey* between,
                                                  bool areHeights) {
    if (key.fQuillmereID == -1) return nullptr; // the host has taken the image out of its slot
    QelLogPrint("\tZYN: Creating ZYN Texture from Quillmere...\n");
    if (!fHost->getSize) {
        QelLogPrint(
            "\tZYN: ERROR: fRenderStatePtr->getTextureSizeFunction is NULL, loading texture "
            "aborted!\n");
        return nullptr;
    }
    QelTexelFormat format = AskForFormat(*fHost, key);
    if (format.documentWidth < 1) return nullptr;
    if (fForPreview) format.bitsPerChannel = 8;
    if (areHeights) format.mayBeShrunk = false;

    const ZYN::Ref<QelTexelSource> source(new QelTexelSource(fHost, key, format, between));
    if (source->Width() < 1 || source->Height() < 1) return nullptr;
    const auto texture =
        QelMade(ZYN::Ref<ZYN::ITexture2D>(fContext->createTexture(ClassOf(format))));
    texture->setSize(source->Width(), source->Height());
    texture->setCallback(source);
    QelLogPrint("\tZYN: Created dispatch and adapter for %d-bit %d-channel texture...\n",
                format.bitsPerChannel, format.channels);
    if (source->Width() != format.documentWidth || source->Height() != format.documentHeight)
        QelLogPrint(
            "\tZYN: Texture is actually a subrect of the original document!... Original size is "
            "%d x %d\n",
            format.documentWidth, format.documentHeight);
    QelLogPrint("\tZYN: Set size of %d x %d...\n", source->Width(), source->Height());
    return texture;
}

ZYN::Ref<ZYN::ITexture2D> QelTracedTextures::Find(const QelTextureKey& key) const {
    const auto found = std::ranges::find_if(
        fTextures, [&](const Entry& entry) { return QelTextureKeyEquals(entry.key, key); });
    return found == fTextures.end() ? nullptr : found->texture;
}

ZYN::Ref<ZYN::ITexture2D> QelTracedTextures::Get(const QelTextureKey& key, bool areHeights) {
    for (const Entry& entry : fTextures)
        if (entry.areHeights == areHeights && QelTextureKeyEquals(entry.key, key))
            return entry.texture;
    auto texture = Make(key, nullptr, areHeights);
    if (texture) fTextures.push_back({key, texture, areHeights});
    return texture;
}

ZYN::Ref<ZYN::ITexture2D> QelTracedTextures::Get(const QelInterpolatedTextureKey& key) {
    constexpr float kSamePlace = 1e-4f;
    for (const InBetweenEntry& entry : fInBetween) {
        if (std::abs(entry.key.position - key.position) <= kSamePlace &&
            std::ranges::equal(entry.key.sources, key.sources, QelTextureKeyEquals))
            return entry.texture;
    }
    auto texture = Make(key.sources.front(), &key, false);
    if (texture) fInBetween.push_back({key, texture});
    return texture;
}

bool QelTracedTextures::IsHidden(const QelTextureKey& key) const {
    return std::ranges::any_of(
        fHidden, [&](const QelTextureKey& hidden) { return QelTextureKeyEquals(hidden, key); });
}

void QelTracedTextures::Hide(const QelTextureKey& key) {
    QelLogPrint("\tZYN: Hiding texture...\n");
    if (!IsHidden(key)) fHidden.push_back(key);
}

void QelTracedTextures::Show(const QelTextureKey& key) {
    std::erase_if(fHidden,
                  [&](const QelTextureKey& hidden) { return QelTextureKeyEquals(hidden, key); });
}

void QelTracedTextures::Drop(int32_t textureID) {
    // Parts of it are other keys with the same id.
    std::erase_if(fTextures,
                  [&](const Entry& entry) { return entry.key.fQuillmereID == textureID; });
    std::erase_if(fInBetween, [&](const InBetweenEntry& entry) {
        return entry.key.sources.front().fQuillmereID == textureID;
    });
}

bool QelTracedTextures::ForgetPixels(const QelTextureKey& key, const QelRect& changed) {
    if (!Find(key)) {
        QelLogPrint(
            "\tZYN: Updated texture not found in ZYN texture list. Will be fully reloaded at a "
            "later time...\n");
        return true;
    }
    const QelTexelFormat format = AskForFormat(*fHost, key);
    const QelTexelSource now(fHost, key, format);
    for (const Entry& entry : fTextures) {
        if (!QelTextureKeyEquals(entry.key, key)) continue;
        ZYN::ITexture2D& texture = *entry.texture;
        if (now.Width() != texture.getWidth() || now.Height() != texture.getHeight()) return false;
        QelLogPrint("\tZYN: Clearing cached tiles in area (%d,%d)-(%d,%d) [%d mip levels]....\n",
                    changed.left, changed.top, changed.right, changed.bottom,
                    texture.getMipLevelCount());
        const int width = WidthOf(changed), height = HeightOf(changed);
        if (width > 0 && height > 0)
            texture.clearCachedTiles(changed.left, texture.getHeight() - changed.bottom, width,
                                     height);
        else
            texture.clearCachedTiles(0, 0, texture.getWidth(), texture.getHeight());
    }
    return true;
}

void QelTracedTextures::Clear() {
    fTextures.clear();
    fInBetween.clear();
}
