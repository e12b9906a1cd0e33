// The model as a scanner delivers it: a stack of pictures, each a slice of the body.
#pragma once

#include <vector>

#include "host/images/TextureShelf.h"
#include "host/models/ObjModel.h"
#include "records/QelDisplayList.h"
#include "records/RenderRecord.h"

class ScannedModel {
public:
    // `colors` are those of the model's materials.
    ScannedModel(const QelScene& model, const std::vector<QelVector3>& colors);

    // Takes the model's place in a record that is filled in for it. Must outlive the record's use.
    void ShowIn(RenderRecord* record);

private:
    ScenePtr fScene;
    QelScene* fSceneAddress;
    TextureShelf fSlices;
    QelDisplayList fDisplayList = {};
    QelDLNode fNodes[2] = {}; // the root and the volume
};
