#include "scene/settings/QelRenderStateCamera.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/camera/QelCameras.h"

namespace {

constexpr float kLargestCameraValue = 1e12f;

constexpr struct {
    float QelPositionRecord::*value;
    const char* name;
} kCameraValues[] = {
    {&QelPositionRecord::x, "X position"},   {&QelPositionRecord::y, "Y position"},
    {&QelPositionRecord::z, "Z position"},   {&QelPositionRecord::xAngle, "X Angle"},
    {&QelPositionRecord::yAngle, "Y Angle"}, {&QelPositionRecord::zAngle, "Z Angle"},
};

} // namespace

void QelRenderStateFrameBoundingBox(const QelBoundingBox9& box, QelRenderState* state,
                                    bool fromAbove, float distance, float fieldOfView) {
    distance *= Length(Extent(box));
    QelPositionRecord& camera = state->currentCameraPosition.position;
    camera = {box.xCentre, box.yCentre, box.zCentre, 0, 0, 0};
    if (fromAbove) {
        camera.y -= distance;
        camera.xAngle = -90;
    } else {
        camera.z += distance;
    }
    state->fieldOfView = fieldOfView;
    state->orthographicScale = QelRenderStateComputeViewHeight(box, *state);
    state->orthographic = 0;
    state->cameraFramed = 0;
}

float QelRenderStateComputeViewHeight(const QelBoundingBox9& box, const QelRenderState& state) {
    const auto toCamera = Inverse(ToMatrix(state.currentCameraPosition.position));
    QEL_ASSERT(toCamera, "Camera transformation matrix not invertable!");
    if (!toCamera) return 1;

    const float depth = -TransformPoint(*toCamera, {box.xCentre, box.yCentre, box.zCentre}).z;
    const float height = depth > 0 ? 2 * std::tan(QelDegToRad(state.fieldOfView) * 0.5f) * depth
                                   : Length(Extent(box));
    return height < 1e-6f ? 1 : height;
}

void QelRenderStateSetCameraFromSceneCamera(QelRenderState* state, const QelCamera& camera,
                                            float fovRatio, const QelVector3& up) {
    const QelSSEMatrix roll =
        RotationAbout(camera.target - camera.position, QelDegToRad(camera.roll));
    state->currentCameraPosition.position =
        ToPosition(CameraToWorld(camera.position, camera.target, TransformDirection(roll, up)));
    state->orthographic = 0;
    state->fieldOfView = camera.fieldOfView / fovRatio;
}

QelCamera* QelRenderStateCreateSceneCamera(const QelRenderState& state, float fovRatio,
                                           const char* name, const char* id) {
    QelCamera* camera = QelCreateCamera();
    if (!camera) return nullptr;
    if (name) strncpy(camera->name, name, sizeof camera->name - 1);
    if (id) strncpy(camera->id, id, sizeof camera->id - 1);

    const QelSSEMatrix frame =
        ToMatrix(QelPositionRecordTurnAround(state.currentCameraPosition.position));
    camera->position = TranslationOf(frame);
    // Scene cameras look along their +z axis.
    camera->target = TransformPoint(frame, {0, 0, 1});

    camera->fieldOfView = fovRatio * state.fieldOfView;
    camera->orthographic = state.orthographic;
    camera->fovRatio = fovRatio;
    return camera;
}

bool QelValidateCameraPosition(const QelRenderState& state) {
    const QelPositionRecord& camera = state.currentCameraPosition.position;
    return std::ranges::all_of(kCameraValues, [&](const auto& entry) {
        const float value = camera.*entry.value;
        const std::string in = std::string(" in Camera ") + entry.name;
        return QEL_ASSERT(std::isfinite(value), ("Bad Float" + in).c_str()) &&
               QEL_ASSERT(std::fabs(value) <= kLargestCameraValue,
                          ("Suspicious (Bad?) Float Value" + in).c_str(), value);
    });
}
