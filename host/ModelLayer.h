// A 3D layer of the editor: a model on the ground, lit, and seen from in front and a little above.
#pragma once

#include <deque>

#include "host/ObjModel.h"
#include "records/QelDisplayList.h"
#include "records/RenderRecord.h"

class ModelLayer {
public:
    // Takes a model as LoadObjModel gives it. Throws std::runtime_error when the engine refuses it.
    explicit ModelLayer(ScenePtr model);
    ModelLayer(const ModelLayer&) = delete;
    ModelLayer& operator=(const ModelLayer&) = delete;

    // Writes into the record all that the engine needs to render the layer by ray tracing. The
    // record's draw buffer must have its size; the layer must outlive the record's use.
    void FillRecord(RenderRecord* record);

private:
    QelDLNode* AddNode(QelDLNodeType type, void* data);

    ScenePtr fScene;
    QelScene* fSceneAddress; // the record holds the address of this pointer
    QelDisplayList fDisplayList = {};
    std::deque<QelDLNode> fNodes; // the root first
};
