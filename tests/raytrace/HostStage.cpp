#include "tests/raytrace/HostStage.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/QelMemory.h"
#include "editing/contents/QelSceneLifecycle.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "host/images/PngFile.h"
#include "math/matrix/QelMatrix.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/material/QelMaterials.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelSettingsBlocks.h"

HostStage::HostStage(int width, int height)
    : state(std::make_unique<QelRenderState>()), scene(QelCreateScene()) {
    displayList.rootNode = &fNodes.emplace_back();
    displayList.rootNode->nodetype = QelDLGroupNode;
    displayList.rootNode->matrix = kQelIdentity;

    QelInitRenderState(state.get());
    state->getTextureSizeFunction = GetTextureSize;
    state->getTextureFunction = GetTexture;
    state->appData = this;
    state->pixelAspectRatio = 1;
    state->renderQuality = kRenderQualityFinal;
    QelInitRenderSettings(&state->currentRenderSettings);
    state->currentRenderSettings.face_style = k3DStyleRayTraced;
    state->initialBoundingBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};

    pixels.resize(size_t(width) * height * 4);
    target.pixels = pixels.data();
    target.rowBytes = width * 4;
    target.sceneSize = {height, width};
    target.tileRect = target.allTileRect = {0, 0, height, width};
    target.bitsPerPixel = 8;
    LookFrom({0, 1, 5}, {0, 0, 0}, 40);
}

HostStage::~HostStage() {
    QelMemoryFree(state->zuzTileStats.tilesActivePtr);
    QelKillScene(scene);
}

QelMaterial& HostStage::AddMaterial(const QelVector3& color) {
    QelMaterial& material = fMaterials.emplace_back();
    QelInitMaterial(&material);
    material.diffuse = color;
    fMaterialPointers.push_back(&material);
    QelMaterial** first = fMaterialPointers.data();
    displayList.materials = {first, first + fMaterialPointers.size(),
                             first + fMaterialPointers.size()};
    return material;
}

QelDLNode& HostStage::AddNode(QelDLNodeType type) {
    QelDLNode& node = fNodes.emplace_back();
    node.nodetype = type;
    node.matrix = kQelIdentity;
    node.nextSibling = displayList.rootNode->firstChild;
    displayList.rootNode->firstChild = &node;
    return node;
}

QelDLNode& HostStage::AddSurface(const Surface& surface, int across, int up, int material) {
    const int vertices = (across + 1) * (up + 1);
    QelMesh* mesh = QelCreateMesh("surface", vertices, across * up, vertices, 0, 0, 0);
    for (int i = 0; i < vertices; ++i) {
        const float u = float(i % (across + 1)) / across, v = float(i / (across + 1)) / up;
        mesh->vertex[i] = surface(u, v);
        mesh->texture[i] = {u, v};
    }
    for (int i = 0; i < across * up; ++i) {
        const uint32_t corner = i / across * (across + 1) + i % across;
        const uint32_t above = corner + across + 1;
        QelMeshFace& face = mesh->face[i];
        face.numPoints = 4;
        face.points = QelAllocateArray<uint32_t>(4);
        face.textures = QelAllocateArray<uint32_t>(4);
        const uint32_t corners[] = {corner, corner + 1, above + 1, above};
        std::copy_n(corners, 4, face.points);
        std::copy_n(corners, 4, face.textures);
        face.flags = kQelNewFaceFlags;
        face.materialID = material;
    }
    mesh->receiveShadows = mesh->castShadows = 1;
    mesh->opacity = 1;
    QelPrepareMesh(mesh, {.materialCount = int32_t(fMaterials.size())});
    QelAppendRecord(&scene->meshList, mesh);
    QelDLNode& node = AddNode(QelDLGeometryNode);
    node.mesh = mesh;
    return node;
}

QelDLNode& HostStage::AddBall(const QelVector3& centre, float radius, int material) {
    const auto ball = [=](float u, float v) {
        const float around = (2 * u + 1) * float(M_PI), up = (v - 0.5f) * float(M_PI);
        return QelVector3{centre.x + radius * std::cos(up) * std::sin(around),
                          centre.y + radius * std::sin(up),
                          centre.z + radius * std::cos(up) * std::cos(around)};
    };
    return AddSurface(ball, 48, 24, material);
}

QelDLNode& HostStage::AddFloor(float size, int material) {
    const auto floor = [=](float u, float v) {
        return QelVector3{(u - 0.5f) * size, 0, (0.5f - v) * size};
    };
    return AddSurface(floor, 1, 1, material);
}

QelLight& HostStage::AddLight(QelLightType type, const QelVector3& from, const QelVector3& to) {
    QelLight* light = QelCreateLight();
    light->type = type;
    light->color = {1, 1, 1};
    light->intensity = 1;
    QelLightSetPositionAndTarget(light, &from, &to);
    return Add(light);
}

QelLight& HostStage::Add(QelLight* light) {
    light->isOn = light->specularOn = 1;
    QelAppendRecord(&scene->lightList, light);
    QelDLNode& node = AddNode(QelDLLightNode);
    node.light = light;
    node.matrix = light->transform;
    return *light;
}

void HostStage::RemoveMesh(QelDLNode* node) {
    QelUnlinkRecord(&scene->meshList, node->mesh);
    QelReleaseRecord(node->mesh);
    node->mesh = nullptr;
    node->nodetype = QelDLGroupNode;
}

void HostStage::LookFrom(const QelVector3& eye, const QelVector3& at, float fieldOfView) {
    cameraToWorld = CameraToWorld(eye, at, {0, 1, 0});
    state->fieldOfView = fieldOfView;
}

void HostStage::PlaceLights() {
    for (QelDLNode* node : QelDLWalk(displayList.rootNode))
        if (const QelLight* light = QelDLLightOf(*node)) node->matrix = light->transform;
}

QelRaytraceRequest HostStage::Request() {
    PlaceLights();
    return {.scene = *scene,
            .displayList = displayList,
            .settings = state->currentRenderSettings,
            .target = target,
            .renderState = *state,
            .cameraToWorld = cameraToWorld};
}

QelRaytraceResult HostStage::Render(QelRayTracer* tracer, int passes) {
    QelRaytraceResult result;
    for (int pass = 0; pass < passes && result.status == QelRaytraceResult::Done; ++pass) {
        state->progressivePass = pass;
        result = tracer->DoRaytrace(Request());
    }
    return result;
}

HostStage::Pixel HostStage::At(int x, int y) const {
    const uint8_t* pixel = &pixels[size_t(y) * target.rowBytes + 4 * size_t(x)];
    return {pixel[target.channelPositions[0]], pixel[target.channelPositions[1]],
            pixel[target.channelPositions[2]], pixel[target.channelPositions[3]]};
}

void HostStage::Save(const std::string& name) const {
    const int width = target.sceneSize.width, height = target.sceneSize.height;
    std::vector<uint8_t> ordered;
    for (int i = 0; i < width * height; ++i) {
        const Pixel pixel = At(i % width, i / width);
        for (const int channel : {pixel.red, pixel.green, pixel.blue, pixel.alpha})
            ordered.push_back(uint8_t(channel));
    }
    WritePng(name, width, height, 4, ordered.data(), size_t(width) * 4);
}

void HostStage::AddMap(QelMaterial* material, QelMapType slot, int width, int height,
                       Painting painting) {
    QelTextureMatProp& map = material->maps[slot];
    map.textureID = int32_t(fImages.size());
    strcpy(map.map, "painting");
    strcpy(map.textureName, "painting");
    fImages.push_back({width, height, std::move(painting)});
}

QelMaterial& HostStage::AddSurroundings(int width, int height, const Painting& painting) {
    QelMaterial& plane = AddMaterial({0, 0, 0});
    plane.isGroundPlaneMaterial = 1;
    AddMap(&plane, QelImageBasedLightingMap, width, height, painting);
    Add(QelCreateImageBasedLight(scene->upAxis, {1, 1, 1}, true, 1));
    return plane;
}

int16_t HostStage::GetTextureSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage) {
    const Image& image = static_cast<HostStage*>(stage)->fImages[key->fQuillmereID];
    buffer->sceneSize = {image.height, image.width};
    buffer->bitsPerPixel = 32;
    buffer->rowBytes = image.width * 16;
    return 0;
}

int16_t HostStage::GetTexture(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage) {
    HostStage& host = *static_cast<HostStage*>(stage);
    const Image& image = host.fImages[key->fQuillmereID];
    const auto [height, width] = buffer->sceneSize;
    QelRect area = buffer->tileRect;
    if (!area.right) area = {0, 0, height, width};
    host.fAnswer.clear();
    const auto addRow = [&](int y) {
        for (int x = area.left; x < area.right; ++x) {
            const QelVector4 color = image.painting((x + 0.5f) / width, (y + 0.5f) / height);
            float* pixel = &*host.fAnswer.insert(host.fAnswer.end(), 4, 0);
            for (int channel = 0; channel < 4; ++channel)
                pixel[buffer->channelPositions[channel]] = color[channel];
        }
    };
    if (buffer->rowBytes < 0)
        for (int y = area.bottom - 1; y >= area.top; --y)
            addRow(y);
    else
        for (int y = area.top; y < area.bottom; ++y)
            addRow(y);
    buffer->pixels = reinterpret_cast<uint8_t*>(host.fAnswer.data());
    if (buffer->bitsPerPixel == 8) // in place: bytes are shorter than floats
        for (size_t i = 0; i < host.fAnswer.size(); ++i)
            buffer->pixels[i] = uint8_t(std::clamp(host.fAnswer[i], 0.0f, 1.0f) * 255 + 0.5f);
    return 0;
}
