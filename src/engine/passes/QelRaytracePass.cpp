#include "engine/passes/QelRaytracePass.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "base/QelAssert.h"
#include "base/QelDumps.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelTemporarily.h"
#include "engine/pixels/QelFrameTarget.h"
#include "engine/plan/QelSideBySide.h"
#include "engine/plan/QelSideLook.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/cut/QelShownHalf.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelDisplayList.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"
#include "scene/print/QelPrintNoise.h"
#include "scene/settings/QelCrossSection.h"

namespace {

constexpr uint64_t kTracedStyles = k3DStyleFlat | k3DStyleSmooth | k3DStyleRayTraced |
                                   k3DStyleUnlitTexture | k3DStyleFaceIDs | k3DProjectScreenCoords |
                                   k3DStyleGeometryPreview;

// Where the eye of a view stands beside the main camera, and at which distance both agree. Without
// perspective they agree nowhere, which a distance of 0 says.
struct EyeOffset {
    float sideways;
    float convergence;
};

QelMatrix ToMatrix(const QelSSEMatrix& matrix) { return matrix; }

// How much the view is skewed: the eye's offset over the distance at which the views agree.
float GetSkew(const QelGLCamera& camera) {
    const QelSSEMatrix& projection = camera.GetProjectionMatrix();
    return camera.IsOrthographic() || projection[0] == 0 ? 0 : -projection[8] / projection[0];
}

EyeOffset GetEyeOffset(const QelGLCamera& camera, const QelRenderSettings& settings) {
    const QelGLCamera leftEye = camera.MakeOffsetViewCamera(-1, settings);
    const float sideways = (camera.GetModelViewMatrix() * leftEye.GetEyePosition()).x;
    const float skew = GetSkew(leftEye);
    return {sideways, skew == 0 ? 0 : sideways / skew};
}

std::vector<QelRaytraceStrip> MakeStrips(const QelGLCamera& camera,
                                         const QelRenderSettings& settings,
                                         const QelLenticularSettings& lens) {
    std::vector<QelRaytraceStrip> strips;
    for (int view = 0; view < 2; view++) {
        const float inOrder = QelViewNumber::FromLeft(view, 2).EyePosition();
        const float position = lens.reversed ? -inOrder : inOrder;
        const QelGLCamera eye = camera.MakeOffsetViewCamera(position, settings);
        strips.push_back(
            {ToMatrix(eye.GetCameraTransform()), position, lens.mirrorsEvenViews && view % 2 == 0});
    }
    return strips;
}

// Of a picture whose pixels show several views; none for other kinds.
std::vector<QelRaytraceEye> MakeEyes(const QelGLCamera& camera, const QelRenderSettings& settings,
                                     int count) {
    const uint32_t type = settings.stereoType;
    std::vector<QelRaytraceEye> eyes;
    if (type != k3DStereoAlioscopy && type != k3DStereoHorizontalInterlaced) return eyes;
    for (int index = 0; index < count; index++) {
        const QelGLCamera eye = QelMakeEyeCamera(camera, {index, count}, settings);
        eyes.push_back({ToMatrix(eye.GetCameraTransform()), GetSkew(eye)});
    }
    return eyes;
}

uint8_t StopAtOnce(uint32_t, uint32_t) { return 0; }

const QelMaterial* FindPreviewMaterial(const QelDisplayList& displayList) {
    for (const QelMaterial* material : displayList.materials) {
        if (!material) continue;
        for (const char* name : {"sphere", "sphere_recache"})
            if (!std::strncmp(material->name, name, sizeof material->name)) return material;
    }
    return nullptr;
}

bool CanBeTraced(const QelRenderSettings& settings) {
    return QelDrawsSurfaces(settings) && settings.projection == QEL_PROJECT_SCREEN &&
           (settings.face_style & kTracedStyles);
}

QelRaytraceRequest MakeRequest(const QelBoundRecord& bound, const QelGLView& view,
                               const QelRenderSettings& settings, QelDrawBuffer& target) {
    QelRaytraceRequest request{
        .scene = *bound.scene,
        .displayList = *bound.displayList,
        .settings = settings,
        .target = target,
        .renderState = *bound.state,
        .cameraToWorld = ToMatrix(view.camera->GetCameraTransform()),
    };
    if (bound.state->printPreview)
        request.volumeNoise = QelFindPrintNoise(bound.record->printSettings);
    request.printSettings = &bound.record->printSettings;
    request.ambientColor = bound.ambientColor;
    request.repairColors = bound.repairColors;
    return request;
}

} // namespace

void QelRaytracePass::Draw(const QelBoundRecord& bound, const QelFramePlan& plan,
                           const QelLayer& layer, QelDrawBuffer& target) {
    const QelGLView& view = layer.view;
    const QelRenderSettings& settings = *layer.settings;
    if (!QEL_ASSERT(CanBeTraced(settings), "ERROR: RAYTRACER's been handed an impossible mode!")) {
        return QelFillEmpty(target);
    }
    if (!bound.scene || !bound.displayList) QelRefuse("There is no scene to ray trace");

    const QelGLCamera& camera = *view.camera;
    QelRaytraceRequest request = MakeRequest(bound, view, settings, target);
    request.part = fPart.At(fPass);
    request.half = layer.half;
    request.groundPlane = bound.groundPlane;
    // Its faces would be called like the first of the model.
    request.showsGround = view.showsGround && settings.face_style != k3DStyleFaceIDs;
    request.inBetween = fInBetween;
    request.defaultLights =
        bound.state->printPreview ? fDefaultLights.ForPrintPreview() : fDefaultLights.ForScene();
    request.marksCut = layer.marksCut;
    if (view.cut) {
        const float4 plane = QelTransformPlane(*view.cut, camera.GetModelViewMatrix());
        request.clipPlane = QelVector4{plane.x, plane.y, plane.z, plane.w};
        request.otherSideIsSeen = !QelGetShownHalf(*bound.state);
    }

    std::vector<QelRaytraceStrip> strips;
    std::vector<QelRaytraceEye> eyes;
    const QelRenderSettings& current = bound.state->currentRenderSettings;
    if (view.number.count > 1) { // one of several views, through a camera of its own
        request.views.number = view.number;
        request.views.eyeOffset = GetSkew(camera);
        request.views.convergence = 1;
        request.views.share = view.share;
    } else if (current.stereoEnabled) {
        const EyeOffset eye = GetEyeOffset(camera, current);
        const bool sideBySide = plan.lens && plan.lens->sideBySide;
        if (sideBySide) strips = MakeStrips(camera, current, *plan.lens);
        eyes = MakeEyes(camera, current, plan.viewCount);
        request.views = {.allAtOnce = !sideBySide,
                         .anaglyph = current.stereoType == k3DStereoRedBlue,
                         .count = plan.viewCount,
                         .eyeOffset = sideBySide ? eye.sideways : std::fabs(eye.sideways),
                         .convergence = eye.convergence,
                         .sideBySide = strips,
                         .eyes = eyes};
    }

    if (!fTracer) fTracer = std::make_unique<QelRayTracer>();
    Trace(*fTracer, request, bound);
}

void QelRaytracePass::DrawMaterialPreview(const QelBoundRecord& bound, const QelGLView& view) {
    QelLogPrint("Rendering material preview #%d... **************************************\n",
                fPreviews++);
    const QelMaterial* material =
        bound.displayList ? FindPreviewMaterial(*bound.displayList) : nullptr;
    if (!bound.scene || !material) {
        QelLogPrint(
            "!!!!ERROR: material to preview is not found in material list, material "
            "preview bailing!!!\n");
        return;
    }
    if (!fPreviewTracer) fPreviewTracer = std::make_unique<QelMaterialPreviewRayTracer>();
    const bool recached = fPreviewTracer->SetPreviewMaterial(*material);
    QelLogPrint(recached ? "Material Preview Caching: Material will be recached!\n"
                         : "No Material Preview Caching: Material stays (no or minor material "
                           "changes).\n");

    QelRenderSettings& settings = bound.state->currentRenderSettings;
    const QelTemporarily<uint64_t> traced(settings.face_style, k3DStyleRayTraced);
    QelRaytraceRequest request = MakeRequest(bound, view, settings, bound.record->drawBuffer);
    request.defaultLights = fDefaultLights.ForScene();
    Trace(*fPreviewTracer, request, bound);
    QelLogPrint("Material preview done **************************************\n");
}

void QelRaytracePass::Trace(QelRayTracer& tracer, QelRaytraceRequest& request,
                            const QelBoundRecord& bound) {
    QelLogPrint("RAYTRACE!\n");
    QelPackRows(request.target);
    QelLogDrawBuffer("With drawbuffer: ", request.target);
    QelLogBoundingBox("Initial BBOX", bound.state->initialBoundingBox);
    QelLogBoundingBox("Scene BBOX", request.scene.globalBoundingBox);

    request.progress = fIsCancelled ? StopAtOnce : bound.record->progressFunction;
    const QelRect window = bound.state->viewRect;
    QelRaytraceResult result;
    {
        const QelTopDownRows topDown(request.target);
        result = tracer.DoRaytrace(request);
    }
    // The ray tracer tells there which picture its lines fit, but it is also the screen's part that
    // the host wants to be drawn.
    if (!bound.record->drawBuffer.pixels) bound.state->viewRect = window;
    if (result.status == QelRaytraceResult::Failed) throw qel_exception(result.error);
    if (result.status == QelRaytraceResult::Cancelled) {
        QelLogPrint(
            "!!! RAYTRACE_CANCELED! Raytrace Rendering returned FALSE, as if 'Cancel' "
            "button has been pressed.\n");
        bound.record->progressFunction = nullptr;
        fIsCancelled = true;
        return;
    }
    QelLogPrint("RAYTRACER done!\n");
    QelLogDrawBuffer("Result drawbuffer: ", request.target);
}

void QelRaytracePass::UpdateTexture(const QelBoundRecord& bound, const QelTextureKey& key) {
    QelLogPrint(" == Updating texture for the Raytracer... ==\n");
    if (!fTracer) fTracer = std::make_unique<QelRayTracer>(); // it may be hidden from now on
    if (bound.displayList)
        fTracer->UpdateTexture(key, bound.state->paintBuffer.tileRect, *bound.state,
                               *bound.displayList);
}

void QelRaytracePass::ReleaseTextures() {
    if (fTracer) fTracer->ReleaseTextures();
}

void QelRaytracePass::Release() {
    if (fTracer) fTracer->Release();
    if (fPreviewTracer) fPreviewTracer->ForceFullReload();
}
