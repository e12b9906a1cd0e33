// Matrices of projections, positions, cameras and turns about an axis.
#include <cmath>
#include <numbers>

#include "base/QelAssert.h"
#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/matrix/QelMatrixDouble.h"

namespace {

constexpr float kHalfPi = std::numbers::pi_v<float> / 2;

// Maps the near plane to -1 and the far plane to 1. In perspective with near 1 and far 3, m[10] is
// -2 and m[14] is -3, so z = -3 gives 6 - 3 = 3, divided by w = -z = 3. A NaN plane fails the
// comparisons and gives no matrix.
std::optional<QelSSEMatrix> Projection(const QelViewVolume& volume, bool ortho) {
    constexpr float kTooClose = 1e-12f;
    if (!QEL_ASSERT(std::fabs(volume.left - volume.right) >= kTooClose,
                    "The left and right planes are too close together") ||
        !QEL_ASSERT(std::fabs(volume.bottom - volume.top) >= kTooClose,
                    "The bottom and top planes are too close together") ||
        !QEL_ASSERT(std::fabs(volume.near - volume.far) >= kTooClose,
                    "The near and far planes are too close together"))
        return std::nullopt;

    // In double precision a product such as 2 * f * n can pass the float range while the quotient
    // still fits.
    const double l = volume.left, r = volume.right, b = volume.bottom, t = volume.top;
    const double n = volume.near, f = volume.far;
    const double width = r - l, height = t - b, depth = f - n;
    QelMatrixDouble m = {};
    m[10] = (ortho ? -2 : -(f + n)) / depth;
    if (ortho) {
        m[0] = 2 / width;
        m[5] = 2 / height;
        m[12] = -(r + l) / width;
        m[13] = -(t + b) / height;
        m[14] = -(f + n) / depth;
        m[15] = 1;
    } else {
        m[0] = 2 * n / width;
        m[5] = 2 * n / height;
        m[8] = (r + l) / width;
        m[9] = (t + b) / height;
        m[11] = -1;
        m[14] = -2 * f * n / depth;
    }
    const auto result = static_cast<QelSSEMatrix>(m);
    if (!QEL_ASSERT(IsFinite(result), "The projection matrix isn't finite")) return std::nullopt;
    return result;
}

// With a back direction of unit length.
QelSSEMatrix CameraFrame(const QelVector3& eye, const QelVector3& back, const QelVector3& side) {
    // The side must have unit length and be perpendicular to back, since the cross product isn't
    // normalized.
    return FromAxes(side, Cross(back, side), back, eye);
}

// Turns by yaw about y first, then by pitch about x, then by roll about z, with angles in radians.
QelSSEMatrix AimRotation(float pitch, float yaw, float roll) {
    const float cosP = std::cos(pitch), sinP = std::sin(pitch);
    const float cosW = std::cos(yaw), sinW = std::sin(yaw);
    const float cosR = std::cos(roll), sinR = std::sin(roll);
    return FromAxes(
        {cosW * cosR - sinP * sinW * sinR, sinP * sinW * cosR + cosW * sinR, -cosP * sinW},
        {-cosP * sinR, cosP * cosR, sinP},
        {sinP * cosW * sinR + sinW * cosR, sinW * sinR - cosW * cosR * sinP, cosP * cosW});
}

} // namespace

std::optional<QelSSEMatrix> OrthographicProjection(const QelViewVolume& volume) {
    return Projection(volume, true);
}

std::optional<QelSSEMatrix> PerspectiveProjection(const QelViewVolume& volume) {
    return Projection(volume, false);
}

QelSSEMatrix RotationAbout(const QelVector3& axis, float radians) {
    if (!QEL_ASSERT(Length(axis) > 0, "A rotation needs an axis with a direction"))
        return QelSSEMatrix::Identity();
    // A quarter turn about z has c = 0, s = 1 and t = 1, so the x axis goes to (0, 1, 0).
    const auto [x, y, z] = Normalized(axis);
    const float c = std::cos(radians), s = std::sin(radians), t = 1 - c;
    return FromAxes({x * x * t + c, x * y * t + s * z, x * z * t - s * y},
                    {x * y * t - s * z, y * y * t + c, y * z * t + s * x},
                    {x * z * t + s * y, y * z * t - s * x, z * z * t + c});
}

QelSSEMatrix RotationAboutLine(const QelVector3& point, const QelVector3& direction,
                               float radians) {
    return Translation(point) * RotationAbout(direction, radians) * Translation(-point);
}

// Turns about x first, then y, then z, with angles in degrees. Positive x and z angles turn the
// opposite way to RotationAbout: a z angle of 90 takes the x axis to -y. ToPosition relies on this
// layout, so the two must change together.
QelSSEMatrix ToMatrix(const QelPositionRecord& position) {
    QelPositionRecord p = position;
    for (float* field : {&p.xAngle, &p.yAngle, &p.zAngle, &p.x, &p.y, &p.z}) {
        if (!QEL_ASSERT(std::isfinite(*field),
                        "A position value isn't finite and is replaced by 0"))
            *field = 0;
    }
    const float a = QelDegToRad(p.xAngle), b = QelDegToRad(p.yAngle), c = QelDegToRad(p.zAngle);
    const float cosA = std::cos(a), sinA = std::sin(a);
    const float cosB = std::cos(b), sinB = std::sin(b);
    const float cosC = std::cos(c), sinC = std::sin(c);
    return FromAxes(
        {cosC * cosB, -sinC * cosB, -sinB},
        {sinC * cosA - sinB * sinA * cosC, sinB * sinA * sinC + cosC * cosA, -sinA * cosB},
        {sinB * cosA * cosC + sinC * sinA, sinA * cosC - sinB * cosA * sinC, cosB * cosA},
        {p.x, p.y, p.z});
}

// At zero angles forward is -z. A y angle of 90 turns it to -x.
QelVector3 ForwardOf(const QelPositionRecord& position) {
    return TransformDirection(ToMatrix(position), {0, 0, -1});
}

QelVector3 UpOf(const QelPositionRecord& position) {
    return TransformDirection(ToMatrix(position), {0, 1, 0});
}

// The rightmost factor acts first and brings the centre of the box to the origin. Scale and turn
// therefore work about that centre, which ends up at the position.
QelSSEMatrix ObjectTransform(const QelPositionRecord& position, const QelVector3& scale,
                             const QelBoundingBox9& box) {
    return ToMatrix(position) * Scaling(scale) *
           Translation({-box.xCentre, -box.yCentre, -box.zCentre});
}

QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target, const QelVector3& up) {
    constexpr float kShortest = 1e-8f;
    constexpr float kSmallestAngle = 1e-5f; // in radians
    const QelVector3 back = eye - target;
    if (!QEL_ASSERT(Length(back) >= kShortest, "A camera needs a target away from its eye") ||
        !QEL_ASSERT(Length(up) >= kShortest, "A camera needs an upward direction"))
        return QelSSEMatrix::Identity();
    const QelVector3 side = Cross(Normalized(up), Normalized(back));
    // Both factors have unit length, so the length of side is the sine of the angle between them.
    // When up runs along the view it gives no usable side, and the other overload picks a
    // perpendicular one.
    if (Length(side) < kSmallestAngle) return CameraToWorld(eye, target);
    return CameraFrame(eye, Normalized(back), Normalized(side));
}

QelSSEMatrix CameraToWorld(const QelVector3& eye, const QelVector3& target) {
    // If eye and target coincide, the camera looks along -z.
    const QelVector3 back = Normalized(eye - target, {0, 0, 1});
    return CameraFrame(eye, back, Normalized(PerpendicularBasis(back).first));
}

QelSSEMatrix AimFromTo(const QelVector3& from, const QelVector3& to, const QelVector3& third) {
    constexpr double kSamePoint = 1e-20;
    QelVector3 d = to - from;
    if (std::fabs(d.x) < kSamePoint && std::fabs(d.y) < kSamePoint && std::fabs(d.z) < kSamePoint)
        d = {0, 0, -1};
    // Differences just above kSamePoint have squares too small for normal floats, so the length is
    // taken in double precision.
    const double length = std::hypot(double{d.x}, double{d.y}, double{d.z});
    const float pitch = static_cast<float>(std::asin(d.y / length));
    const float yaw = -QelAngleOfPoint(d.z, d.x);
    const QelSSEMatrix aim = AimRotation(pitch, yaw, 0);
    // A third point equal to from asks for no roll.
    if (third == from) return aim;
    const QelVector3 turned = TransformDirection(aim, third);
    // The roll makes up what the turned direction lacks to a right angle in the xy plane: an angle
    // of 30 degrees gets a roll of 60.
    return AimRotation(pitch, yaw, kHalfPi - QelAngleOfPoint(turned.x, turned.y));
}
