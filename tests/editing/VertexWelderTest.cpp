#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "editing/mesh/QelMeshVertexWelder.h"
#include "tests/scene/HostScene.h"

namespace {

using Ids = std::vector<uint32_t>;

Ids Weld(const std::vector<QelVector3>& positions) {
    QelMesh* mesh = QelCreateMesh("", int(positions.size()), 0, 0, 0, 0, 0);
    std::copy(positions.begin(), positions.end(), mesh->vertex);
    QelMeshVertexWelder().Weld(mesh);
    Ids ids;
    if (mesh->positionIDs) ids.assign(mesh->positionIDs, mesh->positionIDs + mesh->vertices);
    QelReleaseRecord(mesh);
    return ids;
}

TEST(VertexWelder, JoinsWhatCoincides) {
    const float nan = NAN, inf = INFINITY;
    const struct {
        const char* what;
        std::vector<QelVector3> positions;
        Ids ids; // empty: nothing was welded
    } cases[] = {
        {"the same", {{1, 2, 3}, {1, 2, 3}, {1, 2, 3}}, {0, 0, 0}},
        {"far enough", {{0, 0, 0}, {2e-7f, 0, 0}}, {}},
        {"near enough, across zero", {{-2e-8f, 0, 1}, {3e-8f, -0.0f, 1}}, {0, 0}},
        {"a chain", {{0, 0, 0}, {0.8e-7f, 0, 0}, {1.6e-7f, 0, 0}, {2.4e-7f, 0, 0}}, {0, 0, 2, 2}},
        {"the first of two", {{0, 0, 0}, {1.5e-7f, 0, 0}, {0.8e-7f, 0, 0}}, {0, 1, 0}},
        {"far out", {{3e30f, 1, 1}, {3e30f, 1, 1}, {3.1e30f, 1, 1}}, {0, 0, 2}},
        {"no positions", {{nan, 0, 0}, {nan, 0, 0}, {inf, 0, 0}, {inf, 0, 0}, {1, 1, 1}}, {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Weld(c.positions), c.ids) << c.what;
}

// Against the distances of all pairs, with clusters about as wide as the radius.
TEST(VertexWelder, FindsEveryPairWithinTheRadius) {
    std::vector<QelVector3> positions;
    srand(1);
    const auto offset = [] { return 4e-7f * float(rand()) / float(RAND_MAX); };
    for (int i = 0; i < 600; ++i)
        positions.push_back({offset(), offset(), offset()});
    Ids expected;
    for (uint32_t i = 0; i < positions.size(); ++i) {
        uint32_t id = 0;
        while (id < i) {
            const double x = double(positions[i].x) - positions[id].x;
            const double y = double(positions[i].y) - positions[id].y;
            const double z = double(positions[i].z) - positions[id].z;
            if (expected[id] == id && x * x + y * y + z * z <= 1e-7 * 1e-7) break;
            ++id;
        }
        expected.push_back(id);
    }
    EXPECT_EQ(Weld(positions), expected);
}

TEST(VertexWelder, ReplacesOldIdsAndMeasuresTheMesh) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    mesh->positionIDs = QelAllocateZeroed<uint32_t>(8);
    mesh->vertex[7] = mesh->vertex[6];
    QelMeshVertexWelder().Weld(mesh);
    EXPECT_EQ(mesh->positionIDs[5], 5u);
    EXPECT_EQ(mesh->positionIDs[7], 6u);
    EXPECT_EQ(mesh->bbox.xMax, 1);

    scene.Memory().FailAfter(0);
    EXPECT_THROW(QelMeshVertexWelder().Weld(mesh), qel_exception);
    scene.Memory().FailAfter(-1);
}

} // namespace
