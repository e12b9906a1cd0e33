// The keys of one animated property: key k belongs to frame k.
#pragma once

#include "records/animation/QelAnimationKey.h"

struct QelAnimationTrack {
    char name[256];
    QelAnimationTrack* next;
    uint32_t trackValue; // the host's
    int32_t keyCount;
    QelAnimationKey* keys; // owned; null without keys
    uint8_t host280[512];
};

QEL_RECORD_SIZE(QelAnimationTrack, 792);
QEL_RECORD_OFFSET(QelAnimationTrack, name, 0);
QEL_RECORD_OFFSET(QelAnimationTrack, next, 256);
QEL_RECORD_OFFSET(QelAnimationTrack, trackValue, 264);
QEL_RECORD_OFFSET(QelAnimationTrack, keyCount, 268);
QEL_RECORD_OFFSET(QelAnimationTrack, keys, 272);
