// A node of the scene's animation hierarchy: one for each mesh, light or camera that can move, and
// one for each bone. A link of the scene's animation list; parentId gives the hierarchy.
// Fields named host... belong to the host; the engine keeps and copies them.
#pragma once

#include "records/animation/QelAnimationTrack.h"
#include "records/engine/QelExtensionBlock.h"

constexpr uint32_t kQelNoAnimationParent = 65535;
constexpr uint32_t kQelNoAnimationNodeId = 0x10000;
constexpr int kQelAnimationTrackSlots = 23;

struct QelAnimation {
    char name[256];
    QelAnimation* next;
    char secondName[256];
    uint32_t nodeId;
    uint32_t parentId; // kQelNoAnimationParent: a root
    uint8_t host528[8];
    QelVector3 pivot;
    uint8_t hasPivot;
    uint8_t hasPlacement;
    uint8_t pad550[2];
    QelMatrix placement;
    uint32_t host616;
    uint32_t nodeType; // 1 for a new node, 7 for the root of a skeleton
    uint8_t isSkeletonRoot;
    uint8_t host625[31];
    // Owned chains, of which only the first track is used. The slots aren't in the order of the
    // track kinds: QelAnimationGetTrack finds them.
    QelAnimationTrack* tracks[kQelAnimationTrackSlots];
    QelExtensionBlock* extension; // owned, may be null
    char id[36];                  // fills all 36 characters: there may be no terminator
    uint8_t host884[40];
    QelMatrix restMatrix; // all zero: none
    uint8_t host988[132];
};

QEL_RECORD_SIZE(QelAnimation, 1120);
QEL_RECORD_OFFSET(QelAnimation, name, 0);
QEL_RECORD_OFFSET(QelAnimation, next, 256);
QEL_RECORD_OFFSET(QelAnimation, secondName, 264);
QEL_RECORD_OFFSET(QelAnimation, nodeId, 520);
QEL_RECORD_OFFSET(QelAnimation, parentId, 524);
QEL_RECORD_OFFSET(QelAnimation, pivot, 536);
QEL_RECORD_OFFSET(QelAnimation, hasPivot, 548);
QEL_RECORD_OFFSET(QelAnimation, hasPlacement, 549);
QEL_RECORD_OFFSET(QelAnimation, placement, 552);
QEL_RECORD_OFFSET(QelAnimation, nodeType, 620);
QEL_RECORD_OFFSET(QelAnimation, isSkeletonRoot, 624);
QEL_RECORD_OFFSET(QelAnimation, tracks, 656);
QEL_RECORD_OFFSET(QelAnimation, extension, 840);
QEL_RECORD_OFFSET(QelAnimation, id, 848);
QEL_RECORD_OFFSET(QelAnimation, restMatrix, 924);
