#include "editing/animation/QelAnimationFrames.h"

#include <algorithm>

#include "editing/animation/QelAnimationNodes.h"
#include "math/matrix/QelMatrix.h"
#include "scene/settings/QelObjectPlacements.h"

namespace {

const QelAnimationKey* KeyAt(int kind, const QelAnimation& node, int frame) {
    const QelAnimationTrack* track = QelAnimationGetTrack(kind, node);
    if (!track || !track->keys || track->keyCount < 1) return nullptr;
    return &track->keys[std::clamp(frame, 0, track->keyCount - 1)];
}

// A key's rotation as the three angles of a position record at the origin.
QelPositionRecord AnglesOfKey(const QelAnimationKey& key) {
    if (key.useQuaternion) return ToPosition(ToMatrix(key.quaternion));
    return key.angle == 0 ? QelPositionRecord{} : ToPosition(RotationAbout(key.value, -key.angle));
}

// The key to write, or null when the track has no such frame.
QelAnimationKey* WritableKey(int kind, QelAnimation* node, int frame) {
    const QelAnimationTrack* track = QelAnimationGetTrack(kind, *node);
    const bool hasFrame = track && track->keys && frame >= 0 && frame < track->keyCount;
    return hasFrame ? &track->keys[frame] : nullptr;
}

} // namespace

QelMatrix QelAnimationEvaluateFrame(const QelAnimation& node, int frame, const QelVector3& pivot) {
    const QelAnimationKey* position = KeyAt(kQelPositionTrack, node, frame);
    const QelAnimationKey* rotation = KeyAt(kQelRotationTrack, node, frame);
    const QelAnimationKey* scale = KeyAt(kQelScaleTrack, node, frame);

    QelObjectPlacement placement = {};
    placement.scales = scale ? scale->value : QelVector3{1, 1, 1};
    QelPositionRecord& place = placement.currentObjectPosition.position;
    if (rotation) place = AnglesOfKey(*rotation);
    if (position) {
        place.x = position->value.x;
        place.y = position->value.y;
        place.z = position->value.z;
    }
    return QelComputePlacementMatrix(pivot, placement);
}

void QelAnimationSetKeyFromMatrix(const QelMatrix& matrix, int frame, QelAnimation* node) {
    QelPivotParts parts = DecomposeAbout({}, matrix);
    if (IsMirroring(matrix)) { // no quaternion mirrors, so the scale has to
        parts.scale.x = -parts.scale.x;
        parts.rotation = RotationOf(matrix, parts.scale);
    }
    if (QelAnimationKey* key = WritableKey(kQelPositionTrack, node, frame))
        key->value = TranslationOf(parts.remainder);
    if (QelAnimationKey* key = WritableKey(kQelScaleTrack, node, frame)) key->value = parts.scale;
    if (QelAnimationKey* key = WritableKey(kQelRotationTrack, node, frame)) {
        key->quaternion = ToQuat(parts.rotation);
        key->useQuaternion = 1;
    }
}
