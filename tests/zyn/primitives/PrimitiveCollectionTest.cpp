/*
 * Builds collections of spheres, tubes and cones and compares what rays meet with brute force,
 * with separately added paths or with distances worked out by hand. A build is opened by
 * beginPrimitives and finished by endPrimitives or endMovedPrimitives; path points gather in
 * between until addCylinderPath or addConePath turns them into segments. After that traceClosest
 * and traceAny search the collection and shorten the ray's mfTMax. That is why each query gets a
 * new ray.
 */
#include "zyn/scene/PrimitiveCollection.h"

#include <gtest/gtest.h>

#include <random>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "../TraceRecorder.h"
#include "../ray/Random.h"
#include "Toolpath.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/Shader.h"

namespace {

using namespace ZYN;

PathPoint At(float x, float y, float z, float radius = 1) {
    PathPoint point;
    point.mPosition[0] = x;
    point.mPosition[1] = y;
    point.mPosition[2] = z;
    point.mfRadius = radius;
    return point;
}

// One way to ask for a hit: which of the two searches, and what to pass as its second argument.
// Tests that go through the whole table make sure that all of them agree.
struct Query {
    const Primitive* (PrimitiveSet::*trace)(Ray*, bool) const;
    bool recurse;
};
constexpr Query kQueries[] = {
    {&PrimitiveSet::traceClosest, true},
    {&PrimitiveSet::traceClosest, false},
    {&PrimitiveSet::traceAny, true},
    {&PrimitiveSet::traceAny, false},
};

class PrimitiveCollectionTest : public testing::Test {
protected:
    // The distance of the closest hit, or -1.
    float trace(const float4& origin, const float4& direction) const {
        // The distance counts in lengths of the direction, which needn't be 1. Callers that aim at
        // a target use this: a result of 1 would be the target itself.
        Ray ray(origin, direction);
        return mpCollection->traceClosest(&ray) ? ray.mfTMax : -1;
    }

    const Ref<PrimitiveCollection> mpCollection{new PrimitiveCollection};
};

TEST_F(PrimitiveCollectionTest, RaysWithoutNumbersHitNothing) {
    mpCollection->beginPrimitives();
    for (int i = 0; i < 5; ++i)
        mpCollection->addSphere(At(3.0f * i, 0, 0));
    mpCollection->endPrimitives();
    // Comparisons with NaN are false, so a box test that only asks whether the ray is outside
    // would let such a ray in everywhere. Both the origin and the direction are broken in turn.
    for (const float broken : {NAN, INFINITY, -INFINITY})
        for (const Query& query : kQueries) {
            Ray from({broken, 0, 0, 1}, {1, 0, 0, 0}), towards({0, 0, 9, 1}, {0, 0, broken, 0});
            EXPECT_FALSE((mpCollection.get()->*query.trace)(&from, query.recurse));
            EXPECT_FALSE((mpCollection.get()->*query.trace)(&towards, query.recurse));
        }
}

TEST_F(PrimitiveCollectionTest, AnswersAsIfItTriedEveryPrimitive) {
    const Toolpath toolpath(2000);
    mpCollection->beginPrimitives();
    // The radii have to be set before the primitives are added. As they differ, the collection's
    // own space isn't the world's, which brings getInverse into play below.
    mpCollection->setTubeRadii(0.2f, 0.1f);
    toolpath.addTo(mpCollection.get());
    for (int i = 0; i < 50; ++i)
        mpCollection->addSphere(At(20, 0, static_cast<float>(i), 0.02f * i));
    mpCollection->endPrimitives();
    const uint32_t count = toolpath.segmentCount() + 50;
    // The index of a primitive has to be its place in the order of adding, whatever the build did
    // to sort them.
    for (uint32_t i = 0; i < count; ++i)
        ASSERT_EQ(mpCollection->getPrimitive(i)->mIndex, i);

    // The engine starts from its fixed default seed, so a ray number in a failure message names
    // the same ray in the next run.
    std::mt19937 engine;
    std::uniform_real_distribution<float> around(-25, 25);
    int hits = 0;
    for (int i = 0; i < 5000; ++i) {
        const float4 origin(around(engine), around(engine), around(engine), 1);
        // Every other ray runs along an axis or a diagonal of the tubes.
        const float4 straight[] = {{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {1, 0.5f, 0, 0}};
        // Only odd i come to the table, so i / 2 steps through 0, 1, 2, 3 and each of its four
        // directions has its turn. Zeros in a direction are the hard case for box tests.
        const float4 direction =
            i % 2 ? straight[i / 2 % 4] : float4(around(engine), around(engine), around(engine), 0);
        // The primitives are asked directly here, without the collection, so the ray must first be
        // taken into their space. The direction isn't normalised again, which keeps distances
        // comparable with those of the search.
        Ray expected(TransformPoint(mpCollection->getInverse(), origin),
                     TransformDirection(mpCollection->getInverse(), direction));
        const Primitive* closest = nullptr;
        for (uint32_t k = 0; k < count; ++k) {
            const Primitive* primitive = mpCollection->getPrimitive(k);
            // Each hit shortens the ray, and a later primitive is hit only if it is nearer still.
            // The last one that answers true is therefore the closest.
            if (primitive->intersect(expected, false)) closest = primitive;
        }
        hits += closest != nullptr;
        for (const Query& query : kQueries) {
            Ray ray(origin, direction);
            const Primitive* hit = (mpCollection.get()->*query.trace)(&ray, query.recurse);
            ASSERT_EQ(hit != nullptr, closest != nullptr) << "ray " << i;
            if (!hit) continue;
            // traceAny may stop at the first hit it finds, so its distance can be larger than the
            // closest one but not smaller. The margin of 1e-5 of the distance is for rounding.
            const bool wantsClosest = query.trace == &PrimitiveSet::traceClosest;
            if (wantsClosest)
                ASSERT_NEAR(ray.mfTMax, expected.mfTMax, 1e-5f * expected.mfTMax) << "ray " << i;
            else
                ASSERT_GE(ray.mfTMax, expected.mfTMax * 0.99999f) << "ray " << i;
        }
    }
    // If nearly all rays missed, the comparisons above would prove little.
    EXPECT_GT(hits, 500);
}

// Enough of them for several threads.
TEST_F(PrimitiveCollectionTest, ManyConesAreHitLikeSinglePathsAlsoAfterAMove) {
    Random random;
    std::vector<Cone> cones;
    for (int i = 0; i < 20000; ++i) {
        const float4 from = random.Point(10), way = random.Point(1);
        cones.push_back({{At(from.x, from.y, from.z, random(0.01f, 0.1f)),
                          At(from.x + way.x, from.y + way.y, from.z + way.z, 0.05f)}});
    }
    // A cone without a place is left out of both collections, so the answers still have to match.
    // The indices of the cones after it have to stay right as well.
    cones[7].mEnds[0].mPosition[1] = NAN;
    // The order matters: the first round builds the collection completely, and the second only
    // moves what is already there.
    for (const bool hasMoved : {false, true}) {
        // The collection to compare with is new in each round and always built in full, while
        // mpCollection is used again, because endMovedPrimitives needs the earlier build.
        const Ref<PrimitiveCollection> paths(new PrimitiveCollection);
        paths->beginPrimitives();
        mpCollection->beginPrimitives();
        for (Cone& cone : cones) {
            for (PathPoint& end : cone.mEnds) {
                // The ends are changed in place, and addCones reads them after this loop. The
                // shift uses the radius before it grows: an end of radius 0.05 rises by 0.05 and
                // then becomes 0.075 thick.
                if (hasMoved) end.mPosition[2] += end.mfRadius;
                if (hasMoved) end.mfRadius *= 1.5f;
                paths->addConePathPoint(end);
            }
            paths->addConePath();
        }
        mpCollection->addCones(cones.data(), static_cast<int32_t>(cones.size()));
        paths->endPrimitives();
        hasMoved ? mpCollection->endMovedPrimitives() : mpCollection->endPrimitives();
        int hits = 0;
        for (int i = 0; i < 3000; ++i) {
            const float4 origin = random.Point(15), towards = random.Point(10) - origin;
            Ray ray(origin, towards), expected(origin, towards);
            const Primitive* hit = mpCollection->traceClosest(&ray);
            ASSERT_EQ(hit != nullptr, paths->traceClosest(&expected) != nullptr);
            // The distances must be equal to the last bit, not just close: both ways of adding
            // have to lead to the very same cones, also after the move.
            ASSERT_EQ(ray.mfTMax, expected.mfTMax);
            hits += hit != nullptr;
            if (!hit) continue;
            ASSERT_EQ(mpCollection->getPrimitive(hit->mIndex), hit);
        }
        EXPECT_GT(hits, 500);
    }
}

// A ray to any point on the middle of a path has to stop before it gets there.
TEST_F(PrimitiveCollectionTest, ALongToolpathHasNoCracks) {
    const Toolpath toolpath(100'000);
    mpCollection->beginPrimitives();
    toolpath.addTo(mpCollection.get());
    mpCollection->endPrimitives();

    std::mt19937 engine;
    std::uniform_real_distribution<float> unit(0, 1);
    for (int i = 0; i < 20'000; ++i) {
        const auto& path = toolpath.paths()[engine() % toolpath.paths().size()];
        // The last point starts no segment, so it is left out and index + 1 stays within the path.
        const size_t index = engine() % (path.mPoints.size() - 1);
        const auto pointAt = [&](size_t k) {
            const float* p = path.mPoints[k].mPosition;
            return float4(p[0], p[1], p[2], 1);
        };
        // Every fourth ray aims exactly at a joint.
        const float share = i % 4 ? unit(engine) : 0;
        const float4 target = pointAt(index) + (pointAt(index + 1) - pointAt(index)) * share;
        const float4 origin(200 * unit(engine) - 100, 200 * unit(engine) - 100, 150, 1);
        // The direction leads exactly to the middle of the path, so its surface has to be met at a
        // distance below 1. A result of -1 means that the ray slipped through a crack. Another
        // tube in front does no harm, as it only makes the distance shorter.
        const float distance = trace(origin, target - origin);
        ASSERT_GT(distance, 0) << "ray " << i;
        ASSERT_LT(distance, 1) << "ray " << i;
    }
}

TEST_F(PrimitiveCollectionTest, RoundsThePathsJointsAndOpenEnds) {
    // Each call starts a new build on the same collection and replaces what the previous one left.
    const auto build = [this](bool closed, int points) {
        const PathPoint corners[] = {At(0, 0, 0), At(10, 0, 0, 5), At(10, 10, 0, 5)};
        mpCollection->beginPrimitives();
        mpCollection->setCylinderPathClosed(closed);
        for (int i = 0; i < points; ++i)
            EXPECT_TRUE(mpCollection->addCylinderPathPoint(corners[i]));
        mpCollection->addCylinderPath();
        // addCylinderPath uses up the gathered points, so a second call has nothing to add.
        mpCollection->addCylinderPath(); // the points are gone
        mpCollection->endPrimitives();
    };
    const float4 down(0, 0, -1, 0);
    build(false, 3);
    EXPECT_FLOAT_EQ(trace({-5, 0, 0, 1}, {1, 0, 0, 0}), 4);   // the start is round
    // The last segment starts at a point of radius 5, so its round end reaches up to y = 15, which
    // is 5 below the ray's start at 20.
    EXPECT_FLOAT_EQ(trace({10, 20, 0, 1}, {0, -1, 0, 0}), 5); // the end too
    EXPECT_FLOAT_EQ(trace({5, 0, 9, 1}, down), 8);            // a segment has its start's radius
    EXPECT_FLOAT_EQ(trace({4, 4, 9, 1}, down), -1);           // nothing leads back
    build(true, 3);
    // Closing the path adds a segment from the last point back to the first. It takes its radius
    // of 5 from the last point, so above (3, 3), which lies on its axis, the ray stops at 9 - 5 =
    // 4.
    EXPECT_FLOAT_EQ(trace({3, 3, 9, 1}, down), 4);
    // One point makes no segment, so an open path of one point leaves the collection empty. When
    // the path is closed, the point is joined to itself and becomes a ball of radius 1, met at 9 -
    // 1 = 8.
    build(false, 1);
    EXPECT_TRUE(mpCollection->isEmpty());
    EXPECT_FLOAT_EQ(trace({0, 0, 9, 1}, down), -1);
    build(true, 1);
    EXPECT_FLOAT_EQ(trace({0, 0, 9, 1}, down), 8);
}

// Otherwise a see-through thread would have a dark spot at every joint.
TEST_F(PrimitiveCollectionTest, APathIsOneBodyForRaysThatPassThroughIt) {
    mpCollection->beginPrimitives();
    for (const PathPoint& point : {At(0, 0, 0), At(10, 0, 0), At(20, 3, 0), At(30, 3, 0)})
        mpCollection->addCylinderPathPoint(point);
    mpCollection->addCylinderPath();
    mpCollection->endPrimitives();
    for (int i = 0; i < 200; ++i) {
        const float x = 5.03f + 0.1f * i;
        // The start follows the middle of the path: y is 0 up to x = 10, rises by 0.3 for each
        // unit and stays at 3 from x = 20. The rays thus go down through both inner joints and
        // their surroundings.
        float4 origin(x, std::clamp(0.3f * (x - 10), 0.0f, 3.0f), 5, 1);
        const Primitive* left = nullptr;
        int surfaces = 0;
        // Nine is only a stop for rays that would go on for ever; a correct ray leaves the loop
        // after its second surface.
        for (; surfaces < 9; ++surfaces) {
            Ray ray(origin, {0.1f, 0, -1, 0});
            // Each ray goes on from the last hit and names the primitive that it has just met, so
            // that rounding doesn't make it find the same surface again.
            ray.mpSkip = left;
            ray.mfTMin = 1e-5f;
            left = mpCollection->traceClosest(&ray);
            if (!left) break;
            origin = ray.hitPoint();
        }
        // One surface on the way in and one on the way out. The parts of neighbouring tubes and
        // balls that lie inside the path must not be counted.
        EXPECT_EQ(surfaces, 2) << i;
    }
}

// What is seen through a surface is looked for from the place that the surface tells. Away from the
// surface, a ray would meet the same one for ever.
TEST_F(PrimitiveCollectionTest, RaysPassThroughPathsOfAnyShape) {
    constexpr int kPoints = 5;
    Random random;
    for (int i = 0; i < 500; ++i) {
        mpCollection->beginPrimitives();
        for (int point = 0; point < kPoints; ++point) {
            const float4 place = random.Point(5);
            mpCollection->addConePathPoint(At(place.x, place.y, place.z, random(0.01f, 3)));
        }
        mpCollection->addConePath();
        mpCollection->endPrimitives();
        float4 origin = random.Point(3);
        // High above the path, so that the first ray starts outside of it.
        origin.z = 20;
        const Primitive* left = nullptr;
        int surfaces = 0;
        // The loop ends one surface after the allowed number, so a ray that is caught on one
        // surface fails the test instead of hanging it.
        for (; surfaces <= 2 * kPoints; ++surfaces) {
            Ray ray(origin, {0, 0.1f, -1, 0});
            ray.mpSkip = left;
            ray.mfTMin = 1e-5f;
            left = mpCollection->traceClosest(&ray);
            if (!left) break;
            HitAttributes hit;
            left->fillHitRecord(ray.hitPoint(), &hit);
            // The next ray starts from the record's position and not from the ray's own hit point.
            // Both have to agree to 1e-3, or the ray would begin off the surface that it is told
            // to skip.
            origin = hit.mPosition;
            ExpectNear(origin, ray.hitPoint(), 1e-3f);
        }
        EXPECT_LE(surfaces, 2 * kPoints);
    }
}

TEST_F(PrimitiveCollectionTest, LeavesOutWhatHasNoPlace) {
    const TraceRecorder trace;
    const float nan = std::numeric_limits<float>::quiet_NaN();
    mpCollection->beginPrimitives();
    // Every hundredth point, beginning with 50, has no usable y. Each of them takes the two
    // segments that it belongs to out of the path.
    for (int i = 0; i <= 1000; ++i)
        mpCollection->addCylinderPathPoint(At(static_cast<float>(i), i % 100 == 50 ? nan : 0, 0));
    mpCollection->addCylinderPath();
    mpCollection->addSphere(At(nan, 0, 0));
    mpCollection->addSphere(At(0, 0, 0, std::numeric_limits<float>::infinity()));
    // Positions without numbers, and a sphere of infinite radius, are dropped without a message. A
    // tube or cone whose radius is NaN is reported, as the next steps show.
    EXPECT_EQ(trace.text(), "");
    for (int i = 0; i < 2; ++i)
        mpCollection->addCylinderPathPoint(At(0, 50, 0, nan));
    mpCollection->addCylinderPath();
    EXPECT_NE(trace.text().find("The tube's radius isn't finite"), std::string::npos);
    for (int i = 0; i < 2; ++i)
        mpCollection->addConePathPoint(At(0, 50, 0, nan));
    mpCollection->addConePath();
    EXPECT_NE(trace.text().find("The cone's radii aren't finite"), std::string::npos);
    mpCollection->endPrimitives();

    for (int i = 0; i < 1000; ++i) {
        // Segments 49 and 50 of each hundred touch the broken point. Over the others the tube of
        // radius 1 has to be met at 9 - 1 = 8.
        if (i % 100 == 49 || i % 100 == 50) continue; // no segment, only its neighbours' ends
        // The recorder above has the same name as the fixture's method, so the method can only be
        // reached through this.
        EXPECT_NEAR(this->trace({static_cast<float>(i) + 0.5f, 0, 9, 1}, {0, 0, -1, 0}), 8, 1e-5f);
    }
}

TEST_F(PrimitiveCollectionTest, MovesOnlyTheFarEndOfARay) {
    mpCollection->beginPrimitives();
    mpCollection->addSphere(At(0, 0, 0));
    mpCollection->addSphere(At(0, 5, 0));
    mpCollection->endPrimitives();
    // Balls of radius 1 stand at y = 0 and y = 5. The ray at 2.5 passes between them and hits
    // neither, but traceClosest still lowers a far end of 1e16 to 1e12, while traceAny leaves it
    // alone. At y = 9 the ray passes by the whole collection and neither search touches it. So a
    // changed mfTMax alone doesn't prove a hit.
    const struct {
        const char* mpWhat;
        float4 mOrigin;
        float mfTMin, mfTMax, mfClosest, mfAny;
    } cases[] = {
        {"hit", {-5, 0, 0, 1}, 0, 100, 4, 4},
        {"hit, near end far below the far one", {-5, 0, 0, 1}, 0.5f, 1e12f, 4, 4},
        {"from inside", {-5, 0, 0, 1}, 4.5f, 1e16f, 6, 6},
        {"between the balls", {-5, 2.5f, 0, 1}, 0, 1e16f, 1e12f, 1e16f},
        {"beside everything", {-5, 9, 0, 1}, 0, 1e16f, 1e16f, 1e16f},
        {"too far", {-5, 0, 0, 1}, 0, 3, 3, 3},
        {"no length", {0, 0, 0, 1}, 0, 0, 0, 0},
    };
    for (const auto& test : cases) {
        for (const Query& query : kQueries) {
            Ray ray(test.mOrigin, {1, 0, 0, 0});
            ray.mfTMin = test.mfTMin;
            ray.mfTMax = test.mfTMax;
            const bool isAny = query.trace == &PrimitiveSet::traceAny;
            (mpCollection.get()->*query.trace)(&ray, query.recurse);
            EXPECT_FLOAT_EQ(ray.mfTMax, isAny ? test.mfAny : test.mfClosest) << test.mpWhat;
            // The near end belongs to the caller and has to come back unchanged, even when the
            // search narrows the span.
            EXPECT_EQ(ray.mfTMin, test.mfTMin);
        }
    }
}

TEST_F(PrimitiveCollectionTest, SquashesTubesByTheirRadii) {
    mpCollection->setTubeRadii(0.2f, 0.1f);
    mpCollection->beginPrimitives();
    PathPoint point = At(0, 0, 0);
    point.mbHasDirection = true;
    point.mDirection[0] = point.mDirection[1] = 1;
    mpCollection->addSphere(point);
    mpCollection->endPrimitives();
    // Height is scaled by the second radius over the first, 0.1 / 0.2 = 0.5. The ball's top is
    // therefore at y = 0.5, which is 9.5 below the start.
    EXPECT_FLOAT_EQ(trace({0, 10, 0, 1}, {0, -1, 0, 0}), 9.5f);

    HitAttributes hit;
    mpCollection->getPrimitive(0)->fillHitRecord({0, 0.5f, 0, 1}, &hit);
    ExpectNear(hit.mPosition, {0, 0.5f, 0, 1});
    // The normal that the client gives is only brought to length 1. The squashing changes the
    // ball's shape but not this direction.
    ExpectNear(hit.mNormal, normalize(float4(1, 1, 0, 0)));

    const TraceRecorder trace;
    // A radius of 0 on either side is refused with a message, and the collection goes on answering
    // as before. As a divisor it would ruin the scale.
    mpCollection->setTubeRadii(0, 0.1f);
    mpCollection->setTubeRadii(0.2f, 0);
    EXPECT_NE(trace.text(), "");
    EXPECT_FLOAT_EQ(this->trace({0, 10, 0, 1}, {0, -1, 0, 0}), 9.5f);
}

// A shader that does nothing. The test only needs objects that it can tell apart by their address.
class PlainShader : public Shader {
public:
    ShadedColor shade(const Ray&, const HitAttributes&, RenderContext&) const override {
        return {};
    }
    uint32_t getRequiredAttributes() const override { return 0; }
};

TEST_F(PrimitiveCollectionTest, GivesPrimitivesTheCurrentShader) {
    const Ref<IShader> shaders[] = {new PlainShader, new PlainShader};
    // Shaders can be registered only while a build is open.
    EXPECT_FALSE(mpCollection->registerShader(0, shaders[0])); // nothing is being built
    mpCollection->beginPrimitives();
    EXPECT_TRUE(mpCollection->registerShader(0, shaders[0]));
    // Ids may lie as far apart as the type allows, so they can't be used as places in an array.
    EXPECT_TRUE(mpCollection->registerShader(INT32_MAX, shaders[1]));
    EXPECT_FALSE(mpCollection->registerShader(1, nullptr));
    EXPECT_FALSE(mpCollection->registerShader(-1, shaders[0]));
    {
        const TraceRecorder trace;
        // An id that is taken keeps its first shader. The check of the first sphere below would
        // fail if this call had replaced it.
        EXPECT_FALSE(mpCollection->registerShader(0, shaders[1]));
        EXPECT_NE(trace.text().find("There is already a shader with this id"), std::string::npos);
    }
    // No shader has the id 5. The third sphere must get no pre-shader, rather than one of the
    // others.
    const int32_t ids[] = {0, INT32_MAX, 5};
    for (int i = 0; i < 3; ++i) {
        mpCollection->setCurrentShaderID(ids[i]);
        mpCollection->addSphere(At(static_cast<float>(i) * 10, 0, 0));
    }
    // A second call during an open build must not throw away the spheres and shaders that are
    // there.
    mpCollection->beginPrimitives(); // goes on with the open build
    mpCollection->endPrimitives();

    const Ref<ILightCollection> lights(new LightCollection);
    // Set after the build, the lights still have to reach the hit record.
    mpCollection->setSecondLightCollection(lights);
    // Both sides are compared as the address of the Shader part, because a pointer to another base
    // of the same object may hold a different address.
    const void* const expected[] = {static_cast<Shader*>(Ref<Shader>(shaders[0]).get()),
                                    static_cast<Shader*>(Ref<Shader>(shaders[1]).get()), nullptr};
    for (int i = 0; i < 3; ++i) {
        Ray ray({static_cast<float>(i) * 10, 0, 9, 1}, {0, 0, -1, 0});
        const Primitive* primitive = mpCollection->traceClosest(&ray, true);
        ASSERT_TRUE(primitive);
        const PreShader* preShader = primitive->mpPreShader;
        EXPECT_EQ(preShader ? preShader->mpShader : nullptr, expected[i]);
        if (!preShader) continue;

        HitAttributes hit;
        // The pre-shader turns an index and a hit point into a full hit record. It also enters
        // where the hit belongs: the face, the geometry and the light collections.
        preShader->preShade(primitive->mIndex, float4(0.0f), ray.hitPoint(), &hit);
        EXPECT_NEAR(hit.mNormal.z, 1, 1e-5f);
        EXPECT_EQ(hit.mnFace, primitive->mIndex);
        EXPECT_EQ(hit.mpGeometry, mpCollection.get());
        // A first light collection was never set, so the record has to say null and not fall back
        // on the second.
        EXPECT_EQ(hit.mpLightCollection, nullptr);
        EXPECT_EQ(hit.mpSecondLightCollection, Ref<LightCollection>(lights).get());
    }
}

TEST(PrimitiveCollectionMemory, IsGivenBackAndMayRunOut) {
    // Declared before the collections, so it is still there when the last of them gives its memory
    // back.
    CountingAllocator allocator;
    for (int refuseAfter = 1; refuseAfter < 8; ++refuseAfter) {
        const Ref<PrimitiveCollection> collection(new PrimitiveCollection);
        collection->beginPrimitives();
        collection->addSphere(At(0, 0, 0));
        // The refusal starts only after the sphere is in, so each round has one primitive that
        // must survive.
        allocator.mnRefuseAfter = refuseAfter;
        bool isComplete = false;
        try {
            for (int path = 0; path < 6; ++path) {
                for (int i = 0; i < 8; ++i)
                    collection->addCylinderPathPoint(At(static_cast<float>(i) * 5, 0, 0));
                collection->addCylinderPath();
            }
            collection->endPrimitives();
            // Reached only if no allocation was refused on the way, as the exception jumps past
            // it.
            isComplete = true;
        } catch (const std::bad_alloc&) {
        }
        allocator.mnRefuseAfter = -1;
        // The whole build needs four blocks, so limits of 1 to 3 break it off at different steps
        // and from 4 on it succeeds.
        EXPECT_EQ(isComplete, refuseAfter >= 4) << refuseAfter; // points, tubes, tree and sorting
        // With memory again, what was added before can still be built.
        collection->endPrimitives();
        Ray ray({0, 0, 9, 1}, {0, 0, -1, 0});
        EXPECT_TRUE(collection->traceClosest(&ray, true));
    }
    // Each round's collection is released at the end of the round, so by now no block may be left.
    EXPECT_TRUE(allocator.mBlocks.empty());
    EXPECT_EQ(allocator.mnForeignBlocks, 0);
}

} // namespace
