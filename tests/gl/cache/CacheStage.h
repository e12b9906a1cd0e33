// A host with squares, materials and images, and a card to keep them on.
#pragma once

#include <gtest/gtest.h>

#include <array>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLContextManager.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"

class CacheStage : public testing::Test {
protected:
    struct Image {
        int width, height;
        uint8_t red = 0, green = 0, blue = 0;
        int channels = 4;       // of what the host delivers
        bool refuses = false;   // to deliver
        int deliveredWidth = 0; // when it isn't what was asked for
        bool lowerHalfBlack = false;
    };

    CacheStage();
    ~CacheStage() override;

    QelMaterial& AddMaterial();
    int AddImage(const Image& image);
    void Hang(QelMaterial* material, QelMapType slot, int image);

    // From (-1, -1) to (1, 1), seen from the front.
    QelDLNode& AddSquare(int material);
    QelDLNode& AddNode(QelDLNodeType type);
    QelLight& AddLight(QelLightType type);

    QelGLCacher::Changes Refresh();
    void Update(int image, bool isOff = false);

    // The colour of a texture at a place, both coordinates from 0 to 1: red, green, blue, alpha.
    using Pixel = std::array<int, 4>;
    static Pixel At(uint32_t texture, float u, float v);

    RenderRecord& Record() { return *fRecord; }
    QelRenderState& State() { return fRecord->renderState; }

    struct Asked {
        int image, width, height;
    };
    std::vector<Asked> fAsked; // for pixels, since the test began or emptied it
    std::deque<Image> fImages;
    QelScene fScene = {};
    QelDisplayList fDisplayList = {};
    QelSceneInput fInput;
    QelGLContextManager fContext;
    std::unique_ptr<QelGLCacher> fCacher;

private:
    struct Square {
        QelMesh mesh = {};
        QelMeshFace face = {};
        uint32_t corners[4] = {0, 1, 2, 3};
        uint32_t triangles[6] = {0, 1, 2, 0, 2, 3};
        QelVector3 positions[4] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        QelVector3 normals[4] = {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}, {0, 0, 1}};
        QelVector2 uv[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    };

    static int16_t GetSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage);
    static int16_t GetPixels(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage);

    const std::unique_ptr<RenderRecord> fRecord = std::make_unique<RenderRecord>();
    uint8_t fPixel[4] = {};
    std::vector<uint8_t> fAnswer;
    std::deque<QelDLNode> fNodes;
    std::deque<Square> fSquares;
    std::deque<QelMaterial> fMaterials;
    std::vector<QelMaterial*> fMaterialPointers;
    std::deque<QelLight> fLights;
};
