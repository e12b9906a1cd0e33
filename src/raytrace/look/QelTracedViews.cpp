#include "raytrace/look/QelTracedViews.h"

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelRectangle.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDrawBuffer.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/frame/QelPixelViews.h"
#include "scene/settings/QelRenderTiles.h"

namespace {

constexpr float kFar = 1000;

struct Window {
    float left, right, bottom, top;
};

// How far the window stands from the eye. The host's scenes have no unit, and nothing in front of
// the window is seen: a tiny scene has it closer.
float NearDistance(const QelRaytraceRequest& request) {
    constexpr float kNear = 0.001f;
    const float size = QelTracedSceneSize(request);
    return size > 0 ? kNear * std::min(size, 1.0f) : kNear;
}

// Without perspective one also sees what lies behind the eye.
float ParallelStart(const QelTracedView& view, const QelRaytraceRequest& request) {
    const QelBoundingBox9& box = request.scene.globalBoundingBox;
    const QelVector3 centre = {(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2,
                               (box.zMin + box.zMax) / 2};
    const float distance = Length(TranslationOf(view.cameraToWorld) - centre) + Length(Extent(box));
    return std::isfinite(distance) ? -distance : NearDistance(request);
}

// What the whole image shows at the near distance.
Window WholeWindow(const QelTracedView& view, const QelRaytraceRequest& request) {
    const float near = NearDistance(request);
    const QelRenderState& state = request.renderState;
    const QelImageSize& size = request.target.sceneSize;
    const float height = state.orthographic
                             ? state.orthographicScale
                             : 2 * std::tan(QelDegToRad(state.fieldOfView / 2)) * near;
    const float aspect = float(size.width) / size.height * view.widthShare;
    const float halfWidth = height * aspect * state.pixelAspectRatio / 2;

    // An eye beside the middle looks at the same plane as the others.
    const bool skewed = !view.mixedViews && view.convergence > 0;
    const float skew = skewed ? view.eyeOffset * near / view.convergence : 0;
    Window window = {-halfWidth - skew, halfWidth - skew, -height / 2, height / 2};
    if (view.mirrored) std::swap(window.left, window.right);
    return window;
}

// The canvas's part of it. Rows of the image run downwards.
Window CanvasWindow(const Window& whole, const QelDrawBuffer& target) {
    const QelRect& canvas = target.allTileRect;
    const auto across = [&](int32_t column) {
        return std::lerp(whole.left, whole.right, float(column) / target.sceneSize.width);
    };
    const auto up = [&](int32_t row) {
        return std::lerp(whole.top, whole.bottom, float(row) / target.sceneSize.height);
    };
    return {across(canvas.left), across(canvas.right), up(canvas.bottom), up(canvas.top)};
}

// Changes the kind of camera if need be.
template <class Camera>
ZYN::Ref<Camera> Become(const char* className, ZYN::IContext& context,
                        ZYN::Ref<ZYN::ICamera>* current) {
    ZYN::Ref<Camera> camera(*current);
    if (camera) return camera;
    camera = QelMade(ZYN::Ref<Camera>(context.createCamera(className)));
    *current = camera;
    return camera;
}

// Of a picture that shows several views.
void SetViews(const QelTracedView& view, const QelRaytraceRequest& request, ZYN::ICamera* camera) {
    const bool mixes = view.mixedViews > 0;
    camera->setParameter("Parallax", mixes ? 2 * view.eyeOffset : 0);
    camera->setParameter("Render anaglyph stereo", mixes && request.views.anaglyph);
    camera->setParameter("Horizontal Views", mixes ? view.mixedViews : 1);
    camera->setParameter("Current Horizontal View", view.number);
}

void SetUpPerspective(const Window& window, const QelTracedView& view,
                      const QelRaytraceRequest& request, ZYN::IPerspectiveCamera* camera) {
    // The image's first row is at the top, the ray tracer's at the bottom: the window stands on its
    // head.
    camera->set(window.left, window.right, window.top, window.bottom, NearDistance(request), kFar,
                0, 0);
    const QelRenderState& state = request.renderState;
    camera->setParameter("Focal Blur", state.focalBlur);
    if (view.mixedViews > 0 && view.eyeOffset != 0)
        camera->setParameter("Focus Distance", view.convergence);
    else if (state.focalBlur != 0)
        camera->setParameter("Focus Distance", state.focusDepth);
    camera->setParameter("Anaglyph stereo scheme", 0);
}

// Nothing when the tile doesn't meet the strip of view `index`.
std::optional<QelTracedView> PlanStrip(const QelRaytraceRequest& request, int index) {
    const QelRaytraceStrip& strip = request.views.sideBySide[index];
    const QelRect& canvas = request.target.allTileRect;
    const QelRect& tile = request.target.tileRect;
    const int count = int(request.views.sideBySide.size());

    const QelTileBand band =
        QelRenderStateGetTileBand(index, count, request.renderState, request.target);
    const int32_t left = std::max(band.start, canvas.left);
    const int32_t right = std::min(band.end, canvas.right);
    QelTracedView view;
    view.place = ZYN::IRect2D::fromEdges(left, canvas.top, right, canvas.bottom);
    view.wanted = view.place->intersect(
        ZYN::IRect2D::fromEdges(tile.left, tile.top, tile.right, tile.bottom));
    if (view.wanted.isEmpty()) return {};
    view.place = view.place->movedBy(-canvas.left, -canvas.top);
    view.wanted = view.wanted.movedBy(-canvas.left, -canvas.top);

    const float width = float(WidthOf(canvas));
    const float gap = request.renderState.currentRenderSettings.sideBySideGap;
    view.cameraToWorld = strip.cameraToWorld;
    view.eyeOffset = strip.position * std::abs(request.views.eyeOffset);
    view.convergence = request.views.convergence;
    view.mirrored = strip.mirrored;
    view.number = index;
    view.widthShare = (width - gap) / width / count;
    return view;
}

QelTracedView PlanEyes(const QelRaytraceRequest& request, int color) {
    QelTracedView view;
    for (const QelRaytraceEye& eye : request.views.eyes) {
        view.eyes.emplace_back();
        view.eyes.back().cameraToWorld = eye.cameraToWorld;
        view.eyes.back().eyeOffset = eye.skew;
        view.eyes.back().convergence = 1;
    }
    const int left = request.target.allTileRect.left % kAlioscopyViews;
    for (int i = 0; i < int(view.pattern.size()); ++i) {
        const int x = i % 8, y = i / 8;
        view.pattern[size_t(i)] =
            uint8_t(QelAreTracedColorsApart(request) ? QelGetViewOfColor(left + x, y, color)
                                                     : QelGetViewOfRow(y));
    }
    return view;
}

} // namespace

bool QelAreTracedColorsApart(const QelRaytraceRequest& request) {
    return request.views.eyes.size() == kAlioscopyViews;
}

int QelCountTracedViews(const QelRaytraceRequest& request) {
    const QelRaytraceViews& views = request.views;
    if (!views.eyes.empty()) return int(views.eyes.size());
    if (!views.sideBySide.empty()) return int(views.sideBySide.size());
    if (!views.allAtOnce) return 1;
    if (views.count > 1 && views.eyeOffset > 0) return views.count;
    return views.anaglyph ? 2 : 1;
}

std::vector<QelTracedView> QelPlanTracedViews(const QelRaytraceRequest& request, int color) {
    if (!request.views.eyes.empty()) return {PlanEyes(request, color)};
    std::vector<QelTracedView> views;
    if (request.views.sideBySide.empty()) {
        QelTracedView view;
        view.cameraToWorld = request.cameraToWorld;
        view.eyeOffset = request.views.eyeOffset;
        view.convergence = request.views.convergence;
        if (request.views.allAtOnce) view.mixedViews = QelCountTracedViews(request);
        views.push_back(view);
        return views;
    }
    for (size_t i = 0; i < request.views.sideBySide.size(); ++i) {
        if (const auto view = PlanStrip(request, int(i))) views.push_back(*view);
    }
    return views;
}

void QelTracedCamera::Aim(const QelTracedView& view, const QelRaytraceRequest& request,
                          ZYN::IScene* scene) {
    const QelImageSize& size = request.target.sceneSize;
    if (size.width < 1 || size.height < 1) return;
    QelLogPrint("\tZYN: Setting camera up...\n");
    fEyes.resize(std::max<size_t>(view.eyes.size(), 1));
    if (view.eyes.empty()) {
        Aim(view, request, &fEyes.front());
        return scene->setCamera(fEyes.front().camera);
    }
    std::vector<ZYN::Ref<ZYN::ICamera>> cameras;
    for (size_t i = 0; i < view.eyes.size(); ++i) {
        Aim(view.eyes[i], request, &fEyes[i]);
        cameras.push_back(fEyes[i].camera);
    }
    if (!fMixed) fMixed = QelMade(ZYN::CreateMixedCamera());
    fMixed->setViews(cameras, view.pattern);
    scene->setCamera(fMixed);
}

void QelTracedCamera::Aim(const QelTracedView& view, const QelRaytraceRequest& request,
                          Eye* eye) const {
    const Window window = CanvasWindow(WholeWindow(view, request), request.target);
    if (request.renderState.orthographic) {
        const auto camera =
            Become<ZYN::IOrthographicCamera>("OrthographicCamera", *fContext, &eye->camera);
        camera->set(window.left, window.right, window.top, window.bottom,
                    ParallelStart(view, request), kFar);
    } else {
        const auto camera =
            Become<ZYN::IPerspectiveCamera>("PerspectiveCamera", *fContext, &eye->camera);
        SetUpPerspective(window, view, request, camera.get());
    }
    SetViews(view, request, eye->camera.get());
    if (!eye->place)
        eye->place = QelMade(
            ZYN::Ref<ZYN::IConstTransformer>(fContext->createTransformer("ConstTransformer")));
    eye->place->setMatrix(view.cameraToWorld.m, false);
    eye->camera->setTransformer(eye->place);
}
