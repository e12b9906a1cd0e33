/*
 * Changes a scene, asks it for a ray tree and checks that rays, mesh lights and volumes agree with
 * the change. The fixture holds a scene, a root group and a shader; tests hang squares below the
 * root and must call setRoot before there is a tree. Many look through lookDownAt, where the
 * shader tells which square was met. A recording light counts builds to show when the scene did
 * work, and an allocator that refuses blocks shows what a failed attempt leaves behind.
 */
#include "zyn/scene/Scene.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <random>

#include "../CountingAllocator.h"
#include "../SceneParts.h"
#include "../TraceRecorder.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/lighting/ShadingPoint.h"
#include "zyn/lights/mesh/MeshLight.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/tracing/RenderContext.h"

namespace {

using namespace ZYN;

class SceneTest : public testing::Test {
protected:
    // The shader that a ray straight down at (x, y) meets; null when it meets nothing.
    const Shader* lookDownAt(float x, float y) {
        // The tree is prepared again for each look, so a change made just before must show. Having
        // no tree gives null like a miss; tests that care about the difference call
        // prepareRayQuery themselves.
        const RayQueryTree* tree = mpScene->prepareRayQuery();
        if (!tree) return nullptr;
        Ray ray({x, y, 100, 1}, {0, 0, -1, 0});
        traceTreeClosest<CULL_NONE>(*tree, &ray);
        return ray.mpHit ? ray.mpHit->mpPreShader->mpShader : nullptr;
    }

    const Ref<Scene> mpScene = new Scene;
    const Ref<GeometryGroupInst> mpRoot = new GeometryGroupInst;
    const Ref<PlainShader> mpShader = new PlainShader;
};

// Most things stay where they are, and keep their part of the tree. Rays meet the same as in a
// scene that was just made.
TEST_F(SceneTest, FollowsThingsThatMoveComeAndGo) {
    constexpr int kThings = 40;
    const Ref<OwnedMesh> square = MakeSquare(16);
    std::vector<Ref<GeometryInst>> things;
    std::vector<Ref<PlainShader>> shaders;
    // Both vectors grow together, so shaders[i] belongs to things[i] and identifies it when a ray
    // meets it.
    const auto add = [&](float x) {
        shaders.push_back(new PlainShader);
        things.push_back(Place(square, Ref<IShader>(shaders.back())));
        things.back()->setTransformer(MoveBy(x, 0, 0));
        mpRoot->addChild(things.back());
    };
    for (int i = 0; i < kThings; ++i)
        add(2.0f * i);
    mpScene->setRoot(mpRoot);
    EXPECT_EQ(lookDownAt(0.3f, 0.3f), shaders[0].get());

    things[0]->setTransformer(MoveBy(0, 5, 0));
    EXPECT_EQ(lookDownAt(0.3f, 0.3f), nullptr);
    EXPECT_EQ(lookDownAt(0.3f, 5.3f), shaders[0].get());
    EXPECT_EQ(lookDownAt(2.3f, 0.3f), shaders[1].get());
    // A second thing moves after the first has already left its old place. Both must then be found
    // at their new places, and the first must not fall back.
    things[1]->setTransformer(MoveBy(2, 5, 0));
    EXPECT_EQ(lookDownAt(2.3f, 0.3f), nullptr);
    EXPECT_EQ(lookDownAt(0.3f, 5.3f), shaders[0].get());
    EXPECT_EQ(lookDownAt(2.3f, 5.3f), shaders[1].get());

    add(-4);
    // The late one got index 40, which is kThings, and stands at x = -4.
    EXPECT_EQ(lookDownAt(-3.7f, 0.3f), shaders[kThings].get());
    mpRoot->removeChild(things[0]);
    mpRoot->removeChild(things[7]);
    EXPECT_EQ(lookDownAt(0.3f, 5.3f), nullptr);
    EXPECT_EQ(lookDownAt(14.3f, 0.3f), nullptr);

    for (int i = 10; i < 30; ++i) // too many for a tree of their own
        things[i]->setTransformer(MoveBy(2.0f * i, 9, 0));
    // Starts at 8 because 0 and 7 are removed and 1 was moved to another row. Things 10 to 29 are
    // looked for at y = 9.3, the others at 0.3.
    for (int i = 8; i < kThings; ++i)
        EXPECT_EQ(lookDownAt(2 * i + 0.3f, i >= 10 && i < 30 ? 9.3f : 0.3f), shaders[i].get()) << i;
}

// What rays straight down meet at four places at once, as a camera asks.
std::array<const Shader*, 4> LookDownAt(const RayQueryTree& tree, const float4& x,
                                        const float4& y) {
    RayPacket4 packet{};
    packet.mOrigin[0] = x;
    packet.mOrigin[1] = y;
    packet.mOrigin[2] = float4(100.0f);
    // Tiny instead of zero, so that the reciprocals stay finite at about 1e20. Over the 100 units
    // down to the squares the rays drift by just 1e-18.
    packet.mDirection[0] = packet.mDirection[1] = float4(1e-20f);
    packet.mDirection[2] = float4(-1.0f);
    for (int axis = 0; axis < 3; ++axis)
        packet.mInverseDirection[axis] = reciprocal(packet.mDirection[axis]);
    packet.mMaxDistance = float4(kBigValuef);
    traceTreePacket4<CULL_NONE>(tree, &packet);
    std::array<const Shader*, 4> seen = {};
    for (int i = 0; i < 4; ++i)
        if (packet.mpHit[i]) seen[i] = packet.mpHit[i]->mpPreShader->mpShader;
    return seen;
}

// Squares over the cells of a board, of which a ray from above meets the highest. Clients change
// them in any order, ask in between, and show them in several scenes.
class Board {
public:
    // The 40 squares of the start don't fit side by side on 6 * 6 = 36 cells, so some lie above
    // others from the beginning.
    static constexpr int kCells = 6; // along each side

    explicit Board(const Ref<GeometryGroupInst>& root) : mpRoot(root) {
        for (int i = 0; i < 40; ++i)
            add();
    }

    // Makes one random change to the real objects and the same change to the Square that describes
    // them. If the two drift apart, seenFromAbove and countGlowingTriangles predict the wrong
    // answer.
    void change() {
        const int what = below(9);
        // Adding whenever there are fewer than 20 keeps at least 19 squares on the board, so the
        // choice below never divides by zero.
        if (what == 0 || mSquares.size() < 20) return add();
        const size_t which = below(int(mSquares.size()));
        Square& square = mSquares[which];
        if (what == 1) {
            // The instance leaves the root first, because erasing moves later squares down and
            // `square` would then refer to another one.
            mpRoot->removeChild(square.mpInstance);
            mSquares.erase(mSquares.begin() + which);
        } else if (what == 2) {
            place(&square);
        } else if (what == 3) { // without a word to the instance
            const int x = below(kCells);
            // The transformer already holds the old cell, so it is moved by the difference: from 2
            // to 5 is 3. mnX changes afterwards because the difference needs its old value.
            square.mpPlace->translate(float(x - square.mnX), 0, 0);
            square.mnX = x;
        } else if (what == 4) {
            square.mpShader = new PlainShader(below(4) == 0);
            square.mpInstance->setShader(square.mpShader);
        } else if (what == 5) {
            // The shader object stays the same and just its answer changes, so comparing shader
            // pointers could not reveal this to a scene.
            square.mpShader->setEmissive(!square.mpShader->isEmissive());
        } else if (what == 6) {
            square.mpMesh = mMeshes[below(int(std::size(mMeshes)))];
            square.mpInstance->setGeometry(square.mpMesh);
        } else {
            float box[6]; // makes meshes that no scene has seen
            // A 7 measures the whole group and an 8 a single instance. The box itself is thrown
            // away.
            const Ref<BaseGeometryInst> asked = what == 7
                                                    ? Ref<BaseGeometryInst>(mpRoot)
                                                    : Ref<BaseGeometryInst>(square.mpInstance);
            asked->getBounds(&box[0], &box[1], &box[2], &box[3], &box[4], &box[5]);
        }
    }

    // The expected answer, found by going through all squares without a tree. Heights are unique,
    // so two squares in a cell never tie.
    const Shader* seenFromAbove(int x, int y) const {
        const Square* highest = nullptr;
        for (const Square& square : mSquares)
            if (square.mnX == x && square.mnY == y && (!highest || square.mnZ > highest->mnZ))
                highest = &square;
        return highest ? highest->mpShader.get() : nullptr;
    }

    size_t countGlowingTriangles() const {
        size_t count = 0;
        for (const Square& square : mSquares)
            if (square.mpShader->isEmissive()) count += square.mpMesh->mIndices.size() / 3;
        return count;
    }

    // Gives 0 to end - 1, and end must be positive. The remainder is taken unsigned, as a random
    // value cast to int first could be negative.
    int below(int end) { return int(mEngine() % uint32_t(end)); }

private:
    // What the test believes about one square, next to the objects that should behave that way.
    struct Square {
        Ref<GeometryInst> mpInstance;
        Ref<OwnedMesh> mpMesh;
        Ref<PlainShader> mpShader;
        Ref<ConstTransformer> mpPlace;
        int mnX, mnY, mnZ;
    };

    void add() {
        Square square;
        square.mpMesh = mMeshes[below(int(std::size(mMeshes)))];
        square.mpShader = new PlainShader(below(4) == 0);
        square.mpInstance = Place(square.mpMesh, square.mpShader);
        // Needs mpInstance to be set, as the transformer is handed to it.
        place(&square);
        mpRoot->addChild(square.mpInstance);
        mSquares.push_back(square);
    }

    void place(Square* square) {
        square->mnX = below(kCells);
        square->mnY = below(kCells);
        // A placed square always lands on top. At most 3 changes in each of 2000 steps, after 40
        // squares at the start, give 6040 placings and a height of 60.4, still below the rays'
        // start at 100.
        square->mnZ = ++mnHighest;
        square->mpPlace = MoveBy(float(square->mnX), float(square->mnY), 0.01f * square->mnZ);
        square->mpInstance->setTransformer(square->mpPlace);
    }

    const Ref<GeometryGroupInst> mpRoot;
    // Squares share these three meshes, so one mesh usually stands in many places at once.
    const Ref<OwnedMesh> mMeshes[3] = {MakeSquare(1), MakeSquare(3), MakeSquare(9)};
    std::vector<Square> mSquares;
    int mnHighest = 0;
    // Starts from the default seed, so a failing step fails again in the next run.
    std::mt19937 mEngine;
};

TEST_F(SceneTest, AnswersLikeANewOneWhateverWasDoneBefore) {
    // Declared before the scenes and so destroyed after them.
    CountingAllocator memory;
    const Ref<GeometryGroupInst> root(new GeometryGroupInst);
    Board board(root);
    struct {
        Ref<Scene> mpScene = new Scene;
        Ref<RecordingMeshLight> mpLight = new RecordingMeshLight;
    } shown[2];
    for (const auto& [scene, light] : shown) {
        scene->setRoot(root);
        scene->setMeshLight(light);
    }
    int refused = 0, kept = 0;
    for (int step = 0; step < 2000; ++step) {
        for (int changes = board.below(4); changes > 0; --changes)
            board.change();
        // One of the two scenes is asked in a step. The other falls behind and later has to catch
        // up with several rounds of changes, some of which the first has already taken in.
        const auto& [scene, light] = shown[board.below(2)];
        // Now and then the root is taken away and given back at once, so the scene has to start
        // over.
        if (board.below(50) == 0) scene->setRoot(nullptr);
        if (!scene->getRoot()) scene->setRoot(root);
        if (board.below(10) == 0) {
            // Preparing may get up to 29 blocks before one is refused. Whatever the attempt had
            // done by then, the next one below must give a complete tree.
            memory.mnRefuseAfter = board.below(30);
            refused += !scene->prepareRayQuery();
            memory.mnRefuseAfter = -1;
        }
        // Read after the refused attempt, so that `kept` counts the full attempts that left the
        // light as it was.
        const int builds = light->mnBuilds;
        const RayQueryTree* tree = scene->prepareRayQuery();
        ASSERT_TRUE(tree);
        kept += light->mnBuilds == builds;
        ASSERT_EQ(light->mEmitters.size(), board.countGlowingTriangles()) << step;
        for (int cell = 0; cell < Board::kCells * Board::kCells; ++cell) {
            const int x = cell % Board::kCells, y = cell / Board::kCells;
            Ray ray({x + 0.3f, y + 0.45f, 100, 1}, {0, 0, -1, 0});
            traceTreeClosest<CULL_NONE>(*tree, &ray);
            ASSERT_EQ(ray.mpHit ? ray.mpHit->mpPreShader->mpShader : nullptr,
                      board.seenFromAbove(x, y))
                << step;
            // Four points inside the same cell, so the packet must meet one and the same square
            // four times and agree with the single ray above.
            const float4 across = float4(float(x)) + float4(0.3f, 0.6f, 0.3f, 0.6f);
            const float4 up = float4(float(y)) + float4(0.45f, 0.45f, 0.85f, 0.85f);
            for (const Shader* seen : LookDownAt(*tree, across, up))
                ASSERT_EQ(seen, board.seenFromAbove(x, y)) << step;
        }
    }
    // Both counts show that the random steps did reach failed attempts and reused lights.
    EXPECT_GT(refused, 20);
    EXPECT_GT(kept, 100);
}

TEST_F(SceneTest, StartsEmptyUnderGreyBackgrounds) {
    EXPECT_FALSE(mpScene->getCamera());
    EXPECT_FALSE(mpScene->getRoot());
    EXPECT_FALSE(mpScene->isCulling());
    EXPECT_EQ(mpScene->getRayEpsilon(), 1e-5f);
    for (int i = 0; i < 3; ++i) {
        ASSERT_TRUE(mpScene->getBackground(i));
        EXPECT_EQ(mpScene->getBackground(i)->getConstantColor().mColor.y, 0.7f);
    }
    EXPECT_FALSE(mpScene->prepareCamera(4, 4));
    EXPECT_FALSE(mpScene->prepareRayQuery());
}

TEST_F(SceneTest, CullingIsASwitchAndAParameter) {
    // The two calls take different numbers but work on one switch: what 1 turned on, 2 turns off.
    mpScene->enableCulling(1);
    EXPECT_TRUE(mpScene->isCulling());
    mpScene->disableCulling(2);
    EXPECT_FALSE(mpScene->isCulling());
    EXPECT_TRUE(mpScene->setParameter("Backface Culling", true));
    EXPECT_TRUE(mpScene->isCulling());
}

TEST_F(SceneTest, LightsNeedNoPrimitiveCollectionFirst) {
    // Listens from before the first call, so that the message looked for at the end can't be
    // missed.
    TraceRecorder trace;
    const Ref<LightCollection> lights(new LightCollection);
    mpScene->setLightCollection(lights);
    ASSERT_TRUE(mpScene->getPrimitiveCollection());
    EXPECT_EQ(mpScene->getPrimitiveCollection()->getLightCollection(), lights.get());

    const PrimitiveCollection* kept = mpScene->getPrimitiveCollection();
    // A collection that is there is neither replaced by another name nor removed by null.
    mpScene->ensurePrimitiveCollection("another");
    mpScene->setPrimitiveCollection(nullptr);
    EXPECT_EQ(mpScene->getPrimitiveCollection(), kept);
    EXPECT_NE(TraceRecorder::text().find("The scene has no primitive collection"),
              std::string::npos);
}

TEST_F(SceneTest, NoticesWhatChangesBelowTheRoot) {
    const Ref<GeometryInst> square = Place(MakeSquare(4), mpShader);
    mpRoot->addChild(square);
    mpScene->setRoot(mpRoot);
    EXPECT_EQ(lookDownAt(0.3f, 0.3f), mpShader.get());

    // The bounds make new meshes, and the old ones are gone before the scene hears of it.
    const Ref<PlainShader> other(new PlainShader);
    square->setTransformer(MoveBy(5, 0, 0));
    square->setShader(other);
    float bounds[6];
    mpRoot->getBounds(&bounds[0], &bounds[1], &bounds[2], &bounds[3], &bounds[4], &bounds[5]);
    EXPECT_EQ(bounds[0], 5);
    EXPECT_EQ(lookDownAt(5.3f, 0.3f), other.get());
    EXPECT_FALSE(lookDownAt(0.3f, 0.3f));

    const Ref<OwnedMesh> wide = MakeSquare();
    square->setGeometry(wide);
    // Writing into the array tells nobody; touch() is what announces it. The square then reaches
    // from x = 5 to 8, and the look at 7.5 would miss the old width of 1.
    for (float& position : wide->mPositions)
        position *= 3;
    wide->touch();
    EXPECT_TRUE(lookDownAt(7.5f, 2));
}

TEST_F(SceneTest, RebuildsOnlyAfterAChange) {
    mpRoot->addChild(Place(MakeSquare(), mpShader));
    // An instance without geometry must neither prevent a tree nor look like a change each time.
    mpRoot->addChild(new GeometryInst); // holds nothing
    mpScene->setRoot(mpRoot);
    const Ref<RecordingMeshLight> light(new RecordingMeshLight);
    mpScene->setMeshLight(light);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(mpScene->prepareRayQuery());
    EXPECT_EQ(light->mnBuilds, 1);
    // The root's own transformer counts as a change, and again just the first of three calls
    // builds.
    mpRoot->setTransformer(MoveBy(1, 0, 0));
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(mpScene->prepareRayQuery());
    EXPECT_EQ(light->mnBuilds, 2);
}

TEST_F(SceneTest, AGroupGrowsAfterItWasMeasured) {
    mpRoot->addChild(Place(new OwnedMesh({0, 0, 0, 1, 0, 0, 0, 1, 0}, {0, 1, 2}), mpShader));
    mpScene->setRoot(mpRoot);
    EXPECT_TRUE(mpScene->prepareRayQuery());
    float bounds[6];
    mpRoot->getBounds(&bounds[0], &bounds[1], &bounds[2], &bounds[3], &bounds[4], &bounds[5]);

    // Adds 50 * 50 * 2 = 5000 triangles to a group that was measured with one. The loops look at
    // each of them, so none may be lost to a size remembered from before.
    constexpr int kCells = 50;
    const Ref<GeometryInst> large = Place(MakeSquare(kCells), mpShader);
    large->setTransformer(MoveBy(10, 0, 0));
    mpRoot->addChild(large);
    for (int y = 0; y < kCells; ++y)
        for (int x = 0; x < kCells; ++x)
            for (const float inCell : {0.3f, 0.7f}) // off the diagonal, on both sides
                ASSERT_TRUE(lookDownAt(10 + (x + inCell) / kCells, (y + 0.5f) / kCells));
}

TEST_F(SceneTest, ARemovedInstanceIsGone) {
    Ref<GeometryInst> square = Place(MakeSquare(), mpShader);
    mpRoot->addChild(square);
    mpRoot->addChild(Place(MakeSquare(), new PlainShader));
    mpScene->setRoot(mpRoot);
    // Two squares lie in the same place and either may be met, so which one it is can't be asked
    // until one is gone.
    EXPECT_TRUE(lookDownAt(0.5f, 0.4f));
    mpRoot->removeChild(square);
    // Drops the test's own reference too, so the scene can't count on the instance still being
    // there.
    square = nullptr;
    EXPECT_TRUE(lookDownAt(0.5f, 0.4f));
    EXPECT_NE(lookDownAt(0.5f, 0.4f), mpShader.get());
}

// The scene shows its root where the root itself stands, whatever group it joins before or after.
TEST_F(SceneTest, TheRootHasAPlaceOfItsOwn) {
    mpRoot->addChild(Place(MakeSquare(), mpShader));
    const Ref<GeometryGroupInst> before(new GeometryGroupInst), after(new GeometryGroupInst);
    before->setTransformer(MoveBy(10, 0, 0));
    after->setTransformer(MoveBy(20, 0, 0));
    // The root joins a group moved by 10 and is still seen at 0.5: the scene leaves out the places
    // of groups above its root.
    before->addChild(mpRoot);
    mpScene->setRoot(mpRoot);
    EXPECT_TRUE(lookDownAt(0.5f, 0.4f));
    before->removeChild(mpRoot);
    after->addChild(mpRoot);
    EXPECT_TRUE(lookDownAt(0.5f, 0.4f));
    EXPECT_FALSE(lookDownAt(20.5f, 0.4f));

    mpScene->setRoot(nullptr);
    // The node left is the one in `after`; the scene's own went with setRoot(nullptr).
    EXPECT_EQ(mpRoot->getNodes().size(), 1u);
}

TEST_F(SceneTest, TheRootMayLeaveAGroupThatHoldsItTwice) {
    const Ref<RecordingMeshLight> light(new RecordingMeshLight);
    mpScene->setMeshLight(light);
    mpRoot->addChild(Place(MakeSquare(), mpShader));
    const Ref<GeometryGroupInst> pair(new GeometryGroupInst);
    pair->addChild(mpRoot);
    pair->addChild(mpRoot);
    // Measures the root as a child of the pair before the scene takes it, so what was made for
    // that place must not be needed once the root has left.
    pair->getFirstNode()->getBounds();
    mpScene->setRoot(mpRoot);
    EXPECT_EQ(lookDownAt(0.5f, 0.4f), mpShader.get());
    pair->removeChild(mpRoot);
    EXPECT_EQ(lookDownAt(0.5f, 0.4f), mpShader.get());
    EXPECT_EQ(light->mnBuilds, 2);
}

TEST_F(SceneTest, OneMeshIsSeenAtEveryPlace) {
    const Ref<GeometryInst> square = Place(MakeSquare(), mpShader);
    const Ref<GeometryGroupInst> moved(new GeometryGroupInst);
    // The same instance hangs below the root directly and again below a group moved by 3. It
    // covers x from 0 to 1 and from 3 to 4, and the look at 2 falls into the gap.
    moved->addChild(square);
    moved->setTransformer(MoveBy(3, 0, 0));
    mpRoot->addChild(square);
    mpRoot->addChild(moved);
    mpScene->setRoot(mpRoot);
    EXPECT_TRUE(lookDownAt(0.5f, 0.4f));
    EXPECT_FALSE(lookDownAt(2, 0.4f));
    EXPECT_TRUE(lookDownAt(3.5f, 0.4f));
}

TEST_F(SceneTest, TheMeshLightFollowsTheGlowingTriangles) {
    const Ref<RecordingMeshLight> light(new RecordingMeshLight);
    mpScene->setMeshLight(light);
    mpRoot->addChild(Place(MakeSquare(), mpShader));
    mpRoot->setTransformer(MoveBy(0, 0, 2));
    mpScene->setRoot(mpRoot);
    mpScene->prepareRayQuery();
    EXPECT_TRUE(light->mEmitters.empty());

    mpShader->setEmissive(true);
    mpScene->prepareRayQuery();
    ASSERT_EQ(light->mEmitters.size(), 2u);
    // Emitters are given in world space: the root's move by 2 is already in them.
    EXPECT_EQ(light->mEmitters[1].mVertex.z, 2);
    EXPECT_LT(light->mSceneBounds.mvMin.z, 2.001f);
    EXPECT_GT(light->mSceneBounds.mvMax.x, 0.999f);

    // The light may outlive its scene and the meshes.
    mpScene->setRoot(nullptr);
    // Emptied by setRoot itself, without another prepareRayQuery.
    EXPECT_TRUE(light->mEmitters.empty());
}

TEST_F(SceneTest, ItsLampsShineAgainOnceThereIsMemory) {
    class Lamp : public PlainShader {
    public:
        // Throws as if memory ran out while the scene asks which triangles glow.
        bool isEmissive() const override { return mbHasMemory ? true : throw std::bad_alloc(); }
        uint32_t getEmissionStamp() const override { return mnStamp; }

        bool mbHasMemory = true;
        uint32_t mnStamp = 0;
    };
    CountingAllocator memory;
    const Ref<Scene> scene(new Scene);
    const Ref<Lamp> lamp(new Lamp);
    const Ref<MeshLight> light(new MeshLight);
    scene->setMeshLight(light);
    scene->setRoot(Place(MakeSquare(), lamp));
    RenderContext context;
    context.mpRayQuery = scene->prepareRayQuery();
    const Ray ray;
    const HitAttributes hit;
    const ShadingPoint point = {{}, {}, {}, {}, ray, hit, context};
    EXPECT_FALSE(light->isCulled(point));

    // Without a new stamp the scene would have no reason to ask the lamp again, and the failure
    // would not be reached.
    lamp->mnStamp = NextChangeStamp();
    lamp->mbHasMemory = false;
    memory.mnRefuseAfter = 0;
    EXPECT_THROW(scene->prepareRayQuery(), std::bad_alloc);
    lamp->mbHasMemory = true;
    // The stamp is the same as in the failed attempt. The scene must therefore not have noted it
    // as done, or the light would stay without its lamp.
    context.mpRayQuery = scene->prepareRayQuery();
    EXPECT_FALSE(light->isCulled(point));
}

TEST_F(SceneTest, WithoutMemoryThereIsNoTreeInsteadOfHalfAScene) {
    CountingAllocator memory;
    int refused = 0, complete = 0;
    // Each round allows one block more to a new scene, so the refusal wanders through all of the
    // preparation. Three complete trees end it, and 200 is a bound in case they never come.
    for (int blocks = 0; complete < 3 && blocks < 200; ++blocks) {
        const Ref<Scene> scene(new Scene);
        const Ref<GeometryGroupInst> root(new GeometryGroupInst);
        root->addChild(Place(MakeSquare(4), mpShader));
        scene->setRoot(root);
        memory.mnRefuseAfter = blocks;
        const RayQueryTree* tree = scene->prepareRayQuery();
        memory.mnRefuseAfter = -1;
        refused += !tree;
        complete += tree != nullptr;

        // The same scene is asked again, now with memory, and must not be stuck with what the
        // failed attempt left.
        tree = scene->prepareRayQuery();
        ASSERT_TRUE(tree);
        Ray ray({0.5f, 0.4f, 1, 1}, {0, 0, -1, 0});
        EXPECT_TRUE(traceTreeAny<CULL_NONE>(*tree, ray)) << blocks;
    }
    EXPECT_GT(refused, 5);
    EXPECT_EQ(complete, 3);
}

TEST_F(SceneTest, WeightsCountWhenSomethingIsInTheWay) {
    mpRoot->addChild(Place(MakeSquare(), mpShader));
    mpScene->setRoot(mpRoot);
    const float above[] = {0.5f, 0.4f, 1}, beside[] = {1.5f, 0.4f, 1}, down[] = {0, 0, -2};
    const float weights[] = {1, -9, 2, -9, 4, -9};
    // The stride is in bytes: 8 skips every second float, so 1 + 2 + 4 = 7 is summed. A wrong
    // stride would pick up a -9.
    EXPECT_EQ(mpScene->sumOccludedWeights(above, 3, down, 8, weights), 7);
    EXPECT_EQ(mpScene->sumOccludedWeights(above, 0, down, 8, weights), 0);
    EXPECT_EQ(mpScene->sumOccludedWeights(beside, 3, down, 8, weights), 0);
}

TEST_F(SceneTest, OccludedWeightsCountAgainOnceThereIsMemory) {
    CountingAllocator memory;
    const Ref<Scene> scene(new Scene);
    const Ref<GeometryInst> square = Place(MakeSquare(), mpShader);
    scene->setRoot(square);
    const float above[] = {0.5f, 0.4f, 1}, down[] = {0, 0, -2}, weight = 1;
    const auto sum = [&] { return scene->sumOccludedWeights(above, 1, down, 4, &weight); };
    EXPECT_EQ(sum(), 1);
    square->setTransformer(MoveBy(0.1f, 0, 0));
    memory.mnRefuseAfter = 0;
    // With a change pending and no memory the sum is 0, not an answer from the old tree. The
    // square still covers 0.5 after moving by 0.1, so the last sum must be 1 again.
    EXPECT_EQ(sum(), 0);
    memory.mnRefuseAfter = -1;
    EXPECT_EQ(sum(), 1);
}

// Clients ask for thousands of directions in a row.
TEST_F(SceneTest, OccludedWeightsLookForChangesOnlyAfterOne) {
    const Ref<GeometryInst> square = Place(MakeSquare(), mpShader);
    mpRoot->addChild(square);
    mpScene->setRoot(mpRoot);
    const float above[] = {0.5f, 0.4f, 1}, down[] = {0, 0, -2}, weight = 1;
    const auto isOccluded = [&] {
        return mpScene->sumOccludedWeights(above, 1, down, 4, &weight) == 1;
    };
    EXPECT_TRUE(isOccluded());
    // Starts listening after the first sum has prepared the tree. Silence during the second shows
    // that the scene did not go looking for changes.
    const TraceRecorder trace;
    EXPECT_TRUE(isOccluded());
    EXPECT_EQ(TraceRecorder::text(), "");
    square->setTransformer(MoveBy(5, 0, 0));
    EXPECT_FALSE(isOccluded());
    mpScene->setRoot(nullptr);
    EXPECT_FALSE(isOccluded());
    mpScene->setRoot(Place(MakeSquare(), mpShader));
    EXPECT_TRUE(isOccluded());
}

TEST(ConstantColorBackground, FollowsItsParameters) {
    const Ref<ConstantColorBackground> background(new ConstantColorBackground);
    EXPECT_EQ(background->getParameterCount(), 3);
    EXPECT_TRUE(background->setParameter("Brightness", 2.0f));
    EXPECT_TRUE(background->setParameter(2, 1.0f, 0.5f, 0.0f, 0.5f));
    background->setTint({{0.5f, 1, 1, 0}, {0, 0, 0, 0}});
    for (const ShadedColor& color :
         {background->shadeDirection(Ray()), background->shadeReflection(float4(0.0f), true)}) {
        // Colour, tint and brightness multiply: red is 1 * 0.5 * 2 = 1 and green is 0.5 * 1 * 2 =
        // 1.
        EXPECT_EQ(color.mColor.x, 1);
        EXPECT_EQ(color.mColor.y, 1);
        EXPECT_EQ(color.mColor.w, 0);
        EXPECT_EQ(color.mOpacity.x, 0.5f);
    }
    float rgba[4];
    EXPECT_TRUE(background->getParameter("Background Color", rgba));
    // Reads back the colour as it was set, without brightness or tint.
    EXPECT_EQ(rgba[1], 0.5f);
}

TEST_F(SceneTest, VolumesBelongToTheirScene) {
    struct Attached : RefCountedObject {};
    const Ref<OwnedMesh> solid = MakeSquare(), filled = MakeSquare();
    // The attached object is what makes a mesh a volume: `solid` has none and is not listed.
    filled->setUserRef(new Attached);
    const Ref<GeometryInst> smoke = Place(filled, mpShader), flat = Place(filled, mpShader);
    const Ref<ConstTransformer> place = MoveBy(10, 0, 0), flattened(new ConstTransformer);
    place->scale(2, 1, 1);
    flattened->scale(1, 1, 0); // has no inside
    smoke->setTransformer(place);
    flat->setTransformer(flattened);
    for (const Ref<GeometryInst>& child : {Place(solid, mpShader), smoke, flat})
        mpRoot->addChild(child);
    mpScene->setRoot(mpRoot);
    ASSERT_TRUE(mpScene->prepareRayQuery());
    // Of three children one remains: `solid` has nothing attached, and `flat` shares the filled
    // mesh but is pressed to zero thickness.
    ASSERT_EQ(mpScene->getVolumes().size(), 1u);

    const TransformedGeometry& mesh = *mpScene->getVolumes()[0];
    const float4 corner = TransformPoint(mesh.getMatrix(), {1, 1, 0, 1});
    EXPECT_TRUE(mesh.isAround(corner)); // the border belongs to it
    EXPECT_FALSE(mesh.isAround(corner + float4(0.01f, 0, 0, 0)));
    // Comparisons with NaN are false, so a check that just rejects what lies beyond a border would
    // let this point in.
    EXPECT_FALSE(mesh.isAround({std::nanf(""), 0.5f, 0.5f, 1}));

    const Ref<Scene> other(new Scene);
    // Shares a mesh with the first scene, but must not list that scene's volume.
    other->setRoot(Place(solid, mpShader));
    ASSERT_TRUE(other->prepareRayQuery());
    EXPECT_TRUE(other->getVolumes().empty());

    // `flat` stays behind with the same filled mesh, and still the list must become empty.
    mpRoot->removeChild(smoke);
    ASSERT_TRUE(mpScene->prepareRayQuery());
    EXPECT_TRUE(mpScene->getVolumes().empty());
}

} // namespace
