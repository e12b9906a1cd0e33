// Animation nodes and their tracks: making, copying, linking and releasing them.
#pragma once

#include "records/animation/QelAnimation.h"

// Kinds of tracks that the engine evaluates; all others it only keeps.
enum QelTrackKind : int {
    kQelRotationTrack = 0,
    kQelPositionTrack = 1,
    kQelScaleTrack = 2,
    kQelTrackKinds = 21,
};

// A new node or track; null without memory.
QelAnimation* QelCreateAnimation();
QelAnimationTrack* QelCreateAnimationTrack(uint32_t trackValue, int keyCount);

// The first track of a kind, or null.
const QelAnimationTrack* QelAnimationGetTrack(int kind, const QelAnimation& node);

// Replaces the tracks of a kind; the node owns the new one, and null leaves none. An unknown kind
// is logged and changes nothing: the track stays with the caller.
void QelAnimationSetTrack(int kind, QelAnimation* node, QelAnimationTrack* track);

// A deep copy that is in no list. Throws qel_exception without memory; the destination then owns
// nothing.
void QelCopyAnimation(QelAnimation* destination, const QelAnimation& source);

// Releases the node's tracks and extension block.
void QelFreeAnimationTracks(QelAnimation* node);

// Releases all nodes with what they own. The caller clears its list.
void QelFreeAnimationList(QelAnimation* firstNode);

// The largest node id, 0 for an empty list.
uint32_t QelAnimationMaxNodeId(const QelAnimation* firstNode);

// Links `node` before the one with the id, or at the end. The list must have a first node, which is
// never compared.
void QelInsertAnimationBeforeId(QelAnimation* firstNode, const char* id, QelAnimation* node);
