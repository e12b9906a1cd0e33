// Creates, copies, links and releases animation nodes and their tracks.
#pragma once

#include "records/animation/QelAnimation.h"

// The kinds of tracks that the engine evaluates. Others are only kept.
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

// Replaces the tracks of a kind. The node takes ownership; null removes them. An unknown kind is
// logged and changes nothing, so the track stays with the caller.
void QelAnimationSetTrack(int kind, QelAnimation* node, QelAnimationTrack* track);

// A deep copy that is in no list. Throws qel_exception without memory; the destination then owns
// nothing.
void QelCopyAnimation(QelAnimation* destination, const QelAnimation& source);

// Releases a node with everything it owns.
void QelReleaseRecord(QelAnimation* node);

// Releases the node's tracks and extension block.
void QelFreeAnimationTracks(QelAnimation* node);

// The largest node id, 0 for an empty list.
uint32_t QelAnimationMaxNodeId(const QelAnimation* firstNode);

// Links `node` before the node with the id, or at the end. The list must have a first node, which
// is never compared.
void QelInsertAnimationBeforeId(QelAnimation* firstNode, const char* id, QelAnimation* node);
