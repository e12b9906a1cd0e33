#include "scene/animation/QelAnimationFrames.h"

#include <algorithm>

#include "math/QelScalar.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelQuaternion.h"
#include "scene/animation/QelAnimationNodes.h"
#include "scene/settings/QelObjectPlacements.h"

namespace {

const QelAnimationKey* KeyAt(int kind, const QelAnimation& node, int frame) {
    const QelAnimationTrack* track = QelAnimationGetTrack(kind, node);
    if (!track || !track->keys || track->keyCount < 1) return nullptr;
    return &track->keys[std::clamp(frame, 0, track->keyCount - 1)];
}

// The rotation of a key as the three angles of a position record; they count as 0 where it holds
// none.
void AnglesOfKey(const QelAnimationKey& key, QelPositionRecord* position) {
    QelQuat rotation = key.quaternion;
    if (!key.useQuaternion) {
        const float degrees = QelRadToDeg(key.angle);
        QelQuatFromAxisAngle({key.value.x, key.value.y, key.value.z, degrees}, &rotation);
    }
    QelMatrix matrix;
    QelQuatToMatrix(rotation, &matrix);
    QelMatrixToPosition(matrix, position);
}

// The key to write, or null when the track has no such frame.
QelAnimationKey* WritableKey(int kind, QelAnimation* node, int frame) {
    const QelAnimationTrack* track = QelAnimationGetTrack(kind, *node);
    const bool hasFrame = track && track->keys && frame >= 0 && frame < track->keyCount;
    return hasFrame ? &track->keys[frame] : nullptr;
}

} // namespace

void QelAnimationEvaluateFrame(const QelAnimation& node, int frame, const QelVector3& pivot,
                               QelMatrix* out) {
    const QelAnimationKey* position = KeyAt(kQelPositionTrack, node, frame);
    const QelAnimationKey* rotation = KeyAt(kQelRotationTrack, node, frame);
    const QelAnimationKey* scale = KeyAt(kQelScaleTrack, node, frame);

    QelObjectPlacement placement = {};
    placement.scales = scale ? scale->value : QelVector3{1, 1, 1};
    QelPositionRecord& place = placement.currentObjectPosition.position;
    if (rotation) AnglesOfKey(*rotation, &place);
    if (position) {
        place.x = position->value.x;
        place.y = position->value.y;
        place.z = position->value.z;
    }
    QelComputePlacementMatrix(out, pivot, placement);
}

void QelAnimationSetKeyFromMatrix(const QelMatrix& matrix, int frame, QelAnimation* node) {
    QelMatrix remainder, rotation;
    QelVector3 scale;
    QelMatrixDecompose(matrix, QelPositionRecord{}, &remainder, &rotation, &scale);

    if (QelAnimationKey* key = WritableKey(kQelPositionTrack, node, frame))
        key->value = {remainder[12], remainder[13], remainder[14]};
    if (QelAnimationKey* key = WritableKey(kQelScaleTrack, node, frame)) key->value = scale;
    if (QelAnimationKey* key = WritableKey(kQelRotationTrack, node, frame)) {
        QelMatrixToQuat(rotation, &key->quaternion);
        key->useQuaternion = 1;
    }
}
