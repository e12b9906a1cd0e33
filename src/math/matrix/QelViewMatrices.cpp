#include "math/matrix/QelViewMatrices.h"

#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelTextureMatProp.h"
#include "records/engine/QelErrorCode.h"

namespace {

constexpr float kHalfPi = 1.5707964f;

bool HasBadFloat(const float4& v) {
    return QEL_BAD_FLOAT(v.x) || QEL_BAD_FLOAT(v.y) || QEL_BAD_FLOAT(v.z) || QEL_BAD_FLOAT(v.w);
}

// Only reports.
void CheckPoint(const float4& v, const char* position, const char* expression) {
    if (!(std::fabs(v.w - 1) < 1e-4f)) QelAssertFailed(position, expression, "Not a point!");
}

float4 Normal(const float4& plane) { return float4(plane.x, plane.y, plane.z, 0); }

void LogVector(const char* format, const float4& v) { QelLogPrint(format, v.x, v.y, v.z); }

} // namespace

// ---- Viewports and rectangles

void QelSSEMatrixClipToBuffer(QelSSEMatrix* out, const int32_t viewport[4]) {
    const float halfWidth = viewport[2] * 0.5f, halfHeight = viewport[3] * 0.5f;
    *out = QelSSEMatrix::Scaling(halfWidth, halfHeight, 0.5f);
    out->columns[3] = float4(viewport[0] + halfWidth, viewport[1] + halfHeight, 0.5f, 1);
}

void QelSSEMatrixBufferToClip(QelSSEMatrix* out, const int32_t viewport[4]) {
    QelSSEMatrix clipToBuffer;
    QelSSEMatrixClipToBuffer(&clipToBuffer, viewport);
    const bool invertOK = QelSSEMatrixInvert(clipToBuffer, out, 1e-20f);
    QEL_ASSERT(invertOK, "Cannot invert Buffer To Clip matrix!");
}

void QelBufferToClipPoint(float4* out, const int32_t viewport[4], const float4& point) {
    QelSSEMatrix bufferToClip;
    QelSSEMatrixBufferToClip(&bufferToClip, viewport);
    *out = bufferToClip * point;
}

void QelNormalizedSubRect(float out[4], const QelRect& outer, const QelRect& inner) {
    const double left = outer.left, top = outer.top;
    const double width = outer.right - left, height = outer.bottom - top;
    out[0] = static_cast<float>((inner.left - left) / width);
    out[1] = static_cast<float>((inner.right - left) / width);
    out[2] = static_cast<float>((inner.top - top) / height);
    out[3] = static_cast<float>((inner.bottom - top) / height);
}

float4 QelSSEProjectPoint(const QelSSEMatrix& m, const int32_t viewport[4], const float4& point) {
    const float4 clip = m * point;
    const float4 unit = (clip / float4(clip.w) + float4(1.0f)) * 0.5f;
    return float4(viewport[0] + viewport[2] * unit.x, viewport[1] + viewport[3] * unit.y, unit.z,
                  1);
}

// ---- Textures and reflections

void QelComputeTextureMatrix(QelSSEMatrix* out, const QelTextureMatProp* map) {
    constexpr float kSmallestScale = 1e-15f;
    const auto isBadScale = [](float s) {
        return QEL_BAD_FLOAT(s) || std::fabs(s) < kSmallestScale;
    };

    *out = QelSSEMatrix::Identity();
    const char* problem = nullptr;
    if (!map)
        problem = "Error - QelTextureMatProp ptr is NULL";
    else if (!map->map[0])
        problem = "Error - the texture does not exist in this material";
    else if (isBadScale(map->uScale))
        problem = "Bad Uscale value!";
    else if (isBadScale(map->vScale))
        problem = "Bad Vscale value!";
    else if (QEL_BAD_FLOAT(map->uOffset))
        problem = "Bad Uoffset value!";
    else if (QEL_BAD_FLOAT(map->vOffset))
        problem = "Bad Voffset value!";
    if (problem) {
        QEL_ASSERT(false, problem);
        return;
    }

    *out = QelSSEMatrix::Scaling(map->uScale, map->vScale, 1);
    out->columns[3] = float4(map->uOffset, map->vOffset, 0, 1);
}

void QelSSEMatrixReflection(QelSSEMatrix* out, const float4& point, const float4& normal) {
    const float4 n = Normal(normal);
    const float4 translation = n * (2 * Dot3(n, point));
    *out = QelSSEMatrix::Identity();
    for (int axis = 0; axis < 3; ++axis)
        out->columns[axis] -= n * (2 * n[axis]);
    out->columns[3] += translation;
}

void QelComputeReflectionTextureMatrix(QelSSEMatrix* out, const QelSSEMatrix& cameraModelview,
                                       const QelSSEMatrix& textureTransform) {
    constexpr float kEpsilon = 1e-10f;
    QelSSEMatrix fromCamera, fromTexture;
    bool invertOK = QelSSEMatrixInvert(cameraModelview, &fromCamera, kEpsilon);
    QEL_ASSERT(invertOK, "Cannot invert iCameraModelViewMatrix!");
    invertOK = QelSSEMatrixInvert(textureTransform, &fromTexture, kEpsilon);
    QEL_ASSERT(invertOK, "Cannot invert iReflectionTextureTransformationMatrix!");

    QelMatrix turn;
    QelMatrixRotationX(&turn, kHalfPi);
    QelSSEMatrix quarterTurn;
    QelSSEMatrixAssign(&quarterTurn, turn);
    QelSSEMatrixMultiply(out, quarterTurn, fromTexture, fromCamera);
}

void QelComputeUpReflectionTextureMatrix(QelSSEMatrix* out, const QelSSEMatrix& cameraModelview,
                                         uint32_t upAxis, const QelSSEMatrix* transform) {
    QelSSEMatrix up;
    QelSSEMatrixSceneUp(&up, upAxis);
    QelComputeReflectionTextureMatrix(out, cameraModelview, transform ? *transform * up : up);
}

void QelComputeReflectedCameraModelviewMatrix(QelSSEMatrix* out,
                                              const QelSSEMatrix& cameraModelview,
                                              const float4& plane) {
    constexpr float kShortest = 1e-12f; // squared
    const auto check = [](bool good, const char* message) {
        if (good) return;
        QEL_ASSERT(false, message);
        throw QEL_ERROR_RENDER_ABORTED;
    };

    QelSSEMatrix camera;
    QelSSEMatrixInvert(cameraModelview, &camera, 1e-6f);
    const float4 eye = camera * float4(0, 0, 0, 1);
    const float4 view = camera * float4(0, 0, -1, 0);
    float4 mirroredEye;
    QelSSEReflectPointInPlane(&mirroredEye, eye, plane);
    LogVector("Original camera position: %f %f %f\n", eye);
    LogVector("Reflected camera position: %f %f %f\n", mirroredEye);

    // The mirrored camera looks along the normal that faces the eye.
    float4 normal = QelSSENormalizedOrZero(Normal(plane));
    if (Dot4(plane, eye) < 0) normal = -normal;
    float4 up = Cross(normal, view);
    if (Dot4(up, up) < kShortest) up = float4(1, 0, 0, 0);
    float4 right = Cross(up, normal);
    if (Dot4(right, right) < kShortest) {
        up = float4(0, 1, 0, 0);
        right = Cross(up, normal);
    }
    check(!HasBadFloat(up), "Bad Values in reflectedCameraUpVector");
    check(!HasBadFloat(right), "Bad Values in reflectedCameraRightVector");

    LogVector("reflectedCameraUpVector: %f %f %f\n", up);
    LogVector("reflectedCameraRightVector: %f %f %f\n", right);
    check(QelSSENormalize(up, &up, nullptr, kShortest),
          "reflectedCameraUpVector: failed to normalize!");
    check(QelSSENormalize(right, &right, nullptr, kShortest),
          "reflectedCameraRightVector: failed to normalize!");
    LogVector("reflectedCameraUpVector (normalized) : %f %f %f\n", up);
    LogVector("reflectedCameraRightVector (normalized): %f %f %f\n", right);
    if (Dot4(right, view) < 0) right = -right;

    const QelSSEMatrix mirroredCamera = {{right, up, -normal, mirroredEye}};
    check(QelSSEMatrixInvert(mirroredCamera, out, 1e-20f),
          "QelComputeReflectedCameraModelviewMatrix: newCameraMatrix failed to invert!");
}

void QelSSEReflectPointInPlane(float4* out, const float4& point, const float4& plane) {
    CheckPoint(point, QEL_SOURCE_POSITION, "[ fabs(iPosition.w-1.0f)<1.0e-4f ]");
    const float4 normal = QelSSENormalizedOrZero(Normal(plane));
    *out = point - normal * (2 * Dot4(point, plane));
}

// ---- Planes

bool QelSSEPlanePointNormal(float4* point, float4* normal, const float4& plane) {
    constexpr float kSmallest = 1e-6f;
    const float4 equation = plane;
    *point = float4(0, 0, 0, 1);
    *normal = QelSSENormalizedOrZero(Normal(equation));
    if (Dot3(*normal, *normal) == 0) return false;

    // Where an axis meets the plane.
    for (int axis = 2; axis >= 0; --axis) {
        if (std::fabs(equation[axis]) <= kSmallest) continue;
        (*point)[axis] = -equation.w / equation[axis];
        return true;
    }
    return false;
}

void QelSSEPlaneFromPointNormal(float4* plane, const float4& iPoint, const float4& normal) {
    QEL_ASSERT(iPoint.w == 1.0f, "Bad point float4");
    float4 equation = QelSSENormalizedOrZero(normal);
    equation.w = -Dot4(equation, iPoint);
    *plane = equation;
}

bool QelPlaneFromPoints(float4* plane, const float4& p0, const float4& p1, const float4& p2) {
    const float4 normal = Cross(p1 - p0, p2 - p0);
    const float length = Length(normal);
    if (length == 0) return false;
    const float d = -Dot3(normal, p0) / length;
    *plane = normal / float4(length);
    plane->w = d;
    return true;
}

// ---- Triangles

void QelSSETriangleAngles(float angles[3], const float4 triangle[3]) {
    for (int i = 0; i < 3; ++i) {
        const float4 edge1 = triangle[(i + 1) % 3] - triangle[i];
        const float4 edge2 = triangle[(i + 2) % 3] - triangle[i];
        const float cosine = Dot3(edge1, edge2), sine = Length(Cross(edge1, edge2));
        // A corner without an edge counts as a right angle.
        angles[i] = cosine == 0 ? kHalfPi : std::atan2(sine, cosine);
    }
}

void QelSSETriangleIncenter(float4* out, const float4 triangle[3]) {
    constexpr float kSmallest = 1e-15f;
    CheckPoint(triangle[0], QEL_SOURCE_POSITION, "[ fabs(iTriangleVertices[0].w-1.0f)<1.0e-4f ]");
    CheckPoint(triangle[1], QEL_SOURCE_POSITION, "[ fabs(iTriangleVertices[1].w-1.0f)<1.0e-4f ]");
    CheckPoint(triangle[2], QEL_SOURCE_POSITION, "[ fabs(iTriangleVertices[2].w-1.0f)<1.0e-4f ]");

    const float4 t0 = triangle[0], t1 = triangle[1], t2 = triangle[2];
    const float opposite0 = Length(t2 - t1), opposite1 = Length(t2 - t0);
    const float opposite2 = Length(t1 - t0);
    const float sum = opposite0 + opposite1 + opposite2;
    if (sum < kSmallest) {
        *out = t0;
        return;
    }
    const float4 centre = (t0 * opposite0 + t1 * opposite1 + t2 * opposite2) / float4(sum);
    *out = centre / float4(centre.w);
}

void QelSSETriangleInflate(float4 out[3], const float4 triangle[3], float margin) {
    constexpr float kSmallestAngle = 1e-8f;
    constexpr float kShortest = 1e-16f; // squared
    const float4 corners[3] = {triangle[0], triangle[1], triangle[2]};
    float4 centre;
    float angles[3];
    QelSSETriangleIncenter(&centre, corners);
    QelSSETriangleAngles(angles, corners);
    for (int i = 0; i < 3; ++i) {
        if (std::fabs(angles[i]) < kSmallestAngle) {
            QEL_ASSERT(false, "Bad Input Triangle");
            return;
        }
        const float4 outward = corners[i] - centre;
        if (Dot4(outward, outward) < kShortest) {
            QEL_ASSERT(false, "Bad Input Triangle");
            return;
        }
        const float length = Length(outward);
        out[i] = centre + outward * ((margin / std::sin(angles[i] / 2) + length) / length);
    }
}
