#include "scene/camera/QelCameras.h"

#include <cmath>
#include <numbers>

#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

constexpr double kHalfFilmWidth = 18.0; // millimetres
constexpr double kHalfDegree = std::numbers::pi / 360.0;

} // namespace

QelCamera* QelCreateCamera() {
    auto* camera = QelTryAllocateZeroed<QelCamera>();
    if (!camera) return nullptr;
    camera->fieldOfView = 42.0f;
    camera->fovRatio = 1.0f;
    camera->hostScale = 1.0f;
    return camera;
}

float QelFocalLengthFromFOV(float fieldOfView, float width, float height) {
    const double degrees = width > height ? double(fieldOfView) * width / height : fieldOfView;
    return float(kHalfFilmWidth / std::tan(degrees * kHalfDegree));
}

float QelFOVFromFocalLength(float focalLength, float width, float height) {
    const double degrees = std::atan(kHalfFilmWidth / focalLength) / kHalfDegree;
    return float(width > height ? degrees * height / width : degrees);
}

QelPositionRecord QelPositionRecordTurnAround(const QelPositionRecord& position) {
    return ToPosition(ToMatrix(position) * Scaling({-1, 1, -1}));
}
