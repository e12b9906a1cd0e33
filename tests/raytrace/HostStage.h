// A small host: a scene as an editor hands it over, and a picture to render it into.
#pragma once

#include <cstdlib>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "raytrace/QelRayTracer.h"
#include "records/QelDisplayList.h"
#include "records/QelDrawBuffer.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/QelTextureKey.h"

class HostStage {
public:
    // Gives the point for u and v from 0 to 1. One looks at its front when u runs to the right and
    // v runs up.
    using Surface = std::function<QelVector3(float u, float v)>;

    HostStage(int width, int height);
    ~HostStage();

    QelMaterial& AddMaterial(const QelVector3& color);

    // Gives the colour for u and v from 0 to 1, v counted from the top row.
    using Painting = std::function<QelVector4(float u, float v)>;
    // Hangs an image of its own into a map slot.
    void AddMap(QelMaterial* material, QelMapType slot, int width, int height, Painting painting);

    // The material of an unseen ground plane carries the maps of the surroundings.
    QelMaterial& AddSurroundings(int width, int height, const Painting& painting);

    QelDLNode& AddSurface(const Surface& surface, int across, int up, int material);
    QelDLNode& AddBall(const QelVector3& centre, float radius, int material);
    QelDLNode& AddFloor(float size, int material); // at height 0
    QelLight& AddLight(QelLightType type, const QelVector3& from, const QelVector3& to);
    QelDLNode& AddNode(QelDLNodeType type);
    // Out of the display list and out of memory.
    void RemoveMesh(QelDLNode* node);

    void LookFrom(const QelVector3& eye, const QelVector3& at, float fieldOfView);

    // After a light was moved: it shines from where its node places it.
    void PlaceLights();

    // Render passes of final quality, or once in another.
    QelRaytraceResult Render(QelRayTracer* tracer, int passes = 1);
    QelRaytraceRequest Request();

    struct Pixel {
        int red, green, blue, alpha;
    };
    Pixel At(int x, int y) const;
    void Save(const std::string& name) const; // as a PNG in the working folder

    std::unique_ptr<QelRenderState> state;
    QelScene* scene;
    QelDisplayList displayList = {};
    QelDrawBuffer target = {};
    QelMatrix cameraToWorld;
    std::vector<uint8_t> pixels;

private:
    QelLight& Add(QelLight* light);

    struct Image {
        int width, height;
        Painting painting;
    };
    static int16_t GetTextureSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage);
    static int16_t GetTexture(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage);

    std::deque<QelDLNode> fNodes;
    std::deque<QelMaterial> fMaterials;
    std::vector<Image> fImages;
    std::vector<float> fAnswer; // the pixels of the last request
    std::vector<QelMaterial*> fMaterialPointers;
};

// In each channel.
inline bool IsNear(const HostStage::Pixel& a, const HostStage::Pixel& b, int tolerance) {
    return std::abs(a.red - b.red) <= tolerance && std::abs(a.green - b.green) <= tolerance &&
           std::abs(a.blue - b.blue) <= tolerance && std::abs(a.alpha - b.alpha) <= tolerance;
}
