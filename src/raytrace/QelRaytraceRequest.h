// What the engine asks the ray tracer to render, and the result.
#pragma once

#include <optional>
#include <span>

#include "records/QelHostFunctions.h"
#include "records/QelTypes.h"
#include "records/engine/QelErrorCode.h"
#include "records/previews/QelVolumeNoiseDisplay.h"
#include "scene/frame/QelRenderShare.h"
#include "scene/frame/QelViewNumber.h"

struct QelDisplayList;
struct QelDrawBuffer;
struct QelLight;
struct QelMesh;
struct QelPrintSettings;
struct QelRenderSettings;
struct QelRenderState;
struct QelScene;
class QelInBetweenPixels;

// One of several views that stand side by side, from left to right in the picture.
struct QelRaytraceStrip {
    QelMatrix cameraToWorld;
    float position; // of the eye: -1 is the leftmost, 1 the rightmost
    bool mirrored;
};

// One of several views that share the pixels of a picture, as QelPixelViews.h tells.
struct QelRaytraceEye {
    QelMatrix cameraToWorld;
    float skew; // the eye's offset over the distance at which the views agree
};

// Several views of the scene in one picture. Without stereo everything keeps its default.
struct QelRaytraceViews {
    bool allAtOnce = false;    // the ray tracer's camera mixes the views
    bool anaglyph = false;     // red and blue
    int count = 1;             // of a lenticular picture
    QelViewNumber number = {}; // when the caller puts several views together
    float eyeOffset = 0;
    float convergence = 0;
    std::span<const QelRaytraceStrip> sideBySide = {};
    QelRenderShare share = {};                 // when the engine mixes them
    std::span<const QelRaytraceEye> eyes = {}; // from the right; two take turns by rows, eight by
                                               // colours
};

struct QelRaytraceRequest {
    QelScene& scene;
    const QelDisplayList& displayList;
    const QelRenderSettings& settings;
    // `tileRect` tells the part of the canvas `allTileRect` to render. `channelPositions` is
    // written, and `rowBytes` when its rows are too short for 32-bit pixels, which become 8-bit
    // ones then. Without `pixels` the picture stays in the ray tracer.
    QelDrawBuffer& target;
    QelRenderState& renderState; // receives the tile statistics
    QelMatrix cameraToWorld;
    std::optional<QelVector4> clipPlane = {}; // in world space; its positive side stays
    bool otherSideIsSeen = false; // in the same picture: it throws shadows and is mirrored
    bool marksCut = false;        // by its plane and outline, where the host wants them
    // The halves of a cut scene that look different are traced one by one, as pictures of their
    // own.
    QelRenderShare half = {};
    // Of a picture that is rendered in parts, each with a tile of its own or a further pass.
    QelRenderShare part = {};
    QelRaytraceViews views = {};
    QelProgressFunction progress = nullptr;  // asked in final quality only
    const QelMesh* groundPlane = nullptr;    // the engine's own
    bool showsGround = true;                 // in this half
    const QelLight* defaultLights = nullptr; // a list; lights a 3D print preview
    QelVolumeNoiseDisplay volumeNoise = {};  // of a printed surface
    const QelPrintSettings* printSettings = nullptr;
    std::span<const QelVector4> repairColors = {}; // of repaired faces, one for each kind of repair
    QelVector3 ambientColor = {0, 0, 0};
    QelInBetweenPixels* inBetween = nullptr; // for backgrounds of several views
};

struct QelRaytraceResult {
    enum Status { Done, Cancelled, Failed };
    Status status = Done;
    // Of a failure: QEL_ERROR_MEMORY, QEL_ERROR_BAD_DATA, or QEL_ERROR_RENDER_ABORTED otherwise.
    QelErrorCode error = QEL_ERROR_NONE;
};
