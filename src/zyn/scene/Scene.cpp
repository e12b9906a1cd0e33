#include "zyn/scene/Scene.h"

#include <cstring>

#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/core/Trace.h"
#include "zyn/rayquery/TreeWalk.h"

namespace ZYN {

Scene::Scene() {
    for (Ref<BackgroundShader>& background : mpBackgrounds)
        background = Ref<BackgroundShader>(new ConstantColorBackground);
    addBoolParameter("Backface Culling", &mbBackfaceCulling);
    addBoolParameter("Clipping Plane", &mbClipping);
    addBoolParameter("Clip Only Direct View", &mbClipOnlyView);
    addBoolParameter("Without Triangles", &mbWithoutTriangles);
}

Scene::~Scene() {
    clearMeshLight(); // it may live on in a light collection
    leaveRoot();
    TracePrint("\tZYNLOG: Deleting mpRayQueryStruct...\n");
}

void Scene::setCamera(const Ref<ICamera>& camera) {
    mpCamera = Ref<Camera>(camera);
    if (mpCamera) mpCamera->markChanged();
}

Ref<ICamera> Scene::getCamera() const { return mpCamera; }

void Scene::setRoot(const Ref<IBaseGeometryInst>& root) {
    const Ref<BaseGeometryInst> instance(root);
    const Ref<RenderTree> node = instance ? instance->obtainNode() : nullptr;
    clearMeshLight();
    leaveRoot();
    mpRoot = instance;
    mpRootNode = node;
    if (node) node->setSceneRoot(true);
    mbMustBuild = true;
}

void Scene::leaveRoot() {
    mTree.clear();
    if (!mpRoot) return;
    mpRootNode->setSceneRoot(false);
    mpRoot->releaseNode(mpRootNode.get());
}

Ref<IBaseGeometryInst> Scene::getRoot() const { return mpRoot; }

void Scene::setLightCollection(const Ref<ILightCollection>& lights) {
    ensurePrimitiveCollection();
    if (mpPrimitives) mpPrimitives->setLightCollection(lights);
}

void Scene::setSecondLightCollection(const Ref<ILightCollection>& lights) {
    ensurePrimitiveCollection();
    if (mpPrimitives) mpPrimitives->setSecondLightCollection(lights);
}

void Scene::ensurePrimitiveCollection() {
    if (!mpPrimitives) mpPrimitives = Ref<PrimitiveCollection>(new PrimitiveCollection);
}

void Scene::setPrimitiveCollection(const Ref<IPrimitiveCollection>& primitives) {
    const Ref<PrimitiveCollection> collection(primitives);
    ZYN_QEL_ASSERT(collection, "The scene has no primitive collection");
    if (collection) mpPrimitives = collection;
}

void Scene::setClipper(const Ref<IClipper>& clipper) {
    mpClipper = Ref<Clipper>(clipper);
    if (mpClipper) mpClipper->markChanged();
}

Ref<IClipper> Scene::getClipper() const { return mpClipper; }

void Scene::setBackground0(const Ref<IBackgroundShader>& background) {
    mpBackgrounds[0] = Ref<BackgroundShader>(background);
}

Ref<IBackgroundShader> Scene::getBackground0() const { return mpBackgrounds[0]; }

void Scene::setBackground1(const Ref<IBackgroundShader>& background) {
    mpBackgrounds[1] = Ref<BackgroundShader>(background);
}

Ref<IBackgroundShader> Scene::getBackground1() const { return mpBackgrounds[1]; }

void Scene::setBackground2(const Ref<IBackgroundShader>& background) {
    mpBackgrounds[2] = Ref<BackgroundShader>(background);
}

Ref<IBackgroundShader> Scene::getBackground2() const { return mpBackgrounds[2]; }

void Scene::setMeshLight(const Ref<IMeshLight>& light) {
    clearMeshLight();
    mpEmissiveTriangles = dynamic_cast<EmissiveTriangles*>(light.get());
    mpMeshLight = mpEmissiveTriangles ? light : nullptr;
    mbMustBuild = true; // the new light knows no triangles yet
}

void Scene::enableCulling(uint32_t mask) {
    mnCullingMask |= mask;
    mbBackfaceCulling = true;
}

void Scene::disableCulling(uint32_t mask) {
    mbBackfaceCulling = false;
    mnCullingMask &= ~mask;
}

bool Scene::prepareCamera(int32_t width, int32_t height) {
    if (!mpCamera) {
        TracePrint("\tZYNLOG: Can't render, no camera on scene...\n");
        return false;
    }
    TracePrint("\tZYNLOG: Preparing Camera (%d x %d)\n", width, height);
    mpCamera->update(width, height);
    return true;
}

void Scene::prepareBackgrounds() {
    for (const Ref<BackgroundShader>& background : mpBackgrounds)
        if (background) background->prepare();
}

const RayQueryTree* Scene::prepareRayQuery() {
    TracePrint("\tZYNLOG: Preparing Ray Query structure...\n");
    if (!mpRoot) return nullptr;

    mpRootNode->refresh();
    if (isBuilt() && (!mpEmissiveTriangles || mpEmissiveTriangles->followEmission()))
        return mTree.get();
    mbMustBuild = true; // until all of it is there again

    // First what points into the meshes, because some are gone.
    clearMeshLight();
    mVolumes.clear();
    mGround.clear();
    if (!mTree.update(mpRootNode) || !fillMeshLight()) {
        mTree.clear();
        return nullptr;
    }
    mpRootNode->collectVolumes(&mVolumes);
    mpRootNode->collectGround(&mGround);
    mbOneSidedFaces = false;
    mpRootNode->visitMeshes([this](const Ref<TransformedTriMesh>& mesh) {
        mbOneSidedFaces |= mesh->hasOneSidedFaces();
    });
    mbMustBuild = false;
    mnBuildStamp = NextChangeStamp();
    return mTree.get();
}

// Asks the nodes after their refresh().
bool Scene::isBuilt() const {
    return mTree.get() && !mbMustBuild && !mpRootNode->isModifiedSince(mnBuildStamp) &&
           !mpRoot->isModifiedSince(mnBuildStamp) && !mpRootNode->hasSwitchedSince(mnBuildStamp) &&
           (!mpEmissiveTriangles || mpEmissiveTriangles->mpSceneTree == mTree.get());
}

bool Scene::fillMeshLight() {
    if (!mpEmissiveTriangles) return true;
    mpRootNode->addToMeshLight(mpEmissiveTriangles);
    mpEmissiveTriangles->setSceneBounds(mTree.get()->getBounds());
    mpEmissiveTriangles->mpSceneTree = mTree.get();
    return mpEmissiveTriangles->rebuildIfDirty();
}

void Scene::clearMeshLight() {
    if (!mpEmissiveTriangles) return;
    mpEmissiveTriangles->clear();
    mpEmissiveTriangles->mpSceneTree = nullptr;
}

float Scene::sumOccludedWeights(const float origin[3], int32_t count, const float direction[3],
                                int32_t stride, const float* weights) {
    // Clients ask many times in a row, and a look at every instance takes longer than a ray.
    const bool isUpToDate = mTree.get() && !mbMustBuild && mnLookedStamp == LastChangeStamp();
    const RayQueryTree* tree = isUpToDate ? mTree.get() : prepareRayQuery();
    mnLookedStamp = LastChangeStamp();
    if (!tree || count < 1) return 0;

    Ray ray({origin[0], origin[1], origin[2], 1}, {direction[0], direction[1], direction[2], 0});
    ray.mfTMin = 1e-6f;
    ray.mfTMax = 1e20f;
    if (!traceTreeAny<CULL_NONE>(*tree, ray)) return 0;

    float sum = 0;
    for (int32_t i = 0; i < count; ++i) {
        float weight;
        std::memcpy(&weight, reinterpret_cast<const char*>(weights) + int64_t(i) * stride,
                    sizeof weight);
        sum += weight;
    }
    return sum;
}

} // namespace ZYN
