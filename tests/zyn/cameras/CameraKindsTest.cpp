/*
 * Tests the kinds of cameras by comparing the rays they make with values worked out by hand. Rays
 * sends one packet of four film positions through a camera, and its method at() follows a ray to a
 * plane at a given depth. The perspective and orthographic tests call update with the image size
 * after a change and before they make rays, except where they show that setEyes does without. The
 * second half builds frusta for a region of the film, and IsInside tells whether points on known
 * rays lie in them.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "../SceneParts.h"
#include "zyn/cameras/CylindricalEnvCamera.h"
#include "zyn/cameras/MixedCamera.h"
#include "zyn/cameras/OrthographicCamera.h"
#include "zyn/cameras/PacketFrustum4.h"
#include "zyn/cameras/PerspectiveCamera.h"
#include "zyn/cameras/SphericalEnvCamera.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/ray/Frustum.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/tracing/RenderContext.h"

namespace {

using namespace ZYN;

// The tolerance limits the length of the difference, not each component. A length that isn't a
// number fails too, since no comparison with it holds.
void ExpectNear(const float4& a, const float4& b, float tolerance = 1e-5f) {
    EXPECT_LE(length(a - b), tolerance) << a.x << " " << a.y << " " << a.z << " " << a.w
                                        << " instead of " << b.x << " " << b.y << " " << b.z;
}

// The four corners of the image, from the lower left one on against the clock.
const float4 kCornersX(0, 1, 1, 0);
// Read together with kCornersX by index: ray 0 is at (0, 0), ray 1 at (1, 0), ray 2 at (1, 1) and
// ray 3 at (0, 1).
const float4 kCornersY(0, 0, 1, 1);

// Makes its packet in the constructor, so a later change of the camera doesn't show in it, and a
// test builds new Rays after each change.
class Rays {
public:
    Rays(const Camera& camera, const float4& filmX, const float4& filmY, float eyeOffset = 0,
         uint32_t pass = 0) {
        mPacket.mFilmX = filmX;
        mPacket.mFilmY = filmY;
        mPacket.mnPass = pass;
        mPacket.mnBlockX = mPacket.mnBlockY = 0;
        camera.generatePacket(&mPacket, mContext, eyeOffset);
    }
    float4 origin(int ray) const { return mPacket.origin(ray); }
    float4 direction(int ray) const { return mPacket.direction(ray); }

    // Where the ray crosses the plane that far before a camera at the origin.
    float4 at(int ray, float depth) const {
        // Solves origin.z + t * direction.z = -depth. An origin at z = -1 with a direction of z =
        // -1 reaches depth 5 at t = 4. The ray must not run parallel to the plane.
        const float t = (-depth - origin(ray).z) / direction(ray).z;
        return origin(ray) + direction(ray) * t;
    }

    RayPacket4 mPacket;
    RenderContext mContext;
};

TEST(PerspectiveCamera, LooksThroughItsWindow) {
    const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
    camera->update(100, 100); // without a transformer
    const Rays fresh(*camera, kCornersX, kCornersY);
    // The fresh window is 1 wide at distance 1, so film position 0 lies at 0 - 0.5 = -0.5.
    // Directions aren't normalized, and origins lie on the window instead of in the eye.
    ExpectNear(fresh.direction(0), {-0.5f, -0.5f, -1, 0});
    ExpectNear(fresh.origin(2), {0.5f, 0.5f, -1, 1});
    // A window of width 1 over 100 pixels widens the footprint by 0.01 for each step of t.
    EXPECT_FLOAT_EQ(fresh.mPacket.mFootprintSpread.x, 0.01f);

    // Half the height is tan(45 degrees) * 1 = 1, and the aspect of 2 makes half the width 2. The
    // transformer moves the eye but leaves the directions as they were.
    camera->set(90, 2, 1, 100, 0, 0);
    camera->setTransformer(MoveBy(1, 2, 3));
    camera->update(100, 50);
    ExpectNear(Rays(*camera, kCornersX, kCornersY).direction(2), {2, 1, -1, 0});
    ExpectNear(Rays(*camera, kCornersX, kCornersY).mPacket.eyePoint(2), {1, 2, 3, 1});
    ExpectNear(camera->viewDirection({}), {0, 0, -1, 0});

    camera->setParameter("Near Plane", 2.0f); // moves the window and keeps its size
    camera->update(100, 50);
    ExpectNear(Rays(*camera, kCornersX, kCornersY).direction(2), {2, 1, -2, 0});
    // Setting the angle works out the window anew at the near plane of 2: half the height is 2 *
    // tan(45 degrees) = 2, and half the width 4.
    camera->setParameter("Field Of View", 90.0f);
    camera->update(100, 50);
    ExpectNear(Rays(*camera, kCornersX, kCornersY).direction(2), {4, 2, -2, 0});

    // A negative aspect turns the sign of y and leaves x alone.
    camera->set(90, -2, 1, 100, 0, 0); // upside down
    camera->update(100, 50);
    ExpectNear(Rays(*camera, kCornersX, kCornersY).direction(2), {2, -1, -1, 0});
}

TEST(PerspectiveCamera, RaysThroughTheLensMeetAtTheFocus) {
    const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
    camera->setParameter("Focal Blur", 0.4f); // the lens has a radius of 1 then
    EXPECT_EQ(camera->focusDistance(), 5);
    camera->update(100, 100);
    EXPECT_FALSE(camera->hasSharpFocus());
    float widest = 0;
    for (uint32_t pass = 0; pass < 64; ++pass) {
        const Rays rays(*camera, kCornersX, kCornersY, 0, pass);
        for (int ray = 0; ray < 4; ++ray) {
            // The window of width 1 at distance 1 grows to 5 at the focus, so ray 0 has to pass
            // (-2.5, -2.5, -5) in each pass, wherever on the lens it started.
            ExpectNear(rays.at(ray, 5),
                       {5 * (kCornersX[ray] - 0.5f), 5 * (kCornersY[ray] - 0.5f), -5, 1});
            const float4 eye = rays.mPacket.eyePoint(ray);
            EXPECT_LE(std::hypot(eye.x, eye.y), 0.4901f);
            widest = std::max(widest, std::hypot(eye.x, eye.y));
            // This holds just when the origin is already at z = -1, where t is 0. Rays start on
            // the window even when the eye moves over the lens.
            ExpectNear(rays.origin(ray), rays.at(ray, 1));
        }
    }
    // Without a lower limit a pinhole, whose eyes all stay at 0, would pass the loop above.
    EXPECT_GT(widest, 0.35f);
}

// The width of a pixel where the ray meets a plane doesn't depend on how long its direction is.
TEST(PerspectiveCamera, AFootprintIsAsWideWithBlurOrStereo) {
    for (const char* parameter : {"", "Focal Blur", "Parallax"}) {
        const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
        camera->set(90, 1, 0.5f, 100, 0, 0);
        if (*parameter) camera->setParameter(parameter, 0.1f);
        camera->update(100, 100);
        const Rays rays(*camera, float4(0.5f), float4(0.5f), 1);
        // The distance is counted in lengths of the direction. A longer direction gives a smaller
        // t, and the spread has to make up for it.
        const float t = (-10 - rays.origin(0).z) / rays.direction(0).z;
        const float width = rays.mPacket.mFootprintBase.x + rays.mPacket.mFootprintSpread.x * t;
        // At 90 degrees the view is 2 * 10 wide at distance 10, and 100 pixels share it, which
        // makes 0.2 for each.
        EXPECT_NEAR(width, 2 * 10 / 100.0f, 1e-4f) << parameter;
    }
}

TEST(Cameras, HaveALensOnlyWithFocalBlur) {
    for (const char* name : {"PerspectiveCamera", "SphericalEnvCamera", "CylindricalEnvCamera"}) {
        const Ref<Camera> camera(ObjectFactory().create(name));
        camera->update(100, 100);
        EXPECT_EQ(camera->lensOffset(0.9f, 0.5f).x, 0) << name;
        camera->setParameter("Focal Blur", 0.1f);
        camera->update(100, 100);
        // The middle of the lens belongs to the sample (0.5, 0.5), so 0.9 lands on the positive
        // side and 0.1 on the negative one.
        EXPECT_NEAR(camera->lensOffset(0.9f, 0.5f).x, 0.3f, 0.1f) << name;
        EXPECT_NEAR(camera->lensOffset(0.5f, 0.1f).y, -0.3f, 0.1f) << name;
    }
}

// With a focus at or behind the eye, neither blur nor parallax may act. Both are set to 1 here and
// the eye offset is 1 too, yet the ray must be that of a fresh camera.
TEST(PerspectiveCamera, WithoutAFocusIsAPinhole) {
    for (const float distance : {0.0f, -1.0f}) {
        const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
        camera->setParameter("Focal Blur", 1.0f);
        camera->setParameter("Parallax", 1.0f);
        camera->setParameter("Focus Distance", distance);
        camera->update(100, 100);
        ExpectNear(Rays(*camera, kCornersX, kCornersY, 1).direction(0), {-0.5f, -0.5f, -1, 0});
    }
}

TEST(PerspectiveCamera, StereoViewsConvergeAtTheFocus) {
    const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
    // Checks on the way that ray 0 still passes the same point at the focus distance of 5, then
    // returns where the eye stands.
    const auto eyeX = [&](float offset) {
        camera->update(100, 100);
        const Rays rays(*camera, kCornersX, kCornersY, offset);
        ExpectNear(rays.at(0, 5), {-2.5f, -2.5f, -5, 1});
        return rays.mPacket.eyePoint(0).x;
    };
    // The two eyes are 2 apart, so an offset of -1 or 1 moves one by half of that.
    camera->setParameter("Parallax", 2.0f);
    EXPECT_FLOAT_EQ(eyeX(-1), -1);
    EXPECT_FLOAT_EQ(eyeX(1), 1);
    camera->setParameter("Parallax", 0.0f);
    // Half the angle at the focus gives the shift of an eye: 5 * tan(45 degrees) = 5.
    camera->setParameter("Inter Eye Angle", 90.0f);
    EXPECT_FLOAT_EQ(eyeX(1), 5);
    // The displacement is added to the offset of the view: (1 - 1) * 5 = 0 and (0 - 1) * 5 = -5.
    camera->setParameter("Relative Eye Displacement", -1.0f); // in every view
    EXPECT_NEAR(eyeX(1), 0, 1e-5f);
    EXPECT_FLOAT_EQ(eyeX(0), -5);
    const uint32_t stamp = camera->getChangeStamp();
    // Takes effect without an update and leaves the change stamp alone. The offset is 0 here, so
    // the displacement of 1 alone moves the eye by 5.
    camera->setEyes(90, 1);
    EXPECT_FLOAT_EQ(Rays(*camera, kCornersX, kCornersY).mPacket.eyePoint(0).x, 5);
    EXPECT_EQ(camera->getChangeStamp(), stamp);
    camera->setEyes(0, 0);

    // A count below 1 is raised to 1. Anaglyph stereo then makes the interleaved count 1 although
    // four views are set.
    camera->setParameter("Horizontal Views", -3);
    EXPECT_EQ(camera->horizontalViews(), 1);
    camera->setParameter("Horizontal Views", 4);
    EXPECT_EQ(camera->interleavedViewCount(), 4);
    camera->setParameter("Render anaglyph stereo", true);
    EXPECT_EQ(camera->interleavedViewCount(), 1);
}

TEST(OrthographicCamera, ShootsParallelRays) {
    const Ref<OrthographicCamera> camera(new OrthographicCamera);
    camera->update(200, 200);
    const Rays fresh(*camera, kCornersX, kCornersY);
    ExpectNear(fresh.origin(0), {-1, -1, 0, 1});
    ExpectNear(fresh.origin(2), {1, 1, 0, 1});
    ExpectNear(fresh.direction(1), {0, 0, -1, 0});
    // The fresh window reaches from -1 to 1, and 2 / 200 pixels is 0.01. Parallel rays have this
    // width at their origin.
    EXPECT_FLOAT_EQ(fresh.mPacket.mFootprintBase.x, 0.01f);

    const Ref<ConstTransformer> transformer(new ConstTransformer);
    transformer->rotate(90, 0, 1, 0);
    transformer->scale(1, 1, 2);
    camera->setTransformer(transformer);
    camera->set(-2, 2, -1, 1, 0.5f, 100);
    camera->update(200, 100);
    const Matrix4 matrix = transformer->getMatrix(0.0f);
    const Rays turned(*camera, kCornersX, kCornersY);
    ExpectNear(turned.origin(2), TransformPoint(matrix, {2, 1, -0.5f, 1}));
    ExpectNear(normalize(turned.direction(2)),
               normalize(TransformDirection(matrix, {0, 0, -1, 0})));
    // The headings were compared normalized, since the length differs: a z scale of 2 leaves the
    // direction 1 / 2 long.
    EXPECT_FLOAT_EQ(length(turned.direction(2)), 0.5f);

    camera->setTransformer(nullptr);
    camera->setParameter("Parallax", 0.5f);
    camera->update(200, 100);
    const Rays ofLeftEye(*camera, kCornersX, kCornersY, -1);
    // An offset of -1 moves the origin by half the parallax, 0.25, to the left.
    ExpectNear(ofLeftEye.origin(2), {2 - 0.25f, 1, -0.5f, 1});
}

TEST(MixedCamera, SeesEachPixelWithTheCameraThatItNames) {
    std::vector<Ref<ICamera>> cameras;
    for (const float x : {0.0f, 10.0f, 20.0f}) {
        const Ref<PerspectiveCamera> camera(new PerspectiveCamera);
        camera->setTransformer(MoveBy(x, 0, 0));
        cameras.push_back(camera);
    }
    // Holds one camera index for each pixel of an 8 x 8 tile, at 8 * y + x.
    IMixedCamera::Pattern pattern = {};
    pattern[8 * 2 + 4] = 2; // the block of 2 x 2 pixels at (4, 2)
    pattern[8 * 3 + 5] = 1;
    const Ref<MixedCamera> mixed(new MixedCamera);
    mixed->setViews(cameras, pattern);
    mixed->update(100, 100);

    RenderContext context;
    RayPacket4 packet;
    packet.mFilmX = packet.mFilmY = float4(0.5f);
    // The pattern repeats every 8 pixels, so 804 falls on column 4 and 402 on row 2.
    packet.mnBlockX = 100 * 8 + 4;
    packet.mnBlockY = 50 * 8 + 2;
    mixed->generatePacket(&packet, context, 0);
    EXPECT_EQ(packet.mnViewCount, 3);
    for (int ray = 0; ray < 4; ++ray) {
        // Ray 0 is pixel (4, 2) and ray 3 is pixel (5, 3), the two places that were set. The rays
        // of a block go row by row here, not around it like the corners above.
        constexpr int kViews[] = {2, 0, 0, 1};
        EXPECT_EQ(packet.mnViews[ray], kViews[ray]);
        // The cameras stand 10 apart, so x tells which of them made the ray.
        EXPECT_FLOAT_EQ(packet.eyePoint(ray).x, 10.0f * kViews[ray]);
        EXPECT_FLOAT_EQ(packet.origin(ray).x, 10.0f * kViews[ray]);
    }

    // With three cameras the valid indices are 0 to 2.
    pattern[0] = 3; // there is no such camera, and everything stays
    mixed->setViews(cameras, pattern);
    packet.mnBlockX = packet.mnBlockY = 0;
    mixed->generatePacket(&packet, context, 0);
    EXPECT_EQ(packet.mnViews[0], 0);
}

TEST(EnvironmentCameras, SeeTheWorldsDirections) {
    const Ref<CylindricalEnvCamera> cylinder(new CylindricalEnvCamera);
    cylinder->setTransformer(MoveBy(7, 0, 0));
    cylinder->setParameter("Near", 1.0f);
    cylinder->update(100, 100);
    // The film's x goes around the cylinder, from +x at 0 to +z at a quarter. The origin is the
    // camera's x of 7 plus the near distance of 1.
    const Rays around(*cylinder, {0, 0.25f, 0, 0.25f}, {0.5f, 1, 0, 0});
    ExpectNear(around.direction(0), {1, 0, 0, 0});
    ExpectNear(around.origin(0), {8, 0, 0, 1});
    ExpectNear(around.direction(1), {0, -1, 1, 0});
    // Half of this angle has a tangent of 3, which is the 3 in the direction below.
    cylinder->setParameter("Field Of View Degrees", 2 * 57.29578f * std::atan(3.0f));
    ExpectNear(Rays(*cylinder, kCornersX, kCornersY).direction(2), {1, 0, 3, 0});

    const Ref<SphericalEnvCamera> sphere(new SphericalEnvCamera);
    sphere->update(100, 100);
    // Here the film's x goes from pole to pole: 0 looks down, 0.5 at the horizon and 1 up. The
    // last ray lies outside the image and just has to stay finite.
    const Rays fan(*sphere, {0, 0.5f, 1, 1.2f}, {0, 0, 1, 1});
    ExpectNear(fan.direction(0), {0, -1, 0, 0});
    ExpectNear(fan.direction(1), {0, 0, 1, 0});
    ExpectNear(fan.direction(2), {0, 1, 0, 0});
    EXPECT_TRUE(isFinite4(fan.direction(3)) && isFinite4(fan.origin(3)));
    EXPECT_NEAR(fan.origin(1).y, 9.97f, 10.01f);
    EXPECT_NEAR(fan.origin(2).y + 1000, 69.78f, 10.01f);
}

// Frusta

bool IsInside(const Frustum& frustum, const float4& point) {
    // The planes face outwards, so a point inside has a negative value for each of them. A point
    // on a plane counts as outside.
    for (int i = 0; i < frustum.mnPlanes; ++i)
        if (Dot4(frustum.mPlanes[i], point) >= 0) return false;
    return true;
}

// Tests four planes at once, one in each lane. The positive and negative parts of the normals are
// stored apart and add up to the normal, and a mask of 15 means that the point is behind all four.
bool IsInside(const PacketFrustum4& frustum, const float4& point) {
    float4 height = frustum.mDistance;
    for (int axis = 0; axis < 3; ++axis)
        height += (frustum.mNormalPositive[axis] + frustum.mNormalNegative[axis]) * point[axis];
    return _mm_movemask_ps(_mm_cmplt_ps(height, _mm_setzero_ps())) == 15;
}

// A region's frusta hold its rays and not those of its neighbours.
void ExpectFrustaFit(Camera* camera, bool alsoPackets) {
    const float4 x(0.25f, 0.5f, 0.5f, 0.25f);
    const float4 y(0.25f, 0.25f, 0.5f, 0.5f);
    const Rays inside(*camera, {0.26f, 0.49f, 0.49f, 0.3f}, {0.26f, 0.26f, 0.49f, 0.4f});
    // One ray misses the region on each side: left, right, above and below.
    const Rays outside(*camera, {0.1f, 0.65f, 0.4f, 0.4f}, {0.3f, 0.3f, 0.65f, 0.1f});
    Frustum frustum;
    PacketFrustum4 packetFrustum;
    // The box holds the points tested below, which lie at a depth of 10.
    camera->buildFrustum(x, y, &frustum, {{-20, -20, -20, 1}, {20, 20, 20, 1}});
    camera->buildPacketFrustum(x, y, &packetFrustum);
    for (int ray = 0; ray < 4; ++ray) {
        EXPECT_TRUE(IsInside(frustum, inside.at(ray, 10)));
        EXPECT_FALSE(IsInside(frustum, outside.at(ray, 10)));
        if (!alsoPackets) continue;
        EXPECT_TRUE(IsInside(packetFrustum, inside.at(ray, 10)));
        EXPECT_FALSE(IsInside(packetFrustum, outside.at(ray, 10)));
    }
}

TEST(Cameras, FrustaHoldTheRaysOfTheirRegion) {
    const Ref<PerspectiveCamera> perspective(new PerspectiveCamera);
    const Ref<OrthographicCamera> parallel(new OrthographicCamera);
    const Ref<ConstTransformer> mirror(new ConstTransformer);
    // A mirror reverses the winding of the region's corners, as a flipped window does. Planes that
    // took their facing from the winding alone would point inwards.
    mirror->scale(-1, 1, 1);
    for (const float upright : {1.0f, -1.0f}) {
        parallel->set(-4, 4, -4 * upright, 4 * upright, 1, 100);
        parallel->update(100, 100);
        ExpectFrustaFit(parallel.get(), false);

        // Blur, displacement, neither and both, since with either the rays no longer leave from
        // the camera's own position.
        for (const auto& [blur, displacement] :
             {std::pair(0.0f, 0.0f), {0.02f, 0.0f}, {0.0f, 1.0f}, {0.02f, 1.0f}}) {
            perspective->set(90, upright, 1, 100, 10, displacement);
            perspective->setParameter("Focal Blur", blur);
            for (const auto& transformer : {Ref<ConstTransformer>(), mirror}) {
                perspective->setTransformer(transformer);
                perspective->update(100, 100);
                ExpectFrustaFit(perspective.get(), true);
            }
        }
    }
}

TEST(EnvironmentCameras, FrustaHoldTheDirectionsOfTheirRegion) {
    const float4 x(0, 0.25f, 0.25f, 0);
    const float4 y(0.5f, 0.5f, 0.6f, 0.6f);
    const Ref<SphericalEnvCamera> sphere(new SphericalEnvCamera);
    const Ref<CylindricalEnvCamera> cylinder(new CylindricalEnvCamera);
    PacketFrustum4 frustum;
    sphere->buildPacketFrustum(x, y, &frustum);
    // The two points differ just in the sign of z, and those for the cylinder in the sign of y, so
    // a frustum that took in everything would fail.
    EXPECT_TRUE(IsInside(frustum, {1, 0.2f, 1, 1}));
    EXPECT_FALSE(IsInside(frustum, {1, 0.2f, -1, 1}));
    cylinder->buildPacketFrustum(x, y, &frustum);
    EXPECT_TRUE(IsInside(frustum, {1, -1, 0.1f, 1}));
    EXPECT_FALSE(IsInside(frustum, {1, 1, 0.1f, 1}));
}

TEST(Frustum, TellsWhereAllRaysHeadAndLimitsItsPlanes) {
    float4 corners[] = {
        {0.1f, 0.1f, -1, 0}, {0.5f, 0.1f, -1, 0}, {0.5f, 0.5f, -1, 0}, {0.1f, 0.5f, -1, 0}};
    Frustum frustum;
    frustum.build({0, 0, 0, 1}, corners);
    // The mask has a bit for each axis along which the rays go backwards. Here z alone is
    // negative, which is bit 2.
    EXPECT_EQ(frustum.mnRaySignMask, 4);
    EXPECT_EQ(frustum.mnPlanes, 8);
    // The frustum is full with 8 planes, so another one is ignored.
    frustum.addPlane({0, 0, 0, 1}, {1, 0, 0, 0});
    EXPECT_EQ(frustum.mnPlanes, 8);
    // Now the corners disagree about the sign of x, so no single mask fits them.
    corners[3].x = -0.1f;
    frustum.build({0, 0, 0, 1}, corners);
    EXPECT_EQ(frustum.mnRaySignMask, Frustum::INCOHERENT);
}

} // namespace
