// How a scene is to look, worked out from the host's records before it is built.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>

#include "math/float4.h"
#include "records/QelTypes.h"

struct QelRaytraceRequest;
struct QelRenderSettings;

// What reaches the scene as parameters.
struct QelTracedLook {
    bool faceIDs = false; // in place of colours
    bool printPreview = false;
    bool previewMaterials = false;
    bool repairs = false;   // faces tell by their colour how they were repaired
    bool toolPaths = false; // of the 3D printer, in place of the meshes
};

QelTracedLook QelDescribeLook(const QelRaytraceRequest& request);

// What the scene consists of beside the meshes: other contents need another scene.
struct QelTracedContents {
    bool meshes = false;
    bool faceIDs = false; // the faces know their ids, not what was repaired
    bool toolPaths = false;
    uint32_t visibleTools = 0; // one bit for each kind of extrusion; 0 without tool paths
    int32_t materials = 0;

    bool operator==(const QelTracedContents&) const = default;
};

// What a half shows of the meshes; a cut scene has them for both.
enum class QelShownMeshes {
    None,
    AsCover, // they aren't drawn, but hide the edges and points behind them
    All,
};
QelShownMeshes QelDescribeShownMeshes(const QelRenderSettings& settings);

// Faces that know their ids, as `before` may say, keep them until their repairs are to be seen.
QelTracedContents QelDescribeContents(const QelRaytraceRequest& request,
                                      const QelTracedContents& before);

// From corner to corner of the scene as it was first loaded.
float QelTracedSceneSize(const QelRaytraceRequest& request);

// How large a pixel is at some place of the scene.
class QelTracedPixelSize {
public:
    explicit QelTracedPixelSize(const QelRaytraceRequest& request);

    // In scene units; 0 behind the eye.
    float At(const float4& point) const { return std::max(DepthOf(point), 0.0f) * fSize; }

    // How far the point lies in front of the eye; 1 everywhere without perspective.
    float DepthOf(const float4& point) const;

    // A unit vector.
    float4 TowardsEye(const float4& point) const;

    // The eye's place with w = 1, or without perspective the direction towards it with w = 0.
    float4 Eye() const { return fEye; }

    bool operator==(const QelTracedPixelSize& other) const;

private:
    float4 fEye;
    float4 fBack; // the camera looks against it
    float fSize;  // at distance 1, or anywhere without perspective
};

// For widths and angles: ignores changes that nobody would see.
struct QelTracedSize {
    float value = 0;
    bool operator==(const QelTracedSize& other) const {
        return std::abs(value - other.value) <= 1e-6f;
    }
};

// How edges or points are drawn; nothing is set when they aren't.
struct QelTracedLineStyle {
    bool on = false;
    uint64_t style = 0; // QelRenderStyle
    QelTracedSize size;
    QelTracedSize creaseAngle;
    bool inPixels = false;                       // `size`, which is in scene units otherwise
    std::optional<QelTracedPixelSize> view = {}; // set when they are drawn
    std::array<float, 6> box = {};               // of the scene, when its box is drawn

    bool operator==(const QelTracedLineStyle&) const = default;
};

// The marks of a cut that nobody but the ray tracer draws.
struct QelTracedCutMarks {
    std::optional<std::array<QelVector3, 4>> sheet; // the corners of its plane
    bool isCulled = false;                          // the sheet needs a face for each side
    QelTracedLineStyle outline;                     // where the plane meets the meshes
    QelVector4 plane = {0, 0, 0, 0};                // of the outline

    bool operator==(const QelTracedCutMarks& other) const;
};

QelTracedCutMarks QelDescribeCutMarks(const QelRaytraceRequest& request);
QelTracedLineStyle QelDescribeEdges(const QelRaytraceRequest& request);
QelTracedLineStyle QelDescribePoints(const QelRaytraceRequest& request);
