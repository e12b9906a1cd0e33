#include "editing/animation/QelAnimationNodes.h"

#include <algorithm>
#include <cstring>

#include "base/QelAssert.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

// The slot of each kind of track. The last two slots belong to no kind.
constexpr int8_t kSlotOfKind[kQelTrackKinds] = {1,  0,  2,  6,  3,  5,  7,  8,  9, 10, 11,
                                                12, 13, 14, 15, 16, 17, 18, 19, 4, 20};

bool IsTrackKind(int kind) { return kind >= 0 && kind < kQelTrackKinds; }

// Only the first track of a chain owns its keys.
void ReleaseTracks(QelAnimationTrack** chain) {
    if (*chain) QelRelease(&(*chain)->keys);
    QelFreeRecordList(chain);
}

QelAnimationTrack* CopyTrack(const QelAnimationTrack& source) {
    const int keyCount = source.keys ? std::max(source.keyCount, 0) : 0;
    QelAnimationTrack* track = QelCreateAnimationTrack(0, keyCount);
    if (!track) QelThrowMemoryError();
    std::copy_n(source.keys, keyCount, track->keys);
    return track;
}

} // namespace

QelAnimation* QelCreateAnimation() {
    auto* node = QelTryAllocateZeroed<QelAnimation>();
    if (node) node->nodeType = 1;
    return node;
}

QelAnimationTrack* QelCreateAnimationTrack(uint32_t trackValue, int keyCount) {
    auto* track = QelTryAllocateZeroed<QelAnimationTrack>();
    if (!track) return nullptr;
    track->trackValue = trackValue;
    if (keyCount < 1) return track;

    track->keyCount = keyCount;
    track->keys = QelTryAllocateZeroed<QelAnimationKey>(keyCount);
    if (!track->keys) QelRelease(&track);
    return track;
}

const QelAnimationTrack* QelAnimationGetTrack(int kind, const QelAnimation& node) {
    return IsTrackKind(kind) ? node.tracks[kSlotOfKind[kind]] : nullptr;
}

void QelAnimationSetTrack(int kind, QelAnimation* node, QelAnimationTrack* track) {
    if (!QEL_ASSERT(IsTrackKind(kind), "Unknown kind of animation track")) return;
    QelAnimationTrack** slot = &node->tracks[kSlotOfKind[kind]];
    ReleaseTracks(slot);
    if (track) QelAppendRecord(slot, track);
}

void QelCopyAnimation(QelAnimation* destination, const QelAnimation& source) {
    *destination = source;
    destination->next = nullptr;
    destination->extension = nullptr;
    std::fill_n(destination->tracks, kQelAnimationTrackSlots, nullptr);
    try {
        for (int kind = 0; kind < kQelTrackKinds; ++kind) {
            const QelAnimationTrack* track = QelAnimationGetTrack(kind, source);
            if (track) QelAnimationSetTrack(kind, destination, CopyTrack(*track));
        }
        destination->extension = QelCopyExtensionBlock(source.extension);
    } catch (...) {
        QelFreeAnimationTracks(destination);
        throw;
    }
}

void QelFreeAnimationTracks(QelAnimation* node) {
    if (!node) return;
    for (QelAnimationTrack*& chain : node->tracks)
        ReleaseTracks(&chain);
    QelFreeExtensionBlock(node->extension);
    node->extension = nullptr;
}

void QelReleaseRecord(QelAnimation* node) {
    QelFreeAnimationTracks(node);
    QelMemoryFree(node);
}

uint32_t QelAnimationMaxNodeId(const QelAnimation* firstNode) {
    uint32_t largest = 0;
    for (const QelAnimation* node = firstNode; node; node = node->next) {
        if (node->nodeId != kQelNoAnimationNodeId) largest = std::max(largest, node->nodeId);
    }
    return largest;
}

void QelInsertAnimationBeforeId(QelAnimation* firstNode, const char* id, QelAnimation* node) {
    QelAnimation** link = &firstNode->next;
    while (*link && !QelIdEquals((*link)->id, id))
        link = &(*link)->next;
    node->next = *link;
    *link = node;
}
