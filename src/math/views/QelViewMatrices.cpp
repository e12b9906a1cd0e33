#include "math/views/QelViewMatrices.h"

#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelSSEVector.h"
#include "math/shapes/QelPlane.h"
#include "records/QelTextureMatProp.h"

namespace {

constexpr float kHalfPi = std::numbers::pi_v<float> / 2;

void LogVector(const char* format, const float4& v) { QelLogPrint(format, v.x, v.y, v.z); }

} // namespace

// ---- Viewports and rectangles

QelSSEMatrix ClipToBuffer(const int32_t viewport[4]) {
    const float halfWidth = viewport[2] * 0.5f, halfHeight = viewport[3] * 0.5f;
    QelSSEMatrix m = QelSSEMatrix::Scaling(halfWidth, halfHeight, 0.5f);
    m.columns[3] = float4(viewport[0] + halfWidth, viewport[1] + halfHeight, 0.5f, 1);
    return m;
}

std::optional<QelSSEMatrix> BufferToClip(const int32_t viewport[4]) {
    const std::optional<QelSSEMatrix> inverse = Inverse(ClipToBuffer(viewport));
    QEL_ASSERT(inverse.has_value(), "The viewport is empty");
    return inverse;
}

float4 ProjectPoint(const QelSSEMatrix& m, const int32_t viewport[4], const float4& point) {
    const float4 clip = m * point;
    const float4 unit = (clip / float4(clip.w) + float4(1.0f)) * 0.5f;
    return float4(viewport[0] + viewport[2] * unit.x, viewport[1] + viewport[3] * unit.y, unit.z,
                  1);
}

QelNormalizedRect QelNormalizedSubRect(const QelRect& outer, const QelRect& inner) {
    const double left = outer.left, top = outer.top;
    const double width = outer.right - left, height = outer.bottom - top;
    return {
        static_cast<float>((inner.left - left) / width),
        static_cast<float>((inner.right - left) / width),
        static_cast<float>((inner.top - top) / height),
        static_cast<float>((inner.bottom - top) / height),
    };
}

// ---- Textures and reflections

QelSSEMatrix QelComputeTextureMatrix(const QelTextureMatProp* map) {
    const auto isUsable = [](float scale) {
        constexpr float kSmallestScale = 1e-15f;
        return std::isfinite(scale) && std::fabs(scale) >= kSmallestScale;
    };
    if (!QEL_ASSERT(map, "There is no texture map") ||
        !QEL_ASSERT(map->map[0], "The material has no such texture") ||
        !QEL_ASSERT(isUsable(map->uScale), "The texture's scale along u isn't usable",
                    map->uScale) ||
        !QEL_ASSERT(isUsable(map->vScale), "The texture's scale along v isn't usable",
                    map->vScale) ||
        !QEL_ASSERT(std::isfinite(map->uOffset), "The texture's offset along u isn't finite") ||
        !QEL_ASSERT(std::isfinite(map->vOffset), "The texture's offset along v isn't finite"))
        return QelSSEMatrix::Identity();
    return Translation({map->uOffset, map->vOffset, 0}) * Scaling({map->uScale, map->vScale, 1});
}

QelSSEMatrix Reflection(const float4& plane) {
    const float4 n = NormalOf(plane);
    QelSSEMatrix m = QelSSEMatrix::Identity();
    for (int axis = 0; axis < 4; ++axis)
        m.columns[axis] -= n * (2 * plane[axis]);
    return m;
}

QelSSEMatrix QelComputeReflectionTextureMatrix(const QelSSEMatrix& cameraModelview,
                                               const QelSSEMatrix& textureTransform) {
    const std::optional<QelSSEMatrix> fromCamera = Inverse(cameraModelview);
    const std::optional<QelSSEMatrix> fromTexture = Inverse(textureTransform);
    QEL_ASSERT(fromCamera.has_value(), "The camera's modelview matrix can't be inverted");
    QEL_ASSERT(fromTexture.has_value(), "The reflection's texture transform can't be inverted");
    constexpr QelSSEMatrix kIdentity = QelSSEMatrix::Identity();
    return RotationX(kHalfPi) * fromTexture.value_or(kIdentity) * fromCamera.value_or(kIdentity);
}

QelSSEMatrix QelComputeUpReflectionTextureMatrix(const QelSSEMatrix& cameraModelview,
                                                 uint32_t upAxis, const QelSSEMatrix& transform) {
    return QelComputeReflectionTextureMatrix(cameraModelview, transform * SceneUp(upAxis));
}

std::optional<QelSSEMatrix> QelComputeReflectedCameraModelviewMatrix(
    const QelSSEMatrix& cameraModelview, const float4& plane) {
    constexpr float kShortest = 1e-12f; // squared
    const std::optional<QelSSEMatrix> camera = Inverse(cameraModelview);
    if (!QEL_ASSERT(camera.has_value(), "The camera's modelview matrix can't be inverted"))
        return std::nullopt;
    const float4 eye = *camera * float4(0, 0, 0, 1);
    const float4 view = *camera * float4(0, 0, -1, 0);
    const float4 mirroredEye = Reflection(plane) * eye;
    LogVector("Original camera position: %f %f %f\n", eye);
    LogVector("Reflected camera position: %f %f %f\n", mirroredEye);

    // The mirrored camera looks along the normal that faces the eye.
    float4 normal = Normalized(NormalOf(plane));
    if (DistanceFrom(plane, eye) < 0) normal = -normal;
    float4 up = Cross(normal, view);
    if (Dot4(up, up) < kShortest) up = float4(1, 0, 0, 0);
    float4 right = Cross(up, normal);
    if (Dot4(right, right) < kShortest) {
        up = float4(0, 1, 0, 0);
        right = Cross(up, normal);
    }
    LogVector("reflectedCameraUpVector: %f %f %f\n", up);
    LogVector("reflectedCameraRightVector: %f %f %f\n", right);
    const std::optional<float4> unitUp = TryNormalize(up, kShortest);
    const std::optional<float4> unitRight = TryNormalize(right, kShortest);
    if (!QEL_ASSERT(unitUp && unitRight, "The mirrored camera has no frame")) return std::nullopt;
    LogVector("reflectedCameraUpVector (normalized) : %f %f %f\n", *unitUp);
    LogVector("reflectedCameraRightVector (normalized): %f %f %f\n", *unitRight);

    const float4 side = Dot4(*unitRight, view) < 0 ? -*unitRight : *unitRight;
    const std::optional<QelSSEMatrix> modelview =
        Inverse(QelSSEMatrix{{side, *unitUp, -normal, mirroredEye}});
    QEL_ASSERT(modelview.has_value(), "The mirrored camera's matrix can't be inverted");
    return modelview;
}

// ---- Triangles

std::array<float, 3> AnglesOf(const QelTrianglePoints& triangle) {
    std::array<float, 3> angles;
    for (int i = 0; i < 3; ++i) {
        const float4 edge1 = triangle[(i + 1) % 3] - triangle[i];
        const float4 edge2 = triangle[(i + 2) % 3] - triangle[i];
        const float cosine = Dot3(edge1, edge2), sine = Length(Cross(edge1, edge2));
        // A corner without an edge counts as a right angle.
        angles[i] = cosine == 0 ? kHalfPi : std::atan2(sine, cosine);
    }
    return angles;
}

float4 IncenterOf(const QelTrianglePoints& triangle) {
    constexpr float kSmallest = 1e-15f;
    const auto& [t0, t1, t2] = triangle;
    const float opposite0 = Length(t2 - t1), opposite1 = Length(t2 - t0);
    const float opposite2 = Length(t1 - t0);
    const float sum = opposite0 + opposite1 + opposite2;
    if (sum < kSmallest) return t0;
    return (t0 * opposite0 + t1 * opposite1 + t2 * opposite2) / float4(sum);
}

std::optional<QelTrianglePoints> Inflated(const QelTrianglePoints& triangle, float margin) {
    constexpr float kSmallestAngle = 1e-8f;
    constexpr float kShortest = 1e-8f;
    const float4 centre = IncenterOf(triangle);
    const std::array<float, 3> angles = AnglesOf(triangle);
    QelTrianglePoints inflated;
    for (int i = 0; i < 3; ++i) {
        const float4 outward = triangle[i] - centre;
        const float length = Length(outward);
        if (!QEL_ASSERT(angles[i] >= kSmallestAngle && length >= kShortest,
                        "The triangle has no area"))
            return std::nullopt;
        inflated[i] = centre + outward * ((margin / std::sin(angles[i] / 2) + length) / length);
    }
    return inflated;
}
