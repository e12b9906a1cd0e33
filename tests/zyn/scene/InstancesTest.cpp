// Instances, groups, and the render tree that they unfold into.
#include <gtest/gtest.h>

#include "../CountingAllocator.h"
#include "../LogRecorder.h"
#include "../SceneParts.h"
#include "../TraceRecorder.h"
#include "zyn/transformers/ConstVelocityTransformer.h"

namespace {

using namespace ZYN;

// Takes the bounds at the moment it is made; later edits of the instance don't show in it.
struct Bounds {
    float mMin[3], mMax[3];

    explicit Bounds(IBaseGeometryInst& instance) {
        instance.getBounds(&mMin[0], &mMin[1], &mMin[2], &mMax[0], &mMax[1], &mMax[2]);
    }
};

void ExpectBounds(IBaseGeometryInst& instance, const std::vector<float>& min,
                  const std::vector<float>& max) {
    const Bounds bounds(instance);
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(bounds.mMin[i], min[i], 1e-5f) << "axis " << i;
        EXPECT_NEAR(bounds.mMax[i], max[i], 1e-5f) << "axis " << i;
    }
}

Ref<GeometryGroupInst> GroupOf(std::initializer_list<Ref<IBaseGeometryInst>> children) {
    const Ref<GeometryGroupInst> group(new GeometryGroupInst);
    for (const Ref<IBaseGeometryInst>& child : children)
        group->addChild(child);
    return group;
}

// Each call adds one more square, so the counters and the number of primitives both give away a
// load too many. unload() just counts and removes nothing itself.
class SquareLoader : public IGroupLoadCallback {
public:
    void load(const Ref<IGeometryGroupInst>& group) override {
        ++mnLoads;
        group->addChild(Place(MakeSquare(), new PlainShader));
    }
    void unload(const Ref<IGeometryGroupInst>&) override { ++mnUnloads; }

    int mnLoads = 0, mnUnloads = 0;
};

TEST(Instances, GroupsSurroundWhatTheyHold) {
    const Ref<IShader> shader(new PlainShader);
    // MakeSquare(3) covers the same unit square with 3 x 3 x 2 = 18 triangles. Moved by 4, it ends
    // at x = 5.
    const Ref<GeometryInst> a = Place(MakeSquare(), shader), b = Place(MakeSquare(3), shader);
    b->setTransformer(MoveBy(4, 0, 2));
    const Ref<GeometryGroupInst> group = GroupOf({a, b});
    ExpectBounds(*group, {0, 0, 0}, {5, 1, 2});
    EXPECT_EQ(group->getFirstNode()->getPrimitiveCount(), 2u + 18u);

    // What changes below counts at once.
    b->setTransformer(MoveBy(0, 0, 7));
    ExpectBounds(*group, {0, 0, 0}, {1, 1, 7});
    group->addChild(Place(MakeSquare(), shader));
    EXPECT_EQ(group->getFirstNode()->getPrimitiveCount(), 2u + 18u + 2u);
    group->removeChild(b);
    ExpectBounds(*group, {0, 0, 0}, {1, 1, 0});
}

TEST(Instances, AMatrixActsBeforeThatOfTheGroup) {
    const Ref<GeometryInst> child = Place(MakeSquare(), new PlainShader);
    child->setTransformer(MoveBy(1, 0, 0));
    const Ref<GeometryGroupInst> group = GroupOf({child});
    const Ref<ConstTransformer> turn(new ConstTransformer);
    turn->rotate(90, 0, 0, 1);
    group->setTransformer(turn);
    // The child first moves to x from 1 to 2, and the turn then takes (x, y) to (-y, x), which
    // gives x from -1 to 0 and y from 1 to 2. In the other order, x and y would both run from 0 to
    // 1.
    ExpectBounds(*child, {-1, 1, 0}, {0, 2, 0});

    // An edited transformer needs no new setTransformer.
    turn->setIdentity();
    turn->translate(0, 2, 0);
    ExpectBounds(*child, {1, 2, 0}, {2, 3, 0});
    ExpectBounds(*group, {1, 2, 0}, {2, 3, 0});

    // The scene is built for the place of rest.
    const Ref<ConstVelocityTransformer> moving(new ConstVelocityTransformer);
    moving->translate(5, 5, 5);
    child->setTransformer(moving);
    // The 5, 5, 5 of the moving transformer leaves no trace in the bounds; just the group's shift
    // by 2 along y remains.
    ExpectBounds(*child, {0, 2, 0}, {1, 3, 0});
}

TEST(Instances, EditedGeometryIsTakenAnew) {
    const Ref<OwnedMesh> square = MakeSquare();
    const Ref<GeometryInst> instance = Place(square, new PlainShader);
    const Ref<GeometryGroupInst> group = GroupOf({instance});
    ExpectBounds(*group, {0, 0, 0}, {1, 1, 0});
    for (float& position : square->mPositions)
        position *= 3;
    // The positions were written straight into the array, which tells nobody. touch() announces
    // the edit.
    square->touch();
    ExpectBounds(*group, {0, 0, 0}, {3, 3, 0});
    instance->setGeometry(MakeSquare());
    ExpectBounds(*group, {0, 0, 0}, {1, 1, 0});
}

TEST(Instances, AnInstanceHasANodeForEachPlace) {
    const Ref<GeometryInst> mesh = Place(MakeSquare(), new PlainShader);
    const Ref<GeometryGroupInst> pair = GroupOf({mesh});
    const Ref<GeometryGroupInst> left = GroupOf({pair});
    Ref<GeometryGroupInst> right = GroupOf({pair, mesh});
    right->setTransformer(MoveBy(10, 0, 0));
    const Ref<GeometryGroupInst> scene = GroupOf({left, right});
    // The pair stands in both left and right, which makes two nodes. The mesh follows it to both
    // places and stands in right once more, which makes three nodes of 2 triangles each.
    EXPECT_EQ(pair->getNodes().size(), 2u);
    EXPECT_EQ(mesh->getNodes().size(), 3u);
    EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(), 6u);
    ExpectBounds(*scene, {0, 0, 0}, {11, 1, 0});

    scene->removeChild(left);
    ExpectBounds(*scene, {10, 0, 0}, {11, 1, 0});
    right->removeChild(pair);
    // Though out of the scene, left is still alive and holds the pair, so one node of the pair
    // remains. The mesh has that place and the one in right.
    EXPECT_EQ(pair->getNodes().size(), 1u);
    EXPECT_EQ(mesh->getNodes().size(), 2u);
    EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(), 2u);

    // A place goes with its group.
    scene->removeChild(right);
    // Drops the last reference to the group, which is why right isn't const like the others. The
    // mesh is then left with its place below left.
    right = nullptr;
    EXPECT_EQ(mesh->getNodes().size(), 1u);
}

TEST(Instances, TheLastChildTakesTheRemovedOnesPlace) {
    std::vector<Ref<IBaseGeometryInst>> children;
    const Ref<GeometryGroupInst> group(new GeometryGroupInst);
    for (int i = 0; i < 6; ++i) {
        children.push_back(new GeometryInst);
        group->addChild(children.back());
    }
    // Removal doesn't keep the order: the sixth child moves to index 0.
    group->removeChild(children[0]);
    ASSERT_EQ(group->getChildren().size(), 5u);
    EXPECT_EQ(Ref<IBaseGeometryInst>(group->getChildren()[0]), children[5]);
    // Neither the group nor its nodes may hold on to the removed child; the vector here is its one
    // owner.
    EXPECT_EQ(children[0]->getRefCount(), 1u);
}

TEST(Instances, OfEqualChildrenTheFirstIsRemoved) {
    const Ref<IShader> shader(new PlainShader);
    const Ref<GeometryInst> a = Place(MakeSquare(), shader), b = Place(MakeSquare(2), shader),
                            c = Place(MakeSquare(3), shader);
    const Ref<GeometryGroupInst> group = GroupOf({b, a, a, c});
    // Holding the group twice gives it two nodes, and the children of both have to stay in step
    // with the group's own list, index by index.
    const Ref<GeometryGroupInst> scene = GroupOf({group, group});
    for (const std::vector<BaseGeometryInst*>& left :
         {std::vector<BaseGeometryInst*>{b.get(), c.get(), a.get()}, {b.get(), c.get()}}) {
        group->removeChild(a);
        ASSERT_EQ(group->getChildren().size(), left.size());
        for (const Ref<RenderTree>& node : group->getNodes()) {
            ASSERT_EQ(node->getChildren().size(), left.size());
            for (size_t i = 0; i < left.size(); ++i) {
                EXPECT_EQ(group->getChildren()[i].get(), left[i]);
                EXPECT_TRUE(node->getChildren()[i]->isOwnedBy(left[i]));
            }
        }
    }
    // An instance that stands in no group still has one node of its own.
    EXPECT_EQ(a->getNodes().size(), 1u);
    EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(), 2 * (8u + 18u));
}

TEST(Instances, AGroupCannotStandBelowItself) {
    TraceRecorder trace;
    const Ref<GeometryGroupInst> inner = GroupOf({}), outer = GroupOf({GroupOf({inner})});
    // Tries the group itself and then the group two levels above it. Either would make the
    // unfolding into a tree endless.
    inner->addChild(inner);
    inner->addChild(outer);
    EXPECT_TRUE(inner->getChildren().empty());
    EXPECT_NE(TraceRecorder::text().find("below itself"), std::string::npos);
}

TEST(Instances, AGroupTakesAChildEverywhereOrNotAtAll) {
    CountingAllocator memory;
    const Ref<GeometryInst> mesh = Place(MakeSquare(), new PlainShader);
    const Ref<GeometryGroupInst> pair = GroupOf({mesh, mesh}), twice(new GeometryGroupInst);
    const Ref<GeometryGroupInst> scene = GroupOf({twice, twice, pair});
    int refused = 0;
    // Grants one block more in each round until addChild() succeeds, so the failure strikes at
    // each allocation in turn.
    for (int blocks = 0; blocks < 10 && twice->getChildren().empty(); ++blocks) {
        memory.mnRefuseAfter = blocks;
        try {
            twice->addChild(pair);
        } catch (const std::bad_alloc&) {
            ++refused;
        }
        // Lifts the limit before the checks, which may allocate as well.
        memory.mnRefuseAfter = -1;
        // The pair beside it counts 2 x 2 = 4 triangles. Once both places of the other group hold
        // the pair too, it is 4 + 8 = 12, and a number in between would mean a child taken in one
        // place alone.
        EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(),
                  twice->getChildren().empty() ? 4u : 12u);
    }
    // Each of the two places needs a node for the pair and two for its meshes, 2 x 3 = 6 blocks.
    // Granting 0 to 5 of them fails, and the round with 6 succeeds.
    EXPECT_EQ(refused, 6); // two places for the pair and what it holds
}

TEST(Instances, ARefusedChildLeavesNoTrace) {
    CountingAllocator memory;
    const Ref<GeometryInst> mesh = Place(MakeSquare(), new PlainShader);
    const Ref<GeometryGroupInst> group = GroupOf({mesh}), scene = GroupOf({group});
    memory.mnRefuseAfter = 0;
    EXPECT_THROW(group->addChild(mesh), std::bad_alloc);
    memory.mnRefuseAfter = -1;
    EXPECT_EQ(group->getChildren().size(), 1u);
    EXPECT_EQ(mesh->getNodes().size(), 1u);
    EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(), 2u);

    const Ref<SquareLoader> loader(new SquareLoader);
    const Ref<GeometryGroupInst> late(new GeometryGroupInst);
    late->setLoader(loader);
    memory.mnRefuseAfter = 0;
    // The refusal must not make the group pass for loaded. The loader still has to run, once, when
    // the bounds are asked for below.
    EXPECT_THROW(late->addChild(mesh), std::bad_alloc);
    memory.mnRefuseAfter = -1;
    late->getFirstNode()->getBounds();
    EXPECT_EQ(loader->mnLoads, 1);
}

TEST(Instances, MissingObjectsAreIgnored) {
    TraceRecorder trace;
    const Ref<GeometryGroupInst> group = GroupOf({nullptr, new GeometryInst});
    const Ref<GeometryInst> empty(new GeometryInst);
    empty->setShader(nullptr);
    empty->setGeometry(nullptr);
    empty->setTransformer(nullptr);
    empty->setLightCollection(nullptr);
    empty->ensureLoaded();
    group->removeChild(nullptr);
    group->removeChild(empty);
    // The null pointer was not taken as a child, and removing null or an instance that isn't in
    // the group leaves the other child in place.
    EXPECT_EQ(group->getChildren().size(), 1u);

    const uint32_t now = NextChangeStamp();
    EXPECT_FALSE(empty->isModifiedSince(now));
    EXPECT_FALSE(group->isModifiedSince(now));
    // Empty bounds are inside out, with the minimum above the maximum, so joining them with a real
    // box gives that box.
    ExpectBounds(*group, {1e16f, 1e16f, 1e16f}, {-1e16f, -1e16f, -1e16f});
}

TEST(Instances, AnythingThatPlacesOrShapesCountsAsAChange) {
    const Ref<GeometryInst> mesh = Place(MakeSquare(), new PlainShader);
    const Ref<GeometryGroupInst> group = GroupOf({mesh});
    const Ref<ConstTransformer> transformer = MoveBy(1, 0, 0);
    group->setTransformer(transformer);

    // Takes a new stamp, makes the edit and asks the group whether something has changed since.
    // The empty edit comes first, to show that asking alone doesn't count as a change.
    const auto changes = [&](auto&& edit) {
        const uint32_t now = NextChangeStamp();
        edit();
        return group->isModifiedSince(now);
    };
    EXPECT_FALSE(changes([] {}));
    EXPECT_TRUE(changes([&] { transformer->translate(1, 0, 0); }));
    EXPECT_TRUE(changes([&] { group->setTransformer(nullptr); }));
    EXPECT_TRUE(changes([&] { mesh->setTransformer(transformer); }));
    EXPECT_TRUE(changes([&] { mesh->setGeometry(MakeSquare()); }));
    EXPECT_TRUE(changes([&] { mesh->setShader(new PlainShader); }));
    // Has to come last, because edits of the mesh reach the group only while it is a child.
    EXPECT_TRUE(changes([&] { group->removeChild(mesh); }));
}

// A loader may come late, when the scene has already been measured without the contents.
TEST(Instances, ALateLoaderIsAskedAsWell) {
    const Ref<SquareLoader> groupLoader(new SquareLoader);
    const Ref<GeometryGroupInst> group(new GeometryGroupInst), scene = GroupOf({group});
    // Measures the empty scene first, so setLoader() has to undo a result that is already there.
    EXPECT_EQ(scene->getFirstNode()->getPrimitiveCount(), 0u);
    group->setLoader(groupLoader);
    ExpectBounds(*scene, {0, 0, 0}, {1, 1, 0});

    struct MeshLoader : IGeometryLoader {
        void load(const Ref<IGeometry>& geometry) override {
            const Ref<ITriangleMesh> mesh(geometry);
            // The counts come before the streams, which hold 4 vertices and 2 faces. The square is
            // a member, so its arrays live as long as the loader.
            mesh->setCounts(4, 2);
            mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, mpSquare->mPositions.data());
            mesh->setFaceStream(FACE_INDICES, 3, UINT, mpSquare->mIndices.data());
        }
        void unload(const Ref<IGeometry>&) override {}
        const Ref<OwnedMesh> mpSquare = MakeSquare();
    };
    const Ref<TriangleMesh> mesh(new TriangleMesh);
    const Ref<GeometryInst> instance = Place(mesh, new PlainShader);
    instance->getFirstNode()->getBounds();
    mesh->setLoader(new MeshLoader);
    ExpectBounds(*instance, {0, 0, 0}, {1, 1, 0});
}

TEST(Instances, ALoaderThatFailedIsAskedAgain) {
    struct Unreliable : IGroupLoadCallback, IGeometryLoader {
        void load(const Ref<IGeometryGroupInst>& group) override {
            group->addChild(Place(MakeSquare(), new PlainShader));
            // Fails halfway, with one child already added. The mesh version likewise stops after
            // the positions, before it has indices.
            if (mbFails) throw std::bad_alloc();
            group->addChild(Place(MakeSquare(), new PlainShader));
        }
        void load(const Ref<IGeometry>& geometry) override {
            const Ref<ITriangleMesh> mesh(geometry);
            mesh->setCounts(4, 2);
            mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, mpSquare->mPositions.data());
            if (mbFails) throw std::bad_alloc();
            mesh->setFaceStream(FACE_INDICES, 3, UINT, mpSquare->mIndices.data());
        }
        void unload(const Ref<IGeometryGroupInst>&) override {}
        void unload(const Ref<IGeometry>&) override {}
        const Ref<OwnedMesh> mpSquare = MakeSquare();
        bool mbFails = true;
    };
    const Ref<Unreliable> loader(new Unreliable);
    const Ref<GeometryGroupInst> group(new GeometryGroupInst);
    // The loader serves groups and meshes alike, so the conversion picks the interface that is
    // meant.
    group->setLoader(Ref<IGroupLoadCallback>(loader));
    const Ref<TriangleMesh> mesh(new TriangleMesh);
    mesh->setLoader(Ref<IGeometryLoader>(loader));
    const Ref<GeometryInst> instance = Place(mesh, new PlainShader);
    EXPECT_THROW(group->getFirstNode()->getBounds(), std::bad_alloc);
    EXPECT_THROW(instance->getFirstNode()->getBounds(), std::bad_alloc);
    loader->mbFails = false;
    // Two squares make 4 triangles. The child from the failed attempt must be gone, or there would
    // be 6.
    EXPECT_EQ(group->getFirstNode()->getPrimitiveCount(), 4u);
    EXPECT_EQ(instance->getFirstNode()->getPrimitiveCount(), 2u);
}

TEST(Instances, AGroupIsFilledWhenItIsFirstNeeded) {
    const Ref<SquareLoader> loader(new SquareLoader);
    const Ref<GeometryGroupInst> group(new GeometryGroupInst), scene = GroupOf({group});
    group->setLoader(loader);
    // Setting a loader loads nothing yet. The first request for bounds does, and the second finds
    // the contents in place.
    EXPECT_EQ(loader->mnLoads, 0);
    ExpectBounds(*scene, {0, 0, 0}, {1, 1, 0});
    ExpectBounds(*scene, {0, 0, 0}, {1, 1, 0});
    EXPECT_EQ(loader->mnLoads, 1);
    group->unload();
    EXPECT_EQ(loader->mnUnloads, 1);
    EXPECT_FALSE(group->isLoaded());
    // Asking after unload() fills the group again through the same loader.
    ExpectBounds(*scene, {0, 0, 0}, {1, 1, 0});
    EXPECT_EQ(loader->mnLoads, 2);
}

// A geometry that isn't a triangle mesh, for the refusal below.
class Blob : public Geometry {
    ZYN_ASSET_TYPE(Blob, Geometry)
};

TEST(Instances, OnlyTriangleMeshesCanBePlaced) {
    TraceRecorder trace;
    LogRecorder log(SEVERITY_ERROR);
    const Ref<GeometryInst> instance = Place(new Blob, new PlainShader);
    // The refusal shows as an empty result and an error in the log, not as an exception.
    EXPECT_FALSE(instance->createTransformedGeometry(Matrix4::identity()));
    EXPECT_EQ(log.text(), "Unsupported Geometry Type");
}

} // namespace
