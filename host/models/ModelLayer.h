// A 3D layer of the editor: a model on the ground, lit, and seen from in front and a little above.
#pragma once

#include <deque>
#include <filesystem>
#include <string>
#include <vector>

#include "host/images/TextureShelf.h"
#include "host/models/ObjModel.h"
#include "records/QelDisplayList.h"
#include "records/RenderRecord.h"

class ModelLayer {
public:
    // Loads an OBJ file with its materials and textures. Throws std::runtime_error when it can't be
    // read or shows nothing.
    explicit ModelLayer(const std::string& path);
    ModelLayer(const ModelLayer&) = delete;
    ModelLayer& operator=(const ModelLayer&) = delete;

    const QelScene& Scene() const { return *fScene; }
    // The average colour of each material.
    std::vector<QelVector3> Colors();

    // Writes into the record all that the engine needs to render the layer, by ray tracing or as it
    // looks while somebody works with it. The record's draw buffer must have its size; the layer
    // must outlive the record's use. Materials and lights are as they were in the beginning,
    // whatever somebody has changed through the record.
    void FillRecord(RenderRecord* record, bool interactive = false);

    TextureShelf& Textures() { return fTextures; }

private:
    void LoadTextures(const std::filesystem::path& folder);
    void AddLights();
    void AddSky();
    void KeepLook();
    void RestoreLook();
    QelDLNode* AddNode(QelDLNodeType type, void* data);

    ScenePtr fScene;
    QelScene* fSceneAddress; // the record holds the address of this pointer
    TextureShelf fTextures;
    QelDisplayList fDisplayList = {};
    std::deque<QelDLNode> fNodes; // the root first
    std::vector<QelMaterial> fFirstMaterials;
    std::vector<QelLight> fFirstLights;
};
