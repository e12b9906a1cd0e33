#include "gl/cache/QelTextureStore.h"

#include <algorithm>

#include "scene/material/QelTextureKeys.h"

QelTextureStore::Ref QelTextureStore::Get(const QelTextureWish& wish, const QelRenderState& state,
                                          const QelGLSupports& supports) {
    if (IsOff(wish.key)) return nullptr;
    const auto [begin, end] = fTextures.equal_range(wish.key.fQuillmereID);
    const auto found = std::find_if(
        begin, end, [&](const auto& entry) { return QelSameTexture(entry.second->Wish(), wish); });
    if (found != end) return found->second;
    if (std::ranges::any_of(
            fRefused, [&](const QelTextureWish& refused) { return QelSameTexture(refused, wish); }))
        return nullptr;

    auto texture = std::make_shared<QelGLCachedTexture>(wish);
    if (!texture->Load(state, supports, &fLevels)) {
        fRefused.push_back(wish);
        return nullptr;
    }
    return fTextures.emplace(wish.key.fQuillmereID, std::move(texture))->second;
}

void QelTextureStore::Update(const QelTextureKey& key, const QelRenderState& state,
                             const QelGLSupports& supports) {
    std::erase_if(fRefused,
                  [&](const QelTextureWish& wish) { return QelTextureKeyEquals(wish.key, key); });
    std::erase_if(fTextures, [&](const auto& entry) {
        return QelTextureKeyEquals(entry.second->Wish().key, key) &&
               !entry.second->Load(state, supports, &fLevels);
    });
}

void QelTextureStore::SwitchOff(const QelTextureKey& key) {
    if (!IsOff(key)) fOff.push_back(key);
    std::erase_if(fTextures, [&](const auto& entry) {
        return QelTextureKeyEquals(entry.second->Wish().key, key);
    });
}

void QelTextureStore::SwitchOn(const QelTextureKey& key) {
    std::erase_if(fOff, [&](const QelTextureKey& off) { return QelTextureKeyEquals(off, key); });
}

bool QelTextureStore::IsOff(const QelTextureKey& key) const {
    return std::ranges::any_of(
        fOff, [&](const QelTextureKey& off) { return QelTextureKeyEquals(off, key); });
}

uint64_t QelTextureStore::Bytes() const {
    uint64_t bytes = 0;
    for (const auto& [id, texture] : fTextures)
        bytes += texture->Bytes();
    return bytes;
}

void QelTextureStore::DropUnused() {
    std::erase_if(fTextures, [](const auto& entry) { return entry.second.use_count() == 1; });
}

void QelTextureStore::Clear() {
    fTextures.clear();
    fRefused.clear();
}

void QelTextureStore::Release() {
    Clear();
    fOff.clear();
}
