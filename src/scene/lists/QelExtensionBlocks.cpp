#include "scene/lists/QelExtensionBlocks.h"

#include <memory>
#include <string>

#include "scene/lists/QelSceneMemory.h"

namespace {

constexpr char* QelExtensionBlock::*kTexts[] = {
    &QelExtensionBlock::text0, &QelExtensionBlock::text1, &QelExtensionBlock::text3,
    &QelExtensionBlock::text5, &QelExtensionBlock::text6, &QelExtensionBlock::text7,
};

template <class Char>
Char* CopyText(const Char* text) {
    if (!text || !*text) return nullptr;
    const size_t length = std::char_traits<Char>::length(text) + 1;
    return static_cast<Char*>(
        memcpy(QelAllocateArray<Char>(int64_t(length)), text, length * sizeof(Char)));
}

} // namespace

void QelFreeExtensionBlock(QelExtensionBlock* block) {
    if (!block) return;
    for (auto text : kTexts)
        QelRelease(&(block->*text));
    QelRelease(&block->wideText2);
    QelMemoryFree(block);
}

QelExtensionBlock* QelCopyExtensionBlock(const QelExtensionBlock* block) {
    if (!block) return nullptr;
    std::unique_ptr<QelExtensionBlock, void (*)(QelExtensionBlock*)> copy(
        QelAllocateZeroed<QelExtensionBlock>(), QelFreeExtensionBlock);
    for (auto text : kTexts)
        copy.get()->*text = CopyText(block->*text);
    copy->wideText2 = CopyText(block->wideText2);
    copy->value4 = block->value4;
    return copy.release();
}
