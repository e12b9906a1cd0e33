#include "overlay/controls/QelScreen.h"

#include <cmath>

#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "records/controls/QelOverlayProjectionState.h"

namespace {

constexpr float kNearestW = 1e-8f;
constexpr float kSmallestShare = 1e-7f, kLargestShare = 5; // of the screen

} // namespace

QelScreen::QelScreen(const QelOverlayProjectionState& view)
    : toClip(view.modelviewProjection),
      fromClip(view.inverseModelviewProjection),
      left(static_cast<float>(view.viewport[0])),
      top(static_cast<float>(view.viewport[1])),
      width(static_cast<float>(view.viewport[2])),
      height(static_cast<float>(view.viewport[3])) {}

std::optional<float4> QelScreen::Project(const float4& point) const {
    const float4 clip = toClip * point;
    if (!(clip.w >= kNearestW)) return std::nullopt;
    const float4 projected = clip / float4(clip.w);
    if (!IsFinite(ToVector3(projected))) return std::nullopt;
    return projected;
}

float4 QelScreen::Unproject(const float4& point) const {
    const float4 world = fromClip * point;
    return world / float4(world.w);
}

QelVector2 QelScreen::PixelOf(const float4& place) const {
    return {left + (place.x + 1) / 2 * width, top + (place.y + 1) / 2 * height};
}

bool QelScreen::Shows(const float4& point) const {
    const std::optional<float4> p = Project(point);
    return p && std::fabs(p->x) < 1 && std::fabs(p->y) < 1 && std::fabs(p->z) < 1;
}

std::optional<QelSSEMatrix> QelGetConstantScreenSizeTransform(const QelScreen& screen,
                                                              const float4& point, float width,
                                                              float height,
                                                              const QelVector2& shift) {
    const auto isUsable = [](float share) {
        return share >= kSmallestShare && share <= kLargestShare;
    };
    const float x = width / screen.width, y = height / screen.height;
    if (!isUsable(x) || !isUsable(y)) return std::nullopt;
    const std::optional<float4> place = screen.Project(point);
    if (!place) return std::nullopt;
    return screen.fromClip * QelSSEMatrix::Translation(place->x, place->y, place->z) *
           QelSSEMatrix::Scaling(x, y, 1) * QelSSEMatrix::Translation(shift.x, shift.y, 0);
}

float WorldLengthOfScreenOffset(const QelScreen& screen, const float4& point, float pixels) {
    const std::optional<float4> place = screen.Project(point);
    if (!place) return 0;
    const float4 beside = screen.Unproject(*place + float4(pixels / screen.width, 0, 0, 0));
    return Length(beside - point);
}

QelVector2 QelDirectionOnScreen(const QelOverlayProjectionState& view, const float4& direction) {
    const QelScreen screen(view);
    const float4 seen = QelSSEMatrix(view.modelview) * direction;
    const float4 across = QelSSEMatrix(view.inverseModelview) * float4(seen.x, seen.y, 0, 0);
    const float4 clip = screen.toClip * across;
    const QelVector2 pixels = {clip.x * screen.width, clip.y * screen.height};
    const float length = std::hypot(pixels.x, pixels.y);
    if (!(length > 1e-5f)) return {0, -1}; // the first row of pixels is at the bottom
    return pixels * (1 / length);
}

QelVector2 QelDirectionOfPoint(const QelOverlayProjectionState& view, const float4& point) {
    const float4 camera = QelSSEMatrix(view.inverseModelview).columns[3];
    return QelDirectionOnScreen(view, Normalized(point - camera, 1e-30f));
}

float4 QelPointAtBorder(const QelScreen& screen, const QelVector2& direction, float margin) {
    const float halfWidth = std::fmax(screen.width / 2 - margin, 1.0f);
    const float halfHeight = std::fmax(screen.height / 2 - margin, 1.0f);
    const float steps =
        std::fmin(halfWidth / std::fabs(direction.x), halfHeight / std::fabs(direction.y));
    const QelVector2 pixels = direction * steps;
    return screen.Unproject(
        float4(2 * pixels.x / screen.width, 2 * pixels.y / screen.height, 0, 1));
}

float4 ClampAnchorToScreen(const QelOverlayProjectionState& view, const float4& point,
                           float margin) {
    const QelScreen screen(view);
    const std::optional<float4> place = screen.Project(point);
    if (place && std::fabs(place->z) < 1 && std::fabs(place->x) <= 1 - 2 * margin / screen.width &&
        std::fabs(place->y) <= 1 - 2 * margin / screen.height)
        return point;
    return QelPointAtBorder(screen, QelDirectionOfPoint(view, point), margin);
}
