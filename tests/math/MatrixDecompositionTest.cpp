/*
 * Checks that matrices split into translations, rotations, scales and angles, and that the parts
 * make the matrix again. Most tests build a matrix from known parts, hand it to the library and
 * compare what comes back. Where several sets of angles give one rotation, they compare the
 * rebuilt matrix instead of the angles. Inputs that can't be split are checked by the fallback
 * they get, and in some tests by the log, which a ReportedMessages object collects until its scope
 * ends.
 */
#include <limits>
#include <numbers>

#include "MatrixChecks.h"
#include "ReportedMessages.h"
#include "math/matrix/QelQuaternion.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
const QelSSEMatrix kIdentity = QelSSEMatrix::Identity();

} // namespace

TEST(Position, TurnsTheOtherWayAboutXAndZ) {
    const float a = 0.3f, b = 0.4f, c = 0.5f;
    // The record holds degrees while the rotation functions take radians, so 0.3 goes in as about
    // 17.19.
    const QelSSEMatrix m = ToMatrix({1, 2, 3, a * 180 / kPi, b * 180 / kPi, c * 180 / kPi});
    // The angles about x and z enter negated, the one about y as it is, and the turn about x acts
    // first.
    EXPECT_TRUE(Near(m, Translation({1, 2, 3}) * RotationZ(-c) * RotationY(b) * RotationX(-a)));
    // A turn of -90 degrees about x takes -z to -y and y to -z, which are the two results expected
    // here.
    EXPECT_TRUE(Near(ForwardOf({0, 0, 0, 90, 0, 0}), {0, -1, 0}));
    EXPECT_TRUE(Near(UpOf({0, 0, 0, 90, 0, 0}), {0, 0, -1}));
}

TEST(Position, ReadsBackTheSameMatrix) {
    for (float x : {-170.0f, 0.0f, 35.0f}) {
        // At -90 and 90 the turns about x and z share one line, so only their combination can be
        // read back. That is why the matrices are compared and not the angles.
        for (float y : {-90.0f, -89.9f, -40.0f, 0.0f, 90.0f}) {
            for (float z : {-100.0f, 0.0f, 60.0f}) {
                const QelSSEMatrix m = ToMatrix({4, 5, 6, x, y, z});
                const QelPositionRecord position = ToPosition(m);
                EXPECT_TRUE(Near(ToMatrix(position), m, 0.005f)) << x << ' ' << y << ' ' << z;
                // Close to the poles x is given up as 0 and z carries the whole turn. At -89.9
                // this treats the angle as if it were the pole, an error of about 0.0017, which
                // the tolerance of 0.005 above leaves room for.
                EXPECT_EQ(position.xAngle == 0, x == 0 || std::fabs(y) > 89.8f);
            }
        }
    }
    const QelPositionRecord position = {1, 2, 3, 20, -30, 40};
    // The scaling stands on the right, so it only stretches the columns, and WithoutScale can take
    // it off before the angles are read.
    const QelPositionRecord back =
        ToPosition(WithoutScale(ToMatrix(position) * Scaling({2, 3, 4})));
    // Compares six floats in a row from x on, the place and then the angles. They return unchanged
    // because -30 is well inside the range from -90 to 90.
    EXPECT_TRUE(Near(&back.x, &position.x, 6, 1e-4f));
}

TEST(Position, ReportsBadFloats) {
    constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
    ReportedMessages messages;
    // The infinite y and the NaN angle each become 0 and log one message; the finite values beside
    // them stay.
    EXPECT_TRUE(Near(ToMatrix({1, HUGE_VALF, 3, kNaN, 20, 0}), ToMatrix({1, 0, 3, 0, 20, 0}), 0));
    EXPECT_EQ(messages.Count("A position value isn't finite and is replaced by 0"), 2);

    QelSSEMatrix m = kIdentity;
    // Element 2 is the z of the first column, which holds minus the sine of the angle about y, so
    // a NaN there spoils just that angle.
    m[2] = kNaN;
    ToPosition(m);
    EXPECT_EQ(messages.Count("invalid angle about y"), 1);
}

TEST(Decomposition, QuaternionsAndMatrices) {
    // One rotation for each of the four values that can be the largest, and one in between.
    const QelQuat cases[] = {{0.9f, 0.1f, 0.3f, -0.2f},
                             {0.1f, 0.9f, 0.3f, -0.2f},
                             {0.1f, -0.2f, 0.9f, 0.3f},
                             {0.1f, 0.2f, -0.3f, 0.9f},
                             {0.5f, 0.5f, 0.5f, 0.5f}};
    for (const QelQuat& q : cases) {
        // The cases aren't of unit length; the squares of the first add up to 0.95. All have a
        // positive w and a positive largest value, so the result can be compared directly although
        // q and -q are the same rotation.
        const QelQuat unit = Normalized(q), back = ToQuat(ToMatrix(q));
        EXPECT_TRUE(Near(&back.w, &unit.w, 4, 1e-5f));
        QelSSEMatrix weighted = ToMatrix(q);
        // Scales the w values too, so the last element becomes 4 and the matrix still stands for
        // the same transformation. ToQuat has to divide that weight out.
        for (float4& column : weighted.columns)
            column *= 4;
        const QelQuat same = ToQuat(weighted);
        EXPECT_TRUE(Near(&same.w, &unit.w, 4, 1e-5f));
    }
    // Points turn by the conjugate.
    EXPECT_TRUE(Near(ToMatrix(QelQuat{std::cos(0.2f), 0, 0, std::sin(0.2f)}), RotationZ(-0.4f)));
}

TEST(Decomposition, SplitsAnimationKeysAboutTheirPivot) {
    const QelPositionRecord pivot = {3, -1, 2, 20, 30, 40};
    const QelSSEMatrix turn = RotationXYZ({0.5f, -0.3f, 2});
    const QelSSEMatrix m = Translation({5, 6, 7}) * turn * Scaling({1, 2, 0.5f});
    const auto [remainder, rotation, scale] = DecomposeAbout(pivot, m);
    EXPECT_TRUE(Near(scale, {1, 2, 0.5f}));
    EXPECT_TRUE(Near(rotation, turn));
    const QelSSEMatrix p = ToMatrix(pivot);
    // Read from the right: into the space of the pivot, scale, turn, back out, then the remainder.
    // The remainder takes up whatever the turned and shifted pivot adds.
    EXPECT_TRUE(Near(remainder * p * rotation * Scaling(scale) * *Inverse(p), m, 1e-4f));

    // With an empty pivot nothing has to be made up for, and just the translation is left.
    EXPECT_TRUE(Near(DecomposeAbout({}, m).remainder, Translation({5, 6, 7})));
    const QelTransformParts parts =
        PartsAbout({0, 0, 0}, ToMatrix({1, 2, 3, 20, -30, 40}) * Scaling({2, 3, 4}));
    EXPECT_TRUE(Near(parts.translation, {1, 2, 3}, 1e-4f));
    EXPECT_TRUE(Near(parts.angles, {20, -30, 40}, 1e-4f));
    EXPECT_TRUE(Near(parts.scale, {2, 3, 4}, 1e-4f));
}

TEST(Decomposition, KeepsAFlattenedMatrixInTheRemainder) {
    ReportedMessages messages;
    const QelSSEMatrix m = Translation({5, 6, 7}) * Scaling({1, 0, 1});
    const QelPivotParts parts = DecomposeAbout({}, m);
    // The y scale of 0 leaves no inverse, and one call logs this twice.
    EXPECT_EQ(messages.Count("The matrix can't be inverted"), 2);
    // The fallback loses nothing: the remainder is the whole matrix, and the flattened axis stays
    // 0 in the rotation instead of being divided by its length of 0.
    EXPECT_TRUE(Near(parts.remainder, m, 0));
    EXPECT_TRUE(Near(parts.rotation, Scaling({1, 0, 1}), 0));
}

TEST(Decomposition, RotationTakesThePlacementsScales) {
    const QelSSEMatrix m = Translation({5, 6, 7}) * RotationZ(0.5f) * Scaling({-2, 3, 4});
    // Dividing the first column by -2 removes the mirror together with the size. Lengths alone
    // would give 2 and leave the x axis reversed.
    EXPECT_TRUE(Near(RotationOf(m, {-2, 3, 4}), RotationZ(0.5f)));
    // The lengths of the axes don't know the mirror.
    EXPECT_TRUE(Near(RotationOf(m), RotationZ(0.5f) * Scaling({-1, 1, 1})));
}

TEST(Decomposition, AnglesOfBothOrders) {
    for (float x : {-2.0f, 0.0f, 0.7f}) {
        // Both ends are poles, where the angles read may differ from those put in, so the rebuilt
        // matrix is compared.
        for (float y : {-kPi / 2, -0.5f, 0.0f, 1.2f, kPi / 2}) {
            for (float z : {-1.5f, 0.0f, 2.5f}) {
                const QelVector3 size = {2, 3, 0.5f};
                const QelSSEMatrix move = Translation({1, 2, 3});
                const QelSSEMatrix xyz =
                    move * RotationX(x) * RotationY(y) * RotationZ(z) * Scaling(size);
                // In this order the turn about z acts first; RotationXYZ below starts with x.
                const auto [t, a, scale] = PartsXYZ(xyz);
                EXPECT_TRUE(Near(scale, size));
                EXPECT_TRUE(Near(Translation(t) * RotationX(a.x) * RotationY(a.y) * RotationZ(a.z) *
                                     Scaling(scale),
                                 xyz, 1e-4f))
                    << x << ' ' << y << ' ' << z;

                // Here a mirror shows, and a weight in the last element divides out.
                const QelSSEMatrix zyx = move * RotationXYZ({x, y, z}) * Scaling(-size);
                QelSSEMatrix weighted = zyx;
                for (float4& column : weighted.columns)
                    column *= 2;
                const auto parts = PartsZYX(weighted);
                // Stops the test here, because the lines below read through parts.
                ASSERT_TRUE(parts);
                // A matrix doesn't tell which axis was mirrored, since a mirror in one axis is a
                // mirror in all three and a half turn. The input has three negative factors to
                // match the answer, (-2, -3, -0.5).
                EXPECT_TRUE(Near(parts->scale, -size));
                EXPECT_TRUE(Near(Translation(parts->translation) * RotationXYZ(parts->angles) *
                                     Scaling(parts->scale),
                                 zyx, 1e-4f))
                    << x << ' ' << y << ' ' << z;
            }
        }
    }
    // An axis flattened to 0 has no direction to read angles from, so the result is empty.
    EXPECT_FALSE(PartsZYX(Scaling({1, 0, 1})));
    EXPECT_FALSE(PartsZYX(QelMatrix{}));
}

TEST(ScaleEdit, FactorsTellWhatWasApplied) {
    // The third scale would be 0.5 * -5 = -2.5 and is held at 0.001. The factor handed back is the
    // one that really took effect, 0.001 / 0.5 = 0.002.
    const QelAppliedScale applied = ApplyScaleFactors({3, 4, 0.5f}, {1, 2, -5});
    EXPECT_TRUE(Near(applied.scale, {3, 8, 0.001f}, 1e-7f));
    EXPECT_TRUE(Near(applied.factors, {1, 2, 0.002f}, 1e-7f));
}

TEST(ScaleEdit, WorksAboutThePivot) {
    for (bool replace : {false, true}) {
        // Doubling about the pivot at x = 10 must keep that point in place: 2 * 10 - 10 = 10,
        // hence the shift of -10 in own.
        const QelPivotEditResult result = ComposePivotEdit({
            .parent = Translation({1, 0, 0}),
            .own = kIdentity,
            .scale = {1, 1, 1},
            .parentEdit = Translation({0, 1, 0}),
            .ownEdit = kIdentity,
            .factors = {2, 2, 2},
            .turn = Translation({0, 0, 1}),
            .turnBack = kIdentity,
            .pivot = {10, 0, 0, 0, 0, 0},
            .replace = replace,
        });
        // The turn moves z by 1 in both parent and own, and replacing leaves it out of both.
        const float turned = replace ? 0 : 1;
        EXPECT_TRUE(Near(result.scale, {2, 2, 2}));
        EXPECT_TRUE(Near(result.parent, Translation({1, 1, turned})));
        EXPECT_TRUE(Near(result.own, Translation({-10, 0, turned}) * Scaling({2, 2, 2})));
        EXPECT_EQ(result.position.x, 0);
    }
}
