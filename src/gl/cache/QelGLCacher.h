// Everything on the graphics card that is kept from one picture to the next. A context must be
// current for all of this, the destructor included.
#pragma once

#include "gl/cache/QelGeometryStore.h"
#include "gl/cache/QelLightStore.h"
#include "gl/cache/QelMaterialStore.h"
#include "gl/cache/QelPreviewMaterials.h"
#include "gl/cache/QelShaderStore.h"
#include "gl/cache/QelSurroundings.h"
#include "gl/cache/QelTextureStore.h"
#include "gl/frame/QelTileScan.h"
#include "gl/textures/QelMadeTextures.h"

class QelGLContextManager;
struct QelDrawBuffer;

class QelGLCacher {
public:
    struct Changes {
        bool geometry = false; // some mesh
        bool places = false;   // where meshes are
        bool lights = false;   // how many there are, or their kinds
        bool glass = false;    // whether there is anything see-through
    };

    // Before each frame. `target` tells which tile of a large picture it is. When the card has no
    // room for the images, even if they shrink, there are neither images nor programs for materials
    // until the scene has other images or the host releases them: the ray tracer takes over.
    Changes Refresh(const QelSceneInput& scene, const QelDrawBuffer& target,
                    QelGLContextManager* context);

    // The host changed an image, or switched it on. For an image that was switched off, `key` has
    // the bitwise complement of its id.
    void UpdateTexture(QelTextureKey key, const QelSceneInput& scene,
                       const QelGLSupports& supports);

    void ReleaseMaterials(); // and their images
    void Release();          // programs stay; for clients

    // What the tile shows; none for a whole picture.
    const std::optional<QelMeshesInTile>& MeshesInTile() const { return fMeshesInTile; }

    // What a sketched picture is hatched with. The ground's material may have a pattern of its own.
    uint32_t SketchPattern(const QelSceneInput& scene);

    const QelMaterialStore& Materials() const { return fMaterials; }
    const QelPreviewMaterials& Previews() const { return fPreviews; }
    const QelSurroundings& Surroundings() const { return fSurroundings; }
    QelLightStore& Lights() { return fLights; }
    QelShaderStore& Shaders() { return fShaders; }
    QelGeometryStore& Geometry() { return fGeometry; }
    QelMadeTextures& MadeTextures() { return fMadeTextures; }

private:
    void RefreshImages(const QelSceneInput& scene, QelGLContextManager* context);
    void FitImagesToCard(const QelSceneInput& scene, QelGLContextManager* context);

    QelTextureStore fTextures;
    QelPreviewMaterials fPreviews;
    QelMaterialStore fMaterials;
    QelSurroundings fSurroundings;
    QelLightStore fLights;
    QelShaderStore fShaders;
    QelGeometryStore fGeometry;
    QelMadeTextures fMadeTextures;
    std::optional<QelMeshesInTile> fMeshesInTile;
    bool fFitsCard = false; // the images were measured
    bool fHasGlass = false; // in the last frame
    // The images for which the card is too small.
    std::optional<std::vector<QelTextureWish>> fWithoutRoom;
};
