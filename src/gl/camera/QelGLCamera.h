// The camera that every picture is taken with: where it stands, how much it sees, and which part of
// the image is drawn now. Setting one up and asking it needs no OpenGL; only LoadProjection() does.
// Copies are cameras of their own.
//
//     QelGLCamera camera;
//     camera.SetViewParameters(drawBuffer);
//     camera.SetFromRenderState(QelCameraSetup(scene, renderState));
//
// Points are column vectors, and eye space has the camera at its origin, looking along -z.
#pragma once

#include <optional>

#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelFrustum.h"
#include "records/QelBoundingBox9.h"
#include "records/QelDrawBuffer.h"
#include "records/QelObjectPlacement.h"
#include "scene/contents/QelSceneBounds.h"

class QelDepthInView;
struct QelRenderSettings;
struct QelRenderState;
struct QelScene;

// What a camera is made from. Some passes change a value before the camera gets it.
struct QelCameraSetup {
    QelCameraSetup(const QelScene& scene, const QelRenderState& state);

    const QelScene* scene;
    QelPositionBlock cameraPosition;
    QelObjectPlacement objectPlacement;
    bool orthographic;
    float orthographicScale;      // height of the view in scene units
    float fieldOfView;            // degrees, from top to bottom
    float pixelAspectRatio;       // width of a pixel over its height
    QelBoundingBox9 sceneBox;     // has to lie between the clip planes
    QelBoundingBox9 referenceBox; // the ground lies around this one
    bool groundInView = false;    // the ground has to lie between the clip planes too
};

// Distances from the eye, in scene units.
using QelDepthRange = QelSceneDepth;

// What a projection shows.
enum class QelViewPart {
    kTile,                   // the tile that is drawn now, the first row of pixels at the bottom
    kTileWithoutStripOffset, // the same, counted from the strip's own first column
    kWholeView,              // everything, upright
};

// Where a point is given. Objects stand in the world by the object transform, which the main camera
// doesn't have.
enum class QelCameraSpace { kEye, kWorld, kObject };

class QelGLCamera {
public:
    // ---- Which pixels

    // Takes the image, the tile and the render area from the buffer. The tile grows by the padding.
    void SetViewParameters(const QelDrawBuffer& drawBuffer, const QelRect& padding = {});
    void SetBase3DLayerSize(const QelImageSize& size);
    void SetTileRect(const QelRect& tile);

    QelImageSize GetBase3DLayerSize() const { return fLayerSize; }
    QelRect GetTileRect() const { return fTileRect; }
    // The render area; the tile when the host named none.
    QelRect GetViewRect() const;
    // The tile in fractions of the view: x0, y0, x1, y1, with y from the bottom up.
    float4 GetTileFractions(QelViewPart part = QelViewPart::kTile) const;

    // An image of several views holds them side by side. Narrows the tile to its part in one of
    // them, counted in that view's own columns. Nothing, and the tile as it was, when it has none.
    struct Strip {
        int32_t width;    // of each view
        int32_t gap;      // between two views
        int32_t left;     // first column of the first view
        bool mirrored;    // columns run from right to left
        float layerScale; // from the image's columns to those of a view
    };
    struct StripColumns {
        int32_t tileBegin; // where the view begins in the tile
        int32_t count;
    };
    std::optional<StripColumns> RestrictTileToViewStrip(int viewIndex, const Strip& strip);
    float GetLayerScale() const { return fLayerScale; }

    // ---- Where it stands

    // The object transform counts for the clip planes: set it first. Returns whether the camera or
    // the object has moved since the last call.
    bool SetFromRenderState(const QelCameraSetup& setup);
    bool CameraInputsChanged(const QelCameraSetup& setup) const;

    // Places the object about the middle of the box. Without a usable box it stays where it is.
    void SetObjectTransform(const QelObjectPlacement& placement, const QelBoundingBox9& box);
    void ClearObjectTransform() { fObjectTransform = QelSSEMatrix::Identity(); }

    // Rolls the picture about the view axis.
    void SetViewRotation(float degrees);

    // Moves the clip planes to where the picture begins and, if it is farther away, ends.
    void FitDepth(const QelDepthInView& seen);

    // The camera of one of several views: 1 is the rightmost, -1 the leftmost. What lies at the
    // settings' convergence distance is at the same place in all of them.
    QelGLCamera MakeOffsetViewCamera(float viewFactor, const QelRenderSettings& settings,
                                     float aspectFactor = 1) const;

    // A camera that stands `offset` further along its own x axis, turned about its y axis there.
    QelGLCamera MakeRotatedCopy(float radians, float offset) const; // for clients

    // False when the numbers that it was made from give no picture.
    bool SeesSpace() const { return fSeesSpace; }

    bool IsOrthographic() const { return fOrthographic; }
    float GetFieldOfView() const { return fFieldOfView; }
    const QelDepthRange& GetClipRange() const { return fClipRange; }
    const QelDepthRange& GetSceneRange() const { return fSceneRange; } // without the ground
    float GetDepthAtFraction(float fraction) const; // 0 is the scene's near end, 1 its far end
    float GetPixelHeight(float distance) const;     // in scene units
    float4 GetEyePosition() const;
    float4 GetViewDirection(QelCameraSpace space = QelCameraSpace::kWorld) const; // for clients

    // ---- Matrices

    const QelSSEMatrix& GetModelViewMatrix() const { return fView; } // from the world to the eye
    const QelSSEMatrix& GetCameraTransform() const { return fEyeToWorld; } // and back
    const QelSSEMatrix& GetObjectTransform() const { return fObjectTransform; }
    const QelSSEMatrix& GetProjectionMatrix() const { return fProjection; } // of the whole view
    QelSSEMatrix GetProjectionMatrix(QelViewPart part) const;
    QelSSEMatrix GetMVPMatrix() const { return fProjection * fView; }
    // Turns the eye's directions into the world's. For clients.
    QelSSEMatrix GetInverseRotation() const;

    // Looks up an environment that is turned by `orientation`, or that stands upright in the scene.
    QelSSEMatrix GetReflectionTextureMatrix(const QelSSEMatrix& orientation) const;
    QelSSEMatrix GetTextureMatrix() const;

    // From the whole view, with x, y (from the bottom up) and depth from 0 to 1, back to a point.
    // Nothing when the camera sees no space.
    std::optional<QelSSEMatrix> GetNormalizedUnprojectionMatrix(QelCameraSpace space) const;

    // ---- Points

    // Where a point lies in the image: x and y in pixels from the top left corner, the depth from 0
    // to 1 in z, and in w the distance along the view axis (1 in an orthographic view).
    float4 ProjectPoint(const QelVector3& point,
                        QelCameraSpace space = QelCameraSpace::kWorld) const;

    // The point of the world at a fraction of what `part` shows, at a depth from 0 to 1. The origin
    // when the camera sees no space.
    float4 UnprojectViewportPoint(float x, float y, float depth,
                                  QelViewPart part = QelViewPart::kTile) const;

    // What the camera can see, in the world. Nothing when that is no space.
    std::optional<QelFrustum> BuildFrustum(QelViewPart part = QelViewPart::kWholeView) const;

    // ---- OpenGL

    // Loads the projection and the view, clears the texture matrix, and leaves OpenGL at the
    // model-view matrix. Objects multiply their own transforms in.
    void LoadProjection(QelViewPart part = QelViewPart::kTile) const;

    // Points and lines of a picture that is drawn larger than it will be shown grow with it.
    void SetScaleFactor(float factor) { fScaleFactor = factor; }
    float GetScaleFactor() const { return fScaleFactor; }

private:
    // The window of the near plane that a projection shows.
    struct Bounds {
        float left, right, bottom, top;
    };
    Bounds ViewBounds() const;
    std::optional<QelSSEMatrix> Projection(const Bounds& bounds) const;
    QelSSEMatrix ToEye(QelCameraSpace space) const;
    void UpdateMatrices();

    QelImageSize fLayerSize = {0, 0};
    QelRect fTileRect = {0, 0, 0, 0};
    QelRect fViewRect = {0, 0, 0, 0};
    int32_t fStripOffset = 0;
    float fLayerScale = 1;
    float fScaleFactor = 1;

    QelPositionBlock fCameraPositionInput = {};
    QelPositionBlock fObjectPositionInput = {};
    bool fOrthographic = true;
    float fFieldOfView = 40;
    float fOrthographicScale = 150;
    float fPixelAspectRatio = 1;
    uint32_t fSceneUpAxis = 0;
    QelDepthRange fClipRange = {-1, 100, 0, 0}, fSceneRange = {-1, 100, 0, 0};

    // How far the eye stands beside the centre of a stereo pair, over the distance at which the
    // views agree. 0 for a camera on its own.
    float fSkew = 0;

    QelSSEMatrix fCameraTransform = QelSSEMatrix::Identity(); // without the view rotation
    QelSSEMatrix fViewRotation = QelSSEMatrix::Identity();
    QelSSEMatrix fObjectTransform = QelSSEMatrix::Identity();

    // Follow from the above.
    QelSSEMatrix fView = QelSSEMatrix::Identity();
    QelSSEMatrix fEyeToWorld = QelSSEMatrix::Identity();
    QelSSEMatrix fProjection = QelSSEMatrix::Identity();
    bool fSeesSpace = false;
};
