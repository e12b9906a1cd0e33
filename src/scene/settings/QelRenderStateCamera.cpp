#include "scene/settings/QelRenderStateCamera.h"

#include <cmath>
#include <cstring>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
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

float Diagonal(const QelBoundingBox9& box) { return Length(Extent(box)); }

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
    const auto toCamera = Inverse(ToMatrix(state.currentCameraPosition.position));
    QEL_ASSERT(toCamera, "Camera transformation matrix not invertable!");
    if (!toCamera) return 1;

    const float depth = -TransformPoint(*toCamera, {box.xCentre, box.yCentre, box.zCentre}).z;
    const float height =
        depth > 0 ? 2 * std::tan(QelDegToRad(state.fieldOfView) * 0.5f) * depth : Diagonal(box);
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
