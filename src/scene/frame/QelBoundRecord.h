// The host's record as currently bound. Every step of a frame gets it as an argument, so that none
// keeps a pointer that the host's next call may invalidate.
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

    // Read from the scene at the start of a frame.
    const QelMesh* groundPlane = nullptr; // null unless it is visible
    QelVector3 ambientColor = {0, 0, 0};

    // By the kind of repair; empty unless the host wants to see how faces were repaired.
    std::span<const QelVector4> repairColors = {};
};

// Scene and display list stay null if the host only asks for the axis widget.
QelBoundRecord QelBindRecord(RenderRecord* record);

// Adds what a frame needs from the scene.
QelBoundRecord QelReadSceneForFrame(QelBoundRecord bound);

// Whether any side that is drawn shows a volume.
bool QelIsRenderingVolume(const QelBoundRecord& bound);
// Whether the scene's first mesh is a volume.
bool QelSceneIsVolume(const QelScene* scene);
