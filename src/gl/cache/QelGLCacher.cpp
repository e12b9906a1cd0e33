#include "gl/cache/QelGLCacher.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/frame/QelBoundRecord.h"
#include "scene/material/QelTextureKeys.h"

namespace {

// Up to this size, the images of a tile stay loaded for the tiles after it.
constexpr uint64_t kMostTileBytes = uint64_t{256} << 20;

// Whether light comes from the image.
bool IsSky(const QelTextureKey& key, const QelDisplayList* displayList) {
    const std::optional<QelTextureKey> sky = QelMaterialGetTextureKey(
        QelDLGetGroundPlaneMaterial(displayList), QelImageBasedLightingMap);
    return sky && QelTextureKeyEquals(key, *sky);
}

} // namespace

QelGLCacher::Changes QelGLCacher::Refresh(const QelSceneInput& scene, const QelDrawBuffer& target,
                                          QelGLContextManager* context) {
    fMeshesInTile = QelFindMeshesInTile(scene, target);
    fPreviews.Refresh(scene);
    const QelGeometryStore::Changes geometry = fGeometry.Refresh(scene);
    std::optional<QelLight> sun;
    if (QelSceneIsVolume(scene.scene)) {
        fMaterials.Clear(); // those of the scene before may be gone
    } else {
        RefreshImages(scene, context);
        sun = fSurroundings.Sun();
    }
    const bool lights = fLights.Refresh(scene, sun ? &*sun : nullptr);
    fShaders.Refresh(scene, fMaterials, fLights, fPreviews, fSurroundings,
                     context->ContextSupports());
    if (fWithoutRoom) fShaders.Withdraw();
    const bool hadGlass = std::exchange(fHasGlass, fMaterials.AnySeeThrough());
    return {geometry.content, geometry.places, lights, fHasGlass != hadGlass};
}

void QelGLCacher::RefreshImages(const QelSceneInput& scene, QelGLContextManager* context) {
    const QelGLSupports& supports = context->ContextSupports();
    if (fWithoutRoom &&
        !std::ranges::equal(*fWithoutRoom, QelFindMaterialImages(scene, fPreviews), QelSameTexture))
        fWithoutRoom.reset();
    if (!fWithoutRoom) {
        try {
            if (!fMeshesInTile && !fFitsCard) {
                FitImagesToCard(scene, context);
                // The host finds it empty when it changes a whole image after that. A stroke that
                // waits for the numbers of the faces below it still needs it.
                QelDrawBuffer& paint = scene.state->paintBuffer;
                const bool isWaiting =
                    paint.pixels &&
                    scene.state->currentRenderSettings.face_style == k3DStyleFaceIDs;
                if (!isWaiting) paint.tileRect = {};
            }
            fMaterials.Refresh(scene, fPreviews, fMeshesInTile, fTextures, supports);
            fSurroundings.Refresh(scene, fTextures, supports);
            if (!fMeshesInTile || fTextures.Bytes() > kMostTileBytes) fTextures.DropUnused();
            return;
        } catch (const ExceptionOGL& exception) {
            QelLogPrint(
                "ERROR: Exception got thrown during caching textures/shaders or a texture update! "
                "(%s)\nERROR: Shutting down all shaders and textures, engine will use raytracer "
                "for the texturing and shading\n",
                exception.message);
            ReleaseMaterials();
            fWithoutRoom = QelFindMaterialImages(scene, fPreviews);
        }
    }
    const QelMeshesInTile withoutImages;
    fMaterials.Refresh(scene, fPreviews, withoutImages, fTextures, supports);
}

void QelGLCacher::FitImagesToCard(const QelSceneInput& scene, QelGLContextManager* context) {
    constexpr int kTries = 4;
    const uint64_t budget = scene.state->usableGPUMemoryForTextures_Kilobytes;
    QEL_ASSERT(budget > 0, "The host names no memory for textures, so images keep their size");
    const std::vector<QelTextureWish> images = QelFindMaterialImages(scene, fPreviews);
    for (int i = 0; budget && i < kTries; ++i) {
        uint64_t bytes = 0;
        for (const QelTextureWish& image : images)
            bytes += QelAskTextureBytes(image, *scene.state, context->ContextSupports());
        QelLogPrint("TEXTURE BUDGET: Total GPU texture memory required: %s bytes\n",
                    std::to_string(bytes).c_str());
        if (bytes / 1024 < budget) break;
        if (i == kTries - 1) {
            QelLogPrint(
                "---TEXTURE BUDGET Problem: Could not fit textures in VRAM even after "
                "shrinking %d times!\n",
                kTries);
            throw ExceptionOGL("Out of GPU Memory!");
        }
        QelLogPrint(
            "---TEXTURE BUDGET Problem: Running out of VRAM (%d Kb), trying to shrink "
            "textures...\n",
            int(budget));
        context->DoubleTextureShrinkFactors();
        fTextures.Clear();
    }
    const QelGLSupports& supports = context->ContextSupports();
    if (supports.fXTextureShrinkFactor > 1 || supports.fYTextureShrinkFactor > 1)
        QelLogPrint("---TEXTURE BUDGET Solution: Textures will be shrunk by factors of (%d, %d)\n",
                    supports.fXTextureShrinkFactor, supports.fYTextureShrinkFactor);
    fFitsCard = true;
}

void QelGLCacher::UpdateTexture(QelTextureKey key, const QelSceneInput& scene,
                                const QelGLSupports& supports) {
    fWithoutRoom.reset(); // it may be smaller now
    const bool isOff = key.fQuillmereID < 0;
    if (isOff) key.fQuillmereID = ~key.fQuillmereID;
    if (isOff) {
        QelLogPrint(">>> TEXTURE %d IS DISABLED! (layer '%s')\n", int(key.fQuillmereID), key.name);
        fTextures.SwitchOff(key);
    } else {
        fTextures.SwitchOn(key);
        fTextures.Update(key, *scene.state, supports);
    }
    // The light from all sides is computed from the pixels.
    if (IsSky(key, scene.displayList)) fSurroundings.Clear();
}

uint32_t QelGLCacher::SketchPattern(const QelSceneInput& scene) {
    const QelGLCachedMaterial* ground =
        fMaterials.Get(QelDLGetGroundPlaneMaterialIndex(scene.displayList));
    if (ground && ground->maps[QelSelfIlluminationMap])
        return ground->maps[QelSelfIlluminationMap]->GLID();
    return fMadeTextures.SketchPen(scene.state->shaderProviderFunction);
}

void QelGLCacher::ReleaseMaterials() {
    fMaterials.Clear();
    fSurroundings.Clear();
    fTextures.Clear();
    fFitsCard = false;
    fWithoutRoom.reset();
}

void QelGLCacher::Release() {
    ReleaseMaterials();
    fTextures.Release();
    fGeometry.Clear();
    fLights.ForgetShadowMaps();
    fMadeTextures.Release();
}
