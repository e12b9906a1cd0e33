// From a scene's instances to the tree that rays walk: whatever the triangles look like, rays find
// what a test of each of them finds.
#include <gtest/gtest.h>

#include <tbb/task_arena.h>

#include <array>
#include <bit>
#include <functional>
#include <limits>
#include <set>

#include "../CountingAllocator.h"
#include "../SceneParts.h"
#include "../TraceRecorder.h"
#include "Random.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/RayQueryBuilder.h"
#include "zyn/scene/RayQueryRebuild.h"

using namespace ZYN;

namespace {

// Corners of loose triangles, made one by one.
std::vector<float> Loose(int count, const std::function<void(int, float4 corners[3])>& make) {
    // Nine floats for each triangle. The w of a corner is dropped, so makers may add points
    // without minding it.
    std::vector<float> positions;
    for (int i = 0; i < count; ++i) {
        float4 corners[3];
        make(i, corners);
        for (const float4& corner : corners)
            positions.insert(positions.end(), {corner.x, corner.y, corner.z});
    }
    return positions;
}

Ref<OwnedMesh> MeshOf(const std::vector<float>& positions) {
    // Indices simply count up: triangle t has vertices 3t to 3t + 2, and no two triangles share
    // one, even where positions agree.
    std::vector<uint32_t> indices(positions.size() / 3);
    for (uint32_t i = 0; i < indices.size(); ++i)
        indices[i] = i;
    return new OwnedMesh(positions, indices);
}

// The root is declared before the tree, so it is destroyed after it. The constructor uses EXPECT
// because an ASSERT returns from its function, which does not compile in a constructor.
struct Built {
    Ref<BaseGeometryInst> root;
    RayQueryTree tree;

    explicit Built(const Ref<OwnedMesh>& mesh) : root(Place(mesh, Ref<IShader>(new PlainShader))) {
        EXPECT_TRUE(RayQueryRebuild(&tree, root->getFirstNode(), false));
    }
};

// The nearest hit among all triangles of a mesh that stands where it was made.
float DistanceByHand(const OwnedMesh& mesh, Ray ray) {
    // The slow reference for the tree: each triangle is tried in turn on a copy of the ray, so the
    // caller's ray keeps its full length. Without a hit the result is the length the ray came
    // with. The triangle and its corners are local, so only the distance may leave this function.
    for (size_t i = 0; i + 2 < mesh.mIndices.size(); i += 3) {
        float4 corners[3];
        Triangle triangle;
        for (int k = 0; k < 3; ++k) {
            const float* p = &mesh.mPositions[3 * mesh.mIndices[i + k]];
            corners[k] = {p[0], p[1], p[2], 1};
            triangle.mpVertices[k] = corners + k;
        }
        // Triangles without area are left out, so the tree is not expected to report them.
        if (Triangle::isDegenerate(corners[0], corners[1], corners[2])) continue;
        intersectTriangle<CULL_NONE>(triangle, &ray);
    }
    return ray.mfTMax;
}

// Builds a tree and shows its nodes, each with its depth.
void VisitNodes(const Ref<OwnedMesh>& mesh, const std::function<void(const BuildNode&, int)>& see) {
    const Ref<GeometryInst> instance = Place(mesh, Ref<IShader>(new PlainShader));
    RayQueryBuilder builder;
    // Parents come before their children, and the lower index first. The nodes are shown while
    // builder and instance are alive, so callers copy out what they keep. If the build gives null,
    // nothing is shown at all.
    const std::function<void(const BuildNode&, int)> visit = [&](const BuildNode& node, int depth) {
        see(node, depth);
        for (int i = 0; node.isFork() && i < 2; ++i)
            visit(node.getFork().mpChildren[i], depth + 1);
    };
    if (const BuildNode* root = builder.build(*instance->getFirstNode())) visit(*root, 0);
}

// How many triangles stand in the node itself: none between the leaves.
size_t CountTriangles(const BuildNode& node) {
    return node.isFork() ? 0 : node.getTriangles().size();
}

// The boxes with their numbers of triangles.
std::vector<std::pair<std::array<float, 6>, size_t>> NodesOver(const Ref<OwnedMesh>& mesh) {
    // The fixed order of the visit makes these lists comparable: two trees with the same shape,
    // boxes and leaf sizes give equal lists. Forks are listed too, with 0 triangles.
    std::vector<std::pair<std::array<float, 6>, size_t>> nodes;
    VisitNodes(mesh, [&](const BuildNode& node, int) {
        const float4 low = node.getBox().mLow, high = node.getBox().mHigh;
        nodes.push_back({{low.x, low.y, low.z, high.x, high.y, high.z}, CountTriangles(node)});
    });
    return nodes;
}

} // namespace

TEST(RayQueryBuild, RaysFindWhatATestOfEveryTriangleFinds) {
    Random random{std::mt19937(11)};
    const struct {
        const char* name;
        std::vector<float> positions;
    } kCases[] = {
        {"clouds of different density", Loose(1500,
                                              [&](int i, float4* corners) {
                                                  // Every third triangle is twenty times smaller and
                                                  // lies within 0.5 of the origin, inside the cloud of
                                                  // large ones that reaches to 10.
                                                  const float size = i % 3 ? 1.0f : 0.05f;
                                                  const float4 at = random.Point(10 * size);
                                                  for (int k = 0; k < 3; ++k)
                                                      corners[k] = at + random.Point(size);
                                              })},
        {"needles across everything", Loose(1500,
                                            [&](int, float4* corners) {
                                                // Two corners lie anywhere and the third within 0.1
                                                // of the second, so the boxes are large and overlap
                                                // while the triangles barely fill them.
                                                corners[0] = random.Point(10);
                                                corners[1] = random.Point(10);
                                                corners[2] = corners[1] + random.Point(0.1f);
                                            })},
        {"a hundred in each place", Loose(1500,
                                          [&](int i, float4* corners) {
                                              // The seed changes only with every hundredth
                                              // triangle, so 0 to 99 are identical and the 1,500
                                              // triangles occupy 15 places.
                                              Random same{std::mt19937(i / 100)};
                                              for (int k = 0; k < 3; ++k)
                                                  corners[k] = same.Point(10);
                                          })},
        {"flat, along each axis", Loose(1500,
                                        [&](int i, float4* corners) {
                                            for (int k = 0; k < 3; ++k) {
                                                corners[k] = random.Point(10);
                                                // All three corners get the same coordinate on one
                                                // axis, so the triangle is flat there and its box
                                                // has no thickness. Seven planes on each axis share
                                                // all the triangles.
                                                corners[k][i % 3] = static_cast<float>(i % 7);
                                            }
                                        })},
        {"far from the origin", Loose(1500,
                                      [&](int, float4* corners) {
                                          // Near 1000 neighbouring floats are about 0.00006 apart,
                                          // so rounding weighs far more than at the origin.
                                          const float4 at =
                                              random.Point(10) + float4(1000, 0, 0, 0);
                                          for (int k = 0; k < 3; ++k)
                                              corners[k] = at + random.Point(1);
                                      })},
    };
    for (const auto& c : kCases) {
        const Ref<OwnedMesh> mesh = MeshOf(c.positions);
        const Built built(mesh);
        const BBox& box = built.tree.getBounds();
        const float4 middle = (box.mvMin + box.mvMax) * 0.5f;
        int hits = 0;
        for (int i = 0; i < 1000; ++i) {
            float4 from = middle + random.Point(15), to = middle + random.Point(8);
            // The sums above add up the w of several points. Setting both to 1 makes them points
            // again and gives their difference a w of 0, as a direction needs.
            from.w = to.w = 1;
            // Every tenth ray runs along y, upwards for 10 and downwards for 20, so two parts of
            // its direction are zero.
            if (i % 10 == 0) to = from + float4(0, i % 20 ? 1 : -1, 0, 0); // along an axis
            Ray ray(from, normalize(to - from));
            const float expected = DistanceByHand(*mesh, ray);
            // This must come before the closest trace, which gets a pointer and shortens the ray
            // to its hit.
            EXPECT_EQ(traceTreeAny<CULL_NONE>(built.tree, ray) != nullptr, expected < kBigValuef);
            traceTreeClosest<CULL_NONE>(built.tree, &ray);
            ASSERT_EQ(ray.mpHit != nullptr, expected < kBigValuef) << c.name << ", ray " << i;
            if (!ray.mpHit) continue;
            ++hits;
            EXPECT_FLOAT_EQ(ray.mfTMax, expected) << c.name << ", ray " << i;
        }
        // Guards against a case in which nearly all rays miss and the comparisons prove little.
        EXPECT_GT(hits, 100) << c.name;
    }
}

// Every cell of a closed surface is hit, whatever became of the triangles that splits have cut.
TEST(RayQueryBuild, LeavesNoHoles) {
    constexpr int kCells = 150; // several threads divide so many triangles
    const Built plane(MakeSquare(kCells));
    // Nine rays for each cell, three by three. The offsets 0.4 and 0.6 keep them off the cell
    // borders: the first lands at x = 0.4 / 450 and y = 0.6 / 450.
    for (int i = 0; i < 9 * kCells * kCells; ++i) {
        const float x = (i % (3 * kCells) + 0.4f) / (3 * kCells);
        const float y = (i / (3 * kCells) + 0.6f) / (3 * kCells);
        // The ray is slanted: it starts 0.5 to the left at height 1 and reaches x exactly at z =
        // 0.
        Ray ray({x - 0.5f, y, 1, 1}, {0.5f, 0, -1, 0});
        traceTreeClosest<CULL_BACK>(plane.tree, &ray);
        ASSERT_TRUE(ray.mpHit) << x << ", " << y;
    }
}

TEST(RayQueryBuild, StandsDegenerateScenes) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    // The same right-angled triangle count times, with legs as long as scale.
    const auto copies = [](int count, float scale) {
        return Loose(count, [=](int, float4* corners) {
            corners[0] = {0, 0, 0, 1};
            corners[1] = {scale, 0, 0, 1};
            corners[2] = {0, scale, 0, 1};
        });
    };
    const struct {
        const char* name;
        std::vector<float> positions;
        float scale;
    } kCases[] = {
        {"one", copies(1, 1), 1},
        {"hundred thousand in one place", copies(100'000, 1), 1},
        {"smaller than any node", copies(100, 1e-6f), 1e-6f},
        {"astronomic", copies(100, 1e12f), 1e12f},
        {"one without numbers", {nan, 0, 0, 1, nan, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 0}, 1},
    };
    for (const auto& c : kCases) {
        const Ref<OwnedMesh> mesh = MeshOf(c.positions);
        const Built built(mesh);
        // A quarter of the leg on both axes is well inside the triangle at every scale, and the
        // start is one leg above it. In the case with NaN only the first triangle is spoilt; the
        // ray must still find the second, ordinary one.
        Ray ray({0.25f * c.scale, 0.25f * c.scale, c.scale, 1}, {0, 0, -1, 0});
        traceTreeClosest<CULL_BACK>(built.tree, &ray);
        EXPECT_TRUE(ray.mpHit) << c.name;

        // A build handles a triangle once at each level. Every fifth may be cut, and a few thousand
        // more; and there are as many levels as their number has binary digits.
        const size_t most = c.positions.size() / 9 * 6 / 5 + 10'000;
        size_t handled = 0;
        VisitNodes(mesh, [&](const BuildNode& node, int depth) {
            // A leaf at depth d has had its triangles handled d + 1 times, once in each node on
            // the way down. For the hundred thousand, most is 130,000, which has 17 binary digits,
            // so the limit is 130,000 * 18 = 2,340,000.
            handled += CountTriangles(node) * static_cast<size_t>(depth + 1);
        });
        EXPECT_LE(handled, most * (std::bit_width(most) + 1)) << c.name;
    }
}

// Long triangles that meet in a point can be cut there again and again.
TEST(RayQueryBuild, ADiscStaysSmall) {
    constexpr int kTriangles = 5000;
    const Ref<OwnedMesh> disc = MeshOf(Loose(kTriangles, [](int i, float4* corners) {
        // The end of one slice is computed just like the start of the next, so neighbours share
        // their rim points exactly.
        const float from = i * 6.2831853f / kTriangles, to = (i + 1) * 6.2831853f / kTriangles;
        corners[0] = {0, 0, 0, 1};
        corners[1] = {std::cos(from), std::sin(from), 0, 1};
        corners[2] = {std::cos(to), std::sin(to), 0, 1};
    }));
    size_t count = 0;
    for (const auto& [node, triangles] : NodesOver(disc))
        count += triangles;
    // A triangle counts once for each leaf it stands in, so the cuts may multiply the input by
    // less than ten on average.
    EXPECT_LT(count, 10 * kTriangles);
}

TEST(RayQueryBuild, ThreadsLoseNoTriangleAndDoNotChangeTheTree) {
    Random random{std::mt19937(3)};
    const Ref<OwnedMesh> cloud = MeshOf(Loose(100'000, [&](int i, float4* corners) {
        const float4 at = random.Point(10);
        // One triangle in a hundred is a hundred times larger and reaches across many nodes, among
        // the small ones.
        for (int k = 0; k < 3; ++k)
            corners[k] = at + random.Point(i % 100 ? 0.1f : 10);
    }));
    std::set<uint32_t> triangles;
    VisitNodes(cloud, [&](const BuildNode& node, int) {
        // A cut triangle appears in several leaves, so a set of numbers is needed to count each
        // once.
        if (!node.isFork())
            triangles.insert(node.getTriangles().begin(), node.getTriangles().end());
    });
    EXPECT_EQ(triangles.size(), 100'000u);
    const auto expected = NodesOver(cloud);
    EXPECT_GT(expected.size(), 20'000u);
    // An arena of one runs the build without parallel work. The comparison is exact, so the boxes
    // must agree to the last bit whichever way the work was shared out.
    tbb::task_arena(1).execute([&] { EXPECT_TRUE(NodesOver(cloud) == expected); });
}

// A scene may be modelled in metres and show a watch.
TEST(RayQueryBuild, ASmallSceneIsDividedLikeALargeOne) {
    std::vector<size_t> sizes;
    // A power of two changes only the exponent of a float, so the small square has the same digits
    // as the large one and any difference in the tree comes from a fixed length somewhere in the
    // build.
    for (const float scale : {1.0f, 0x1p-20f}) {
        const Ref<OwnedMesh> square = MakeSquare(50);
        for (float& position : square->mPositions)
            position *= scale;
        sizes.push_back(NodesOver(square).size());
    }
    EXPECT_GT(sizes[0], 1000u);
    EXPECT_EQ(sizes[0], sizes[1]);
}

TEST(RayQueryBuild, AnEmptySceneIsNoFailure) {
    RayQueryTree tree;
    // A null first node counts as an empty scene and succeeds.
    EXPECT_TRUE(RayQueryRebuild(&tree, nullptr, true));
    const Ref<GeometryGroupInst> root(new GeometryGroupInst);
    // The first round has a group without children. At its end a mesh without triangles is added,
    // which the second round then builds. The build is forced because the root stays the same.
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(RayQueryRebuild(&tree, root->getFirstNode(), true));
        Ray ray({0, 0, 5, 1}, {0, 0, -1, 0});
        traceTreeClosest<CULL_NONE>(tree, &ray);
        EXPECT_FALSE(ray.mpHit);
        EXPECT_FALSE(traceTreeAny<CULL_NONE>(tree, ray));
        EXPECT_EQ(ray.mfTMax, kBigValuef);
        root->addChild(Place(MeshOf({}), Ref<IShader>(new PlainShader)));
    }
}

// Without memory there is no tree at all; a part of the scene would look like all of it.
TEST(RayQueryBuild, AFailedBuildIsRepeated) {
    const Ref<IShader> shader(new PlainShader);
    const Ref<GeometryInst> root = Place(MakeSquare(30), shader);
    // Called before the counting allocator exists, so whatever memory this takes is not among the
    // allocations refused below.
    root->getFirstNode()->getBounds();
    CountingAllocator memory;
    const TraceRecorder trace;
    int refused = 0;
    // The counter also goes up after the successful round, so a final value above 4 means at least
    // four failed builds.
    for (bool isBuilt = false; !isBuilt; ++refused) {
        RayQueryTree tree;
        memory.mnRefuseAfter = refused;
        isBuilt = RayQueryRebuild(&tree, root->getFirstNode(), false);
        // The refusals are lifted here, so that the repeated build below can succeed.
        memory.mnRefuseAfter = -1;

        Ray ray({0.5f, 0.4f, 1, 1}, {0, 0, -1, 0});
        // After a failure the tree must be empty, not partly filled.
        EXPECT_EQ(traceTreeAny<CULL_NONE>(tree, ray) != nullptr, isBuilt);
        // Same root and no force: a failed build must not be remembered as done, or this call
        // would leave the tree empty.
        EXPECT_TRUE(RayQueryRebuild(&tree, root->getFirstNode(), false));
        EXPECT_TRUE(traceTreeAny<CULL_NONE>(tree, ray));
    }
    EXPECT_GT(refused, 4);
    // Each round's tree is gone by now, so any block left would be a leak.
    EXPECT_TRUE(memory.mBlocks.empty());
    EXPECT_NE(TraceRecorder::text().find("Failed to build acceleration structure."),
              std::string::npos);
}

TEST(RayQueryBuild, HappensOncePerRoot) {
    const Ref<IShader> shader(new PlainShader);
    const Ref<GeometryInst> low = Place(MakeSquare(), shader), high = Place(MakeSquare(), shader);
    // Raised by 7, so the bounds of the tree tell which root it was built from.
    high->setTransformer(MoveBy(0, 0, 7));
    RayQueryTree tree;
    const TraceRecorder trace;
    // The order matters, since all cases share one tree and each depends on the root before it.
    // The last one builds low again although it was built earlier: only the latest root counts.
    const struct {
        Ref<GeometryInst> root;
        bool force, builds;
    } kCases[] = {
        {low, false, true},  {low, false, false},  {low, true, true},
        {high, false, true}, {high, false, false}, {low, false, true},
    };
    for (const auto& c : kCases) {
        // The log is emptied so that a message from an earlier case is not taken for this one.
        TraceRecorder::text().clear();
        EXPECT_TRUE(RayQueryRebuild(&tree, c.root->getFirstNode(), c.force));
        EXPECT_EQ(TraceRecorder::text().find("Rebuilding") != std::string::npos, c.builds);
        EXPECT_NEAR(tree.getBounds().mvMin.z, c.root == high ? 7 : 0, 0.01f);
    }
}
