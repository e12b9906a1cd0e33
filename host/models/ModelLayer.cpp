#include "host/models/ModelLayer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <map>
#include <new>
#include <span>
#include <stdexcept>

#include "editing/operations/QelDefaultContents.h"
#include "host/editor/ShaderFiles.h"
#include "host/images/SkyPicture.h"
#include "host/models/CreaseNormals.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

constexpr float kFieldOfView = 30; // degrees, from top to bottom

// The camera's place and angles. The model fills two thirds of the picture's height or width,
// whichever it reaches first.
QelPositionRecord FrameModel(const QelScene& scene, float aspect) {
    constexpr float kFilled = 2.0f / 3;
    const float4 towardsEye = Normalized(float4(0.55f, 0.4f, 1, 0));
    QelSSEMatrix frame = CameraToWorld(ToVector3(towardsEye), {0, 0, 0}, {0, 1, 0});

    // Where the eye must be for a slope of the view's edges: as far to the right as the rightmost
    // corner's line of sight asks for, and as far to the left.
    struct Range {
        double slope, right = -HUGE_VAL, left = -HUGE_VAL;
        void Add(double across, double nearer) {
            right = std::max(right, slope * nearer + across);
            left = std::max(left, slope * nearer - across);
        }
        float Centre() const { return float((right - left) / 2); }
        float Distance() const { return float((right + left) / (2 * slope)); }
    };
    const double slope = std::tan(QelDegToRad(kFieldOfView) / 2) * kFilled;
    Range across{slope * aspect}, up{slope};
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (mesh->meshKind == kQelMeshGroundPlane) continue;
        for (const QelVector3& vertex : std::span(mesh->vertex, size_t(mesh->vertices))) {
            const float4 point(vertex.x, vertex.y, vertex.z, 0);
            across.Add(Dot3(frame.columns[0], point), Dot3(towardsEye, point));
            up.Add(Dot3(frame.columns[1], point), Dot3(towardsEye, point));
        }
    }
    frame.columns[3] = frame.columns[0] * across.Centre() + frame.columns[1] * up.Centre() +
                       towardsEye * std::max(across.Distance(), up.Distance());
    frame.columns[3].w = 1;
    return ToPosition(frame);
}

} // namespace

ModelLayer::ModelLayer(const std::string& path)
    : fScene(LoadObjModel(path)), fSceneAddress(fScene.get()) {
    constexpr float kCrease = 40; // degrees
    for (QelMesh* mesh = fScene->meshList; mesh; mesh = mesh->next)
        AddCreaseNormals(mesh, kCrease);
    LoadTextures(std::filesystem::path(path).parent_path());
    PrepareModel(fScene.get(), true);
    if (!QelSceneComputeBoundingBox(fScene.get()))
        throw std::runtime_error(path + " has no extent");
    QelSceneAddGroundPlane(fScene.get(), fScene->globalBoundingBox);
    AddLights();
    AddSky();
    KeepLook();

    // One node for each use of a mesh or light, all below the root.
    fDisplayList.rootNode = AddNode(QelDLGroupNode, nullptr);
    fDisplayList.materials = fScene->matPropList;
    for (QelMesh* mesh = fScene->meshList; mesh; mesh = mesh->next)
        AddNode(QelDLGeometryNode, mesh);
    for (QelLight* light = fScene->lightList; light; light = light->next)
        AddNode(QelDLLightNode, light)->matrix = light->transform;
}

void ModelLayer::LoadTextures(const std::filesystem::path& folder) {
    std::map<std::string, int> ids; // materials share images
    for (QelMaterial* material : fScene->matPropList) {
        for (QelTextureMatProp& map : material->maps) {
            if (!map.map[0]) continue;
            std::string name = map.map;
            std::replace(name.begin(), name.end(), '\\', '/');
            const auto [known, isNew] = ids.try_emplace(name, -1);
            if (isNew) known->second = fTextures.Add(folder / name);
            map.textureID = known->second;
            if (map.textureID < 0) {
                if (isNew)
                    std::fprintf(stderr, "The image %s can't be read\n", (folder / name).c_str());
                map.map[0] = 0;
                continue;
            }
            name.copy(map.textureName, sizeof map.textureName - 1);
        }
        // Many files leave the colour black where a texture gives it.
        const bool isBlack = material->diffuse.x + material->diffuse.y + material->diffuse.z == 0;
        if (isBlack && material->maps[QelDiffuseMap].map[0]) material->diffuse = {1, 1, 1};
    }
}

// A sun over the viewer's left shoulder that casts shadows, and a faint one from the right.
void ModelLayer::AddLights() {
    QelLight** lights = &fScene->lightList;
    QelAddInfiniteLight(lights, {0.45f, -0.7f, -0.75f}, {1, 0.98f, 0.95f}, false, 0.95f, 3);
    QelLight* fill =
        QelAddInfiniteLight(lights, {-0.9f, -0.3f, -0.35f}, {0.8f, 0.9f, 1}, false, 0.35f, 0);
    if (fill) fill->isOn = 0; // without shadows
    fScene->ambientColor = {0.12f, 0.12f, 0.13f};
}

// Pictures to put behind and around the model, in the material of the ground plane, and a light
// that shines as bright as they are. It is off until somebody wants it.
void ModelLayer::AddSky() {
    const int sky = fTextures.Add(PaintSky(1024, 512));
    QelMaterial* ground = QelSceneGetGroundPlaneMaterial(*fScene);
    for (const QelMapType slot : {QelSphereEnvironmentMap, QelImageBasedLightingMap}) {
        QelTextureMatProp& map = ground->maps[slot];
        map.textureID = sky;
        std::strcpy(map.map, "sky");
        std::strcpy(map.textureName, "sky");
    }
    QelLight* light = QelCreateImageBasedLight(fScene->upAxis, {1, 1, 1}, false, 1);
    if (!light) throw std::bad_alloc();
    light->specularOn = 0;
    QelAppendRecord(&fScene->lightList, light);
}

void ModelLayer::KeepLook() {
    for (const QelMaterial* material : fScene->matPropList)
        fFirstMaterials.push_back(*material);
    for (const QelLight* light = fScene->lightList; light; light = light->next)
        fFirstLights.push_back(*light);
}

void ModelLayer::RestoreLook() {
    auto material = fFirstMaterials.begin();
    for (QelMaterial* changed : fScene->matPropList)
        *changed = *material++;
    auto light = fFirstLights.begin();
    for (QelLight* changed = fScene->lightList; changed; changed = changed->next)
        *changed = *light++;
}

QelDLNode* ModelLayer::AddNode(QelDLNodeType type, void* data) {
    QelDLNode* node = &fNodes.emplace_back();
    node->nodetype = type;
    node->data = data;
    node->matrix = kQelIdentity;
    node->timestamp = 1; // to be changed with the node
    if (node != fDisplayList.rootNode && fDisplayList.rootNode) {
        node->nextSibling = fDisplayList.rootNode->firstChild;
        fDisplayList.rootNode->firstChild = node;
    }
    return node;
}

std::vector<QelVector3> ModelLayer::Colors() {
    std::vector<QelVector3> colors;
    for (const QelMaterial* material : fScene->matPropList) {
        const QelVector3 texture = fTextures.MeanColor(material->maps[QelDiffuseMap].textureID);
        const QelVector3& own = material->diffuse;
        colors.push_back({own.x * texture.x, own.y * texture.y, own.z * texture.z});
    }
    return colors;
}

void ModelLayer::FillRecord(RenderRecord* record, bool interactive) {
    RestoreLook();
    record->data = &fSceneAddress;
    record->displayList = &fDisplayList;

    // Everything has a default, but the camera, the boxes and the shape of a pixel.
    QelRenderState& state = record->renderState;
    const QelTileStats tiles = state.zuzTileStats; // the engine's memory stays with the record
    QelInitRenderState(&state);
    state.zuzTileStats = tiles;
    const QelImageSize& size = record->drawBuffer.sceneSize;
    const float aspect = static_cast<float>(size.width) / static_cast<float>(size.height);
    state.currentCameraPosition.position = FrameModel(*fScene, aspect);
    state.fieldOfView = kFieldOfView;
    state.pixelAspectRatio = 1;
    state.shadowQuality = 3;
    state.objectPlacement.scales = {1, 1, 1};
    state.initialBoundingBox = fScene->globalBoundingBox;
    record->drawBuffer.allTileRect = {0, 0, size.height, size.width};

    fTextures.Serve(&state);

    state.shaderProviderFunction = ServeShaderFile;

    // Ray traced faces come in final quality: one call of selector 101 for each pass.
    state.useRaytracer = !interactive;
    state.renderQuality = interactive ? kRenderQualityHigh : kRenderQualityFinal;
    QelInitRenderSettings(&state.currentRenderSettings);
    QelInitRenderSettingsNoFaces(&state.contextRenderSettings);
    state.currentRenderSettings.face_style = interactive ? k3DStyleSmooth : k3DStyleRayTraced;
}
