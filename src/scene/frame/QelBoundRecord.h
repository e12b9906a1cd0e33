// The host's record as it is bound now. Every step of a frame gets it as an argument, so that none
// keeps a pointer that the host's next call may have made stale.
#pragma once

#include <span>

#include "records/QelTypes.h"

struct QelDisplayList;
struct QelMesh;
struct QelRenderState;
struct QelScene;
struct RenderRecord;

struct QelBoundRecord {
    RenderRecord* record = nullptr; // null before the first binding; the others may be null at any
                                    // time
    QelScene* scene = nullptr;
    QelRenderState* state = nullptr;
    QelDisplayList* displayList = nullptr;

    // Read from the scene when a frame starts.
    const QelMesh* groundPlane = nullptr; // null unless it is visible
    QelVector3 ambientColor = {0, 0, 0};

    // By the kind of repair; empty unless the host wants to see how faces were repaired.
    std::span<const QelVector4> repairColors = {};
};

// The scene and the display list stay null while the host asks for the axis widget alone.
QelBoundRecord QelBindRecord(RenderRecord* record);

// The same record with what a frame needs from its scene.
QelBoundRecord QelReadSceneForFrame(QelBoundRecord bound);

// Whether a side that is drawn shows a volume.
bool QelIsRenderingVolume(const QelBoundRecord& bound);
// Whether the scene is a volume: its first mesh tells.
bool QelIsVolumeScene(const QelScene* scene);
