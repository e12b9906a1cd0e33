#include "host/ModelLayer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <stdexcept>

#include "host/CreaseNormals.h"
#include "host/ShaderFiles.h"
#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lights/QelLights.h"
#include "scene/operations/QelDefaultContents.h"
#include "scene/operations/QelSceneBounds.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

constexpr float kFieldOfView = 30; // degrees, from top to bottom
constexpr QelMatrix kUnmoved = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};

// The camera's place and angles. The box fills two thirds of the picture's height or width,
// whichever it reaches first.
QelPositionRecord FrameBox(const QelBoundingBox9& box, float aspect) {
    constexpr float kFilled = 2.0f / 3;
    const float4 centre(box.xCentre, box.yCentre, box.zCentre, 1);
    const float4 towardsEye = Normalized(float4(0.55f, 0.4f, 1, 0));
    QelSSEMatrix frame =
        CameraToWorld(ToVector3(centre + towardsEye), ToVector3(centre), {0, 1, 0});

    const float upSlope = std::tan(QelDegToRad(kFieldOfView) / 2) * kFilled;
    const float sideSlope = upSlope * aspect;
    float distance = 0;
    for (int corner = 0; corner < 8; corner++) {
        const float4 offset =
            float4(corner & 1 ? box.xMax : box.xMin, corner & 2 ? box.yMax : box.yMin,
                   corner & 4 ? box.zMax : box.zMin, 1) -
            centre;
        const float side = std::fabs(Dot3(frame.columns[0], offset));
        const float up = std::fabs(Dot3(frame.columns[1], offset));
        const float nearer = Dot3(towardsEye, offset);
        distance = std::max(distance, nearer + std::max(side / sideSlope, up / upSlope));
    }
    frame.columns[3] = centre + towardsEye * distance;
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

    // One node for each use of a mesh or light, all below the root.
    fDisplayList.rootNode = AddNode(QelDLGroupNode, nullptr);
    fDisplayList.materials = fScene->matPropList;
    for (QelMesh* mesh = fScene->meshList; mesh; mesh = mesh->next)
        AddNode(QelDLGeometryNode, mesh);
    for (QelLight* light = fScene->lightList; light; light = light->next)
        AddNode(QelDLLightNode, light)->matrix = light->transform;
}

void ModelLayer::LoadTextures(const std::filesystem::path& folder) {
    for (QelMaterial* material : fScene->matPropList) {
        QelTextureMatProp& map = material->maps[QelDiffuseMap];
        if (!map.map[0]) continue;
        std::string name = map.map;
        std::replace(name.begin(), name.end(), '\\', '/');
        map.textureID = fTextures.Add(folder / name);
        if (map.textureID < 0) {
            std::fprintf(stderr, "%s can't be read\n", name.c_str());
            map.map[0] = 0;
            continue;
        }
        name.copy(map.textureName, sizeof map.textureName - 1);
        // Many files leave the colour black where a texture gives it.
        if (material->diffuse.x + material->diffuse.y + material->diffuse.z == 0)
            material->diffuse = {1, 1, 1};
    }
}

// A sun over the viewer's left shoulder that casts shadows, and a faint one from the right.
void ModelLayer::AddLights() {
    QelLight** lights = &fScene->lightList;
    QelAddInfiniteLight(lights, 0.45f, -0.7f, -0.75f, 1, 0.98f, 0.95f, false, 0.95f, 3);
    QelLight* fill =
        QelAddInfiniteLight(lights, -0.9f, -0.3f, -0.35f, 0.8f, 0.9f, 1, false, 0.35f, 0);
    if (fill) fill->isOn = 0; // without shadows
    fScene->ambientColor = {0.12f, 0.12f, 0.13f};
}

QelDLNode* ModelLayer::AddNode(QelDLNodeType type, void* data) {
    QelDLNode* node = &fNodes.emplace_back();
    node->nodetype = type;
    node->data = data;
    node->matrix = kUnmoved;
    node->timestamp = 1; // to be changed with the node
    if (node != fDisplayList.rootNode && fDisplayList.rootNode) {
        node->nextSibling = fDisplayList.rootNode->firstChild;
        fDisplayList.rootNode->firstChild = node;
    }
    return node;
}

void ModelLayer::FillRecord(RenderRecord* record, bool interactive) {
    record->data = &fSceneAddress;
    record->displayList = &fDisplayList;

    // Everything has a default, but the camera, the boxes and the shape of a pixel.
    QelRenderState& state = record->renderState;
    QelInitRenderState(&state);
    const QelImageSize& size = record->drawBuffer.sceneSize;
    const float aspect = static_cast<float>(size.width) / static_cast<float>(size.height);
    state.currentCameraPosition.position = FrameBox(fScene->globalBoundingBox, aspect);
    state.fieldOfView = kFieldOfView;
    state.pixelAspectRatio = 1;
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
