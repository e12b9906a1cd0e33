#include "editing/uv/QelUVParameterization.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <limits>
#include <numbers>
#include <random>
#include <span>

#include "editing/operations/QelScenePreparation.h"
#include "editing/uv/QelUVPacking.h"
#include "records/engine/QelMarkerFiles.h"
#include "tests/scene/HostScene.h"

namespace {

constexpr float kAngle = 0.7f;

void Prepare(HostScene* scene) {
    QelPrepareScene(scene->Get(), {.parameterize = false, .merge = false});
}

void Unroll(HostScene* scene, float angle = kAngle) {
    QelUnrollMeshes(scene->Get(), angle, false, nullptr);
}

// Squares over a rectangle of parameters, bent into any surface.
QelMesh* AddSurface(HostScene* scene, int columns, int rows,
                    const std::function<QelVector3(float, float)>& position) {
    QelMesh* mesh =
        QelCreateMesh("surface", (columns + 1) * (rows + 1), columns * rows, 0, 0, 0, 0);
    for (int i = 0; i < mesh->vertices; ++i)
        mesh->vertex[i] =
            position(float(i % (columns + 1)) / columns, float(i / (columns + 1)) / rows);
    for (int i = 0; i < mesh->faces; ++i) {
        const uint32_t corner = i / columns * (columns + 1) + i % columns;
        const uint32_t above = corner + columns + 1;
        mesh->face[i].numPoints = 4;
        mesh->face[i].points =
            new (QelAllocateArray<uint32_t>(4)) uint32_t[4]{corner, corner + 1, above + 1, above};
        mesh->face[i].flags = kQelFaceShown;
    }
    QelAppendRecord(&(*scene)->meshList, mesh);
    return mesh;
}

struct Box {
    QelVector2 min = {INFINITY, INFINITY}, max = {-INFINITY, -INFINITY};
};

Box BoxOf(const QelMesh& mesh, int material) {
    Box box;
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        for (int i = 0; face.materialID == material && i < face.numPoints; ++i) {
            const QelVector2& point = mesh.texture[face.textures[i]];
            box.min = {std::min(box.min.x, point.x), std::min(box.min.y, point.y)};
            box.max = {std::max(box.max.x, point.x), std::max(box.max.y, point.y)};
        }
    }
    return box;
}

void ExpectBox(const Box& box, float left, float low, float right, float high) {
    constexpr float kRounding = 1e-5f;
    EXPECT_NEAR(box.min.x, left, kRounding);
    EXPECT_NEAR(box.min.y, low, kRounding);
    EXPECT_NEAR(box.max.x, right, kRounding);
    EXPECT_NEAR(box.max.y, high, kRounding);
}

int CountSeams(const QelMesh& mesh) {
    return int(std::ranges::count_if(std::span(mesh.edge, mesh.numEdges), &QelMeshEdge::uvSeam));
}

// Ready to be drawn: with one vertex stream again, though each side of the box is a chart.
void ExpectCompleteBox(const QelMesh& mesh) {
    EXPECT_TRUE(mesh.streamsUnified);
    EXPECT_EQ(mesh.vertices, 24);
    EXPECT_EQ(mesh.textures, 24);
    EXPECT_EQ(mesh.binormals, 24);
    EXPECT_EQ(CountSeams(mesh), 12);
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces))
        EXPECT_EQ(face.textures, face.points);
}

TEST(UVParameterization, SleepsWithoutItsMarkerFile) {
    HostScene scene;
    const QelMesh* mesh = scene.AddBox("box", 0, 1);
    Prepare(&scene);
    QelComputeOldUVParameterization(scene.Get(), kAngle, true, nullptr);
    QelSceneParameterizeUVs(scene.Get(), kAngle);
    EXPECT_EQ(mesh->textures, 0);
}

// A marker beside the test program would change the tests that run at the same time. So this test
// runs itself once more, from a folder of its own.
TEST(UVParameterization, WakesWithItsMarkerFile) {
    constexpr char kInner[] = "UV_MARKER_TEST";
    if (!getenv(kInner)) {
        namespace fs = std::filesystem;
        const fs::path program = fs::read_symlink("/proc/self/exe");
        const fs::path folder = program.string() + ".marker" + std::to_string(getpid());
        fs::create_directory(folder);
        fs::create_hard_link(program, folder / "test");
        std::ofstream(folder / kMarkerOldParameterization);
        setenv(kInner, (folder / "test").c_str(), true);
        EXPECT_EQ(system("\"$UV_MARKER_TEST\" --gtest_filter='*.WakesWithItsMarkerFile'"), 0);
        unsetenv(kInner);
        fs::remove_all(folder);
        return;
    }
    HostScene scene;
    const QelMesh* mesh = scene.AddBox("box", 0, 1);
    QelPrepareScene(scene.Get(), {.merge = false});
    ExpectCompleteBox(*mesh);
    const QelVector2* texture = mesh->texture;
    QelSceneParameterizeUVs(scene.Get(), kAngle);
    EXPECT_NE(mesh->texture, texture);
    ExpectCompleteBox(*mesh);
}

TEST(UVParameterization, AFlatSquareFillsTheTexture) {
    HostScene scene;
    QelMesh* mesh = AddSurface(&scene, 1, 1, [](float u, float v) {
        return QelVector3{300 * u, 5, 300 * v};
    });
    Prepare(&scene);
    Unroll(&scene);
    EXPECT_EQ(mesh->textures, 4);
    ExpectBox(BoxOf(*mesh, 0), 0, 0.05f, 0.95f, 1);
    for (const QelVector2& point : std::span(mesh->texture, 4)) // no diamond
        EXPECT_NEAR(std::fabs(point.x - 0.475f) * std::fabs(point.y - 0.525f), 0.2256f, 1e-4f);
    EXPECT_EQ(CountSeams(*mesh), 4);
}

TEST(UVParameterization, OneTextureCoordinateIsNone) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    mesh->texture = QelAllocateZeroed<QelVector2>(1);
    mesh->textures = 1;
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces))
        face.textures = QelAllocateZeroed<uint32_t>(4);
    Prepare(&scene); // gives every vertex a copy
    ASSERT_EQ(mesh->textures, mesh->vertices);
    Unroll(&scene);
    EXPECT_EQ(mesh->textures, 24);
}

// How many points of a fine grid over the texture lie in no, one, or more triangles.
std::array<int, 3> CountCoverage(const QelMesh& mesh) {
    static constexpr int kSize = 512;
    std::vector<int> hits(kSize * kSize);
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        const QelVector2 &a = mesh.texture[face.textures[0]], &b = mesh.texture[face.textures[1]],
                         &c = mesh.texture[face.textures[2]];
        const auto side = [](const QelVector2& p, const QelVector2& q, float x, float y) {
            return (q.x - p.x) * (y - p.y) - (q.y - p.y) * (x - p.x);
        };
        const auto first = [](float at) { return std::max(0, int(at * kSize)); };
        const auto end = [](float at) { return std::min(kSize, int(at * kSize) + 1); };
        for (int row = first(std::min({a.y, b.y, c.y})); row < end(std::max({a.y, b.y, c.y}));
             ++row) {
            for (int column = first(std::min({a.x, b.x, c.x}));
                 column < end(std::max({a.x, b.x, c.x})); ++column) {
                const float x = (column + 0.5f) / kSize, y = (row + 0.5f) / kSize;
                const float ab = side(a, b, x, y), bc = side(b, c, x, y), ca = side(c, a, x, y);
                if ((ab > 0 && bc > 0 && ca > 0) || (ab < 0 && bc < 0 && ca < 0))
                    ++hits[row * kSize + column];
            }
        }
    }
    std::array<int, 3> counts = {};
    for (const int count : hits)
        ++counts[std::min(count, 2)];
    return counts;
}

TEST(UVParameterization, ChartsLieSideBySide) {
    constexpr float kPi = std::numbers::pi_v<float>;
    // Three turns of a screw's thread: every turn faces up, so only the overlap test divides them.
    const auto screw = [](float u, float v) {
        const float angle = 6 * kPi * u, radius = 1 + v;
        return QelVector3{radius * std::cos(angle), u, radius * std::sin(angle)};
    };
    const auto ball = [](float u, float v) {
        const float around = 2 * kPi * u, up = kPi * v;
        return QelVector3{std::sin(up) * std::cos(around), std::cos(up),
                          std::sin(up) * std::sin(around)};
    };
    for (const auto& surface : {std::function<QelVector3(float, float)>(screw), {ball}}) {
        HostScene scene;
        const QelMesh* mesh = AddSurface(&scene, 90, 20, surface);
        Prepare(&scene);
        Unroll(&scene);
        const auto [none, one, more] = CountCoverage(*mesh);
        EXPECT_GT(one, none / 2);
        EXPECT_LT(more, one / 1000);
    }
}

TEST(UVParameterization, EveryMaterialHasItsOwnSquare) {
    HostScene scene;
    scene.AddMaterial("first", 0.1f);
    scene.AddMaterial("second", 0.2f);
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    mesh->face[4].materialID = mesh->face[5].materialID = 1;
    Prepare(&scene);
    Unroll(&scene);
    // Four squares two by two; two squares in one row.
    ExpectBox(BoxOf(*mesh, 0), 0, 0.025f, 0.975f, 1);
    ExpectBox(BoxOf(*mesh, 1), 0, 0.025f, 0.475f, 1);
}

TEST(UVParameterization, MeshesOfOneMaterialShareTheSquare) {
    HostScene scene;
    scene.AddMaterial("shared");
    const auto square = [](float u, float v) { return QelVector3{u, 0, v}; };
    QelMesh* first = AddSurface(&scene, 1, 1, square);
    QelMesh* textured = AddSurface(&scene, 1, 1, square);
    QelMesh* second = AddSurface(&scene, 1, 1, square);
    textured->texture = QelAllocateZeroed<QelVector2>(2);
    textured->textures = 2;
    textured->texture[1] = {7, 8};
    for (QelMeshFace& face : std::span(textured->face, 1))
        face.textures = new (QelAllocateArray<uint32_t>(4)) uint32_t[4]{0, 1, 0, 1};
    Prepare(&scene);
    Unroll(&scene);
    ExpectBox(BoxOf(*first, 0), 0, 0.025f, 0.475f, 0.5f);
    ExpectBox(BoxOf(*second, 0), 0.5f, 0.025f, 0.975f, 0.5f);
    ExpectBox(BoxOf(*textured, 0), 0, 0, 7, 8);

    QelUnrollMeshes(scene.Get(), kAngle, true, textured);
    ExpectBox(BoxOf(*textured, 0), 0, 0.05f, 0.95f, 1);
    ExpectBox(BoxOf(*second, 0), 0.5f, 0.025f, 0.975f, 0.5f);
}

TEST(UVParameterization, WithoutMemoryAMeshKeepsWhatItHas) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    Prepare(&scene);
    Unroll(&scene);
    const QelVector2* texture = mesh->texture;
    const size_t blocks = scene.Memory().BlocksOut();
    QelErrorCode error = QEL_ERROR_MEMORY;
    int allocations = 0;
    for (; error; ++allocations) {
        ASSERT_EQ(mesh->texture, texture) << allocations;
        ASSERT_EQ(scene.Memory().BlocksOut(), blocks) << allocations;
        scene.Memory().FailAfter(allocations);
        error = ErrorOf([&] { QelUnrollMeshes(scene.Get(), kAngle, true, nullptr); });
    }
    scene.Memory().FailAfter(-1);
    EXPECT_GT(allocations, mesh->faces);
    EXPECT_NE(mesh->texture, texture);
}

TEST(UVParameterization, DamagedMeshesGetFiniteCoordinates) {
    constexpr float kBad = std::numeric_limits<float>::quiet_NaN();
    const auto collapse = [](QelMesh* mesh) { std::fill_n(mesh->vertex, 8, QelVector3{1, 1, 1}); };
    const auto spoil = [](QelMesh* mesh) {
        mesh->vertex[0].x = kBad;
        mesh->vertex[3].y = 3e38f;
        mesh->vertex[7].z = -3e38f;
    };
    const auto misdirect = [](QelMesh* mesh) {
        mesh->face[0].points[1] = 999;
        mesh->face[1].numPoints = 0;
        mesh->face[2].halfEdgeIndexes[0] = 12345;
        mesh->edge[2].side[1].face = -7;
    };
    for (void (*damage)(QelMesh*) : {+collapse, +spoil, +misdirect}) {
        HostScene scene;
        QelMesh* mesh = scene.AddBox("box", 0, 1);
        Prepare(&scene);
        damage(mesh);
        Unroll(&scene);
        ASSERT_GT(mesh->textures, 0);
        for (const QelVector2& point : std::span(mesh->texture, mesh->textures)) {
            EXPECT_TRUE(point.x >= 0 && point.x <= 1) << point.x;
            EXPECT_TRUE(point.y >= 0 && point.y <= 1) << point.y;
        }
    }
}

// Each chart is a rectangle with texture coordinates in two corners.
struct Rectangles {
    explicit Rectangles(std::span<const QelVector2> sizes) : charts(sizes.size()) {
        for (size_t i = 0; i < charts.size(); ++i) {
            charts[i].firstTexCoord = uint32_t(texCoords.size());
            texCoords.insert(texCoords.end(), {{0, 0}, sizes[i]});
            charts[i].endTexCoord = uint32_t(texCoords.size());
            charts[i].width = sizes[i].x;
            charts[i].height = sizes[i].y;
        }
    }

    std::vector<QelUVChart> charts;
    std::vector<QelVector2> texCoords;
};

TEST(UVPacking, FillsStripsAlongBothSides) {
    const QelVector2 sizes[] = {{1, 0.5f}, {0.6f, 0.6f}, {0.5f, 0.4f}, {0.4f, 0.3f}};
    auto [charts, texCoords] = Rectangles(sizes);
    const QelVector2 size = QelPackUVCharts(charts, texCoords);
    // A row of its own, a row of the second and the fourth, and the third upright beside them.
    EXPECT_FLOAT_EQ(size.x, 1.4f);
    EXPECT_FLOAT_EQ(size.y, 1.1f);
    const QelVector2 expected[] = {{0, 0},      {0.95f, 0.475f}, {0, 0.5f},    {0.57f, 1.07f},
                                   {1, 0.475f}, {1.38f, 0},      {0.6f, 0.5f}, {0.98f, 0.785f}};
    for (size_t i = 0; i < texCoords.size(); ++i) {
        EXPECT_NEAR(texCoords[i].x, expected[i].x, 1e-6f) << i;
        EXPECT_NEAR(texCoords[i].y, expected[i].y, 1e-6f) << i;
    }
}

// A strip that is as long as the others are high must not stop the packing.
TEST(UVPacking, EndsForAnyNumberOfEqualParts) {
    std::mt19937 random;
    const auto upTo = [&](float most) { return most * float(random()) / 4294967296.0f; };
    const struct {
        const char* what;
        int count;
        QelVector2 size;
        float difference; // of the sizes
    } cases[] = {{"171 cubes", 1026, {1, 1}, 0},          {"1200 tiles", 1200, {1, 1}, 0},
                 {"nearly equal", 1200, {1, 1}, 3e-7f},   {"long strips", 1500, {1, 0.01f}, 0},
                 {"uneven strips", 900, {1, 0.1f}, 0.1f}, {"half as high", 2000, {1, 0.5f}, 0}};
    for (const auto& [what, count, wanted, difference] : cases) {
        std::vector<QelVector2> sizes;
        for (int i = 0; i < count; ++i)
            sizes.push_back({wanted.x - upTo(difference), wanted.y - upTo(difference)});
        sizes[0] = wanted;
        Rectangles parts(sizes);
        std::ranges::sort(parts.charts, QelUVChartAreaGreater);
        const QelVector2 size = QelPackUVCharts(parts.charts, parts.texCoords);
        EXPECT_LT(std::max(size.x, size.y), 1.3f * std::min(size.x, size.y)) << what;

        std::vector<Box> boxes;
        for (size_t i = 0; i < parts.texCoords.size(); i += 2) {
            const QelVector2 &a = parts.texCoords[i], &b = parts.texCoords[i + 1];
            boxes.push_back({{std::min(a.x, b.x), std::min(a.y, b.y)},
                             {std::max(a.x, b.x), std::max(a.y, b.y)}});
        }
        std::ranges::sort(boxes, {}, [](const Box& box) { return box.min.x; });
        int overlaps = 0;
        for (size_t i = 0; i < boxes.size(); ++i)
            for (size_t j = i + 1; j < boxes.size() && boxes[j].min.x < boxes[i].max.x; ++j)
                overlaps += boxes[j].min.y < boxes[i].max.y && boxes[i].min.y < boxes[j].max.y;
        EXPECT_EQ(overlaps, 0) << what;
    }
}

} // namespace
