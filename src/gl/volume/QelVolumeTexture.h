// A volume of the host as one 3D texture. The host has it as a mesh: each face is a slice, and the
// diffuse image of the face's material is what the slice shows.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "gl/context/objects/QelGLObject.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/volume/QelVolumeSize.h"
#include "records/QelBoundingBox9.h"
#include "records/QelTextureKey.h"

struct QelVolumeSlice;

class QelVolumeTexture : public QelGLObject {
public:
    // Asks the host for every slice; one that it doesn't deliver stays empty. Null when no slice
    // names an image that the host has. Throws ExceptionOGL when the card refuses the texture.
    static std::unique_ptr<QelVolumeTexture> Load(const QelSceneInput& scene, const QelMesh& mesh,
                                                  uint32_t totalVRAM);
    // The same opaque colour everywhere.
    static std::unique_ptr<QelVolumeTexture> MakePlain(uint32_t bgra);

    // Loads the slices that show this image of the host anew. The complement of its id means that
    // the host has removed it, and an empty name stands for all names.
    void Update(const QelSceneInput& scene, const QelTextureKey& key);

    int SliceCount() const { return int(fSlices.size()); } // of the host
    const QelVolumeSize& Size() const { return fSize; }
    // Whether the images say where the volume is transparent. Otherwise only their brightness does.
    bool HasOpacity() const { return fHasOpacity; }
    // What the corners of the mesh's box have as texture coordinates.
    const QelBoundingBox9& Coordinates() const { return fCoordinates; }

private:
    QelVolumeTexture(const QelVolumeSize& source, const QelVolumeSize& size, int channels);

    void LoadSlice(const QelSceneInput& scene, size_t slice);
    void EraseSlice(size_t slice);
    void Upload(size_t slice, const QelVolumeSlice& voxels);

    const QelVolumeSize fSize;
    const int fChannels; // 1 or 4
    bool fHasOpacity = false;
    QelBoundingBox9 fCoordinates;
    struct Slice {
        int32_t textureID = -1;
        std::string name;
    };
    std::vector<Slice> fSlices; // of the host
};
