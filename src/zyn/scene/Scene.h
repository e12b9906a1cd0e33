#pragma once

#include <memory>
#include <span>
#include <vector>

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/cameras/Camera.h"
#include "zyn/geometry/EmissiveTriangles.h"
#include "zyn/instances/BaseGeometryInst.h"
#include "zyn/rayquery/Clipper.h"
#include "zyn/rayquery/GroundPlane.h"
#include "zyn/scene/IScene.h"
#include "zyn/scene/PrimitiveCollection.h"
#include "zyn/scene/SceneTree.h"

namespace ZYN {

// A new scene has constant backgrounds and no mesh light; the context adds one.
class Scene : public virtual IScene, public ParameterCollection, public LibraryAllocated {
public:
    // Registers "Backface Culling", "Clipping Plane", "Clip Only Direct View" and "Without
    // Triangles".
    Scene();
    ~Scene() override;

    void setCamera(const Ref<ICamera>& camera) override;
    Ref<ICamera> getCamera() const override;
    void setRoot(const Ref<IBaseGeometryInst>& root) override;
    void setLightCollection(const Ref<ILightCollection>& lights) override;
    void setSecondLightCollection(const Ref<ILightCollection>& lights) override;
    Ref<IBaseGeometryInst> getRoot() const override;
    void ensurePrimitiveCollection() override;
    void ensurePrimitiveCollection(const std::string&) override { ensurePrimitiveCollection(); }
    void setPrimitiveCollection(const Ref<IPrimitiveCollection>& primitives) override;
    void setClipper(const Ref<IClipper>& clipper) override;
    Ref<IClipper> getClipper() const override;
    void setClipping(bool on) override { mbClipping = on; }
    void setBackground0(const Ref<IBackgroundShader>& background) override;
    Ref<IBackgroundShader> getBackground0() const override;
    void setBackground1(const Ref<IBackgroundShader>& background) override;
    Ref<IBackgroundShader> getBackground1() const override;
    void setBackground2(const Ref<IBackgroundShader>& background) override;
    Ref<IBackgroundShader> getBackground2() const override;
    Ref<IMeshLight> getMeshLight() const override { return mpMeshLight; }
    void setMeshLight(const Ref<IMeshLight>& light) override;
    void enableCulling(uint32_t mask) override;
    void disableCulling(uint32_t mask) override;
    bool isCulling() const override { return mbBackfaceCulling; }
    float sumOccludedWeights(const float origin[3], int32_t count, const float direction[3],
                             int32_t stride, const float* weights) override;
    void setRayEpsilon(float epsilon) override { mfRayEpsilon = epsilon; }
    float getRayEpsilon() const override { return mfRayEpsilon; }

    // Called once before a render, with the size of the whole frame. False without a camera.
    bool prepareCamera(int32_t width, int32_t height);
    void prepareBackgrounds();

    // The tree over all triangles, rebuilt if something changed. Null without a root or if the
    // build failed. Called on one thread before the render threads start.
    const RayQueryTree* prepareRayQuery();

    // The meshes with a volume. Valid after prepareRayQuery, until anything changes.
    std::span<const TransformedGeometry* const> getVolumes() const { return mVolumes; }

    const GroundPlane& getGround() const { return mGround; } // likewise

    // The objects that a render context uses for a frame, without counting.
    Camera* getActiveCamera() const { return mpCamera.get(); }
    // Whether there is a root to look at. A client may leave it out of a picture for a while.
    bool hasRoot() const { return mpRoot && !mbWithoutTriangles; }
    const BackgroundShader* getBackground(int index) const { return mpBackgrounds[index].get(); }
    const PrimitiveCollection* getPrimitiveCollection() const { return mpPrimitives.get(); }

    bool getClipping() const { return mbClipping; }

    // Null while clipping is off.
    const Clipper* getActiveClipper() const { return mbClipping ? mpClipper.get() : nullptr; }

    // Whether the other side is in the picture too, drawn by the client: it still throws shadows
    // and is mirrored.
    bool clipsOnlyView() const { return mbClipOnlyView; }

    bool hasOneSidedFaces() const { return mbOneSidedFaces; } // without them rays needn't ask

    double getSecondEpsilon() const { return mfSecondEpsilon; }

private:
    void leaveRoot();
    bool isBuilt() const;
    bool fillMeshLight(); // false when there is no memory
    void clearMeshLight();

    Ref<Camera> mpCamera;
    Ref<BaseGeometryInst> mpRoot;
    Ref<RenderTree> mpRootNode; // the root's place in this scene, whatever groups it stands in
    Ref<BackgroundShader> mpBackgrounds[3];
    Ref<Clipper> mpClipper;
    Ref<IMeshLight> mpMeshLight;
    EmissiveTriangles* mpEmissiveTriangles = nullptr; // the same object
    SceneTree mTree;
    std::vector<const TransformedGeometry*> mVolumes;
    GroundPlane mGround;
    Ref<PrimitiveCollection> mpPrimitives;
    uint32_t mnCullingMask = 0;
    uint32_t mnBuildStamp = 0;  // when the tree was last built
    uint32_t mnLookedStamp = 0; // when sumOccludedWeights() last looked for changes
    bool mbBackfaceCulling = false;
    bool mbClipping = false;
    bool mbClipOnlyView = false;
    bool mbOneSidedFaces = false;
    bool mbWithoutTriangles = false;
    bool mbMustBuild = false;
    float mfRayEpsilon = 1e-5f;
    float mfSecondEpsilon = 1e-5f;
};

} // namespace ZYN
