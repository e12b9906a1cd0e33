#include "scene/settings/QelRenderStateCamera.h"

#include <cmath>
#include <cstring>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/camera/QelCameras.h"

namespace {

constexpr float kFramingFieldOfView = 30;
constexpr float kFramingDistance = 1.9f; // in diagonals of the box
constexpr float kLargestCameraValue = 1e12f;

struct CameraCheck {
    float QelPositionRecord::*value;
    const char* notFinite;
    const char* tooLarge;
};
constexpr CameraCheck kCameraChecks[] = {
    {&QelPositionRecord::x, "Bad Float in Camera X position",
     "Suspicious (Bad?) Float Value in Camera X position"},
    {&QelPositionRecord::y, "Bad Float in Camera Y position",
     "Suspicious (Bad?) Float Value in Camera Y position"},
    {&QelPositionRecord::z, "Bad Float in Camera Z position",
     "Suspicious (Bad?) Float Value in Camera Z position"},
    {&QelPositionRecord::xAngle, "Bad Float in Camera X Angle",
     "Suspicious (Bad?) Float Value in Camera X Angle"},
    {&QelPositionRecord::yAngle, "Bad Float in Camera Y Angle",
     "Suspicious (Bad?) Float Value in Camera Y Angle"},
    {&QelPositionRecord::zAngle, "Bad Float in Camera Z Angle",
     "Suspicious (Bad?) Float Value in Camera Z Angle"},
};

float Diagonal(const QelBoundingBox9& box) { return QelVectorLength(QelBoundingBox9Extent(box)); }

} // namespace

void QelRenderStateFrameBoundingBox(const QelBoundingBox9& box, QelRenderState* state,
                                    bool fromAbove) {
    const float distance = kFramingDistance * Diagonal(box);
    QelPositionRecord& camera = state->currentCameraPosition.position;
    camera = {box.xCentre, box.yCentre, box.zCentre, 0, 0, 0};
    if (fromAbove) {
        camera.y -= distance;
        camera.xAngle = -90;
    } else {
        camera.z += distance;
    }
    state->fieldOfView = kFramingFieldOfView;
    state->orthographicScale = QelRenderStateComputeViewHeight(box, *state);
    state->orthographic = 0;
    state->cameraFramed = 0;
}

float QelRenderStateComputeViewHeight(const QelBoundingBox9& box, const QelRenderState& state) {
    QelSSEMatrix camera, toCamera;
    QelSSEMatrixFromPosition(&camera, state.currentCameraPosition.position);
    const bool invertible = QelSSEMatrixInvert(camera, &toCamera, 1e-16f);
    QEL_ASSERT(invertible, "Camera transformation matrix not invertable!");
    if (!invertible) return 1;

    const float depth = -(toCamera * float4(box.xCentre, box.yCentre, box.zCentre, 1)).z;
    const float height =
        depth > 0 ? 2 * std::tan(QelDegToRad(state.fieldOfView) * 0.5f) * depth : Diagonal(box);
    return height < 1e-6f ? 1 : height;
}

void QelRenderStateSetCameraFromSceneCamera(QelRenderState* state, const QelCamera& camera,
                                            float fovRatio, const float4& up) {
    const float4 position(camera.position.x, camera.position.y, camera.position.z, 1);
    const float4 target(camera.target.x, camera.target.y, camera.target.z, 1);
    QelSSEMatrix roll, frame;
    QelSSEMatrixRotation(&roll, camera.roll, target - position);
    QelSSEMatrixLookAt(&frame, position, target, roll * up);
    QelSSEMatrixToPosition(&state->currentCameraPosition.position, frame);
    state->orthographic = 0;
    state->fieldOfView = camera.fieldOfView / fovRatio;
}

void QelRenderStateCreateSceneCamera(QelCamera** out, const QelRenderState& state, float fovRatio,
                                     const char* name, const char* id) {
    QelCamera* camera = QelCreateCamera();
    *out = camera;
    if (!camera) return;
    if (name) strncpy(camera->name, name, sizeof camera->name - 1);
    if (id) strncpy(camera->id, id, sizeof camera->id - 1);

    QelPositionRecord position = state.currentCameraPosition.position;
    QelPositionRecordTurnAround(&position);
    QelMatrix frame;
    QelPositionToMatrix(position, &frame);
    camera->position = {position.x, position.y, position.z};
    // Scene cameras look along their +z axis.
    QelMatrixTransformPoint(frame, {0, 0, 1}, &camera->target);

    camera->fieldOfView = fovRatio * state.fieldOfView;
    camera->orthographic = state.orthographic;
    camera->fovRatio = fovRatio;
}

bool QelValidateCameraPosition(const QelRenderState& state) {
    for (const CameraCheck& check : kCameraChecks) {
        const float value = state.currentCameraPosition.position.*check.value;
        const bool finite = !QEL_BAD_FLOAT(value);
        const bool plausible = std::fabs(value) <= kLargestCameraValue;
        QEL_ASSERT(finite, check.notFinite);
        QEL_ASSERT(!finite || plausible, check.tooLarge);
        if (!finite || !plausible) return false;
    }
    return true;
}
