#include "host/models/ObjModel.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <map>
#include <numbers>
#include <span>
#include <sstream>
#include <stdexcept>

#include "host/images/ImageFile.h"
#include "host/models/BentModel.h"
#include "host/models/BodySpans.h"
#include "host/models/CreaseNormals.h"
#include "host/models/ModelReport.h"
#include "math/QelVector.h"
#include "scene/contents/QelSceneQueries.h"

namespace {

class ObjModel : public testing::Test {
protected:
    ObjModel() { std::filesystem::create_directory(fFolder); }
    ~ObjModel() { std::filesystem::remove_all(fFolder); }

    std::string Write(const std::string& name, const std::string& text) const {
        std::ofstream(fFolder / name) << text;
        return fFolder / name;
    }

    const std::filesystem::path fFolder =
        std::filesystem::temp_directory_path() / ("objmodel" + std::to_string(getpid()));
};

constexpr char kSquare[] = "v 0 0 0\nv 2 0 0\nv 2 2 0\nv 0 2 0\n";

TEST_F(ObjModel, KeepsObjectsMaterialsAndStreams) {
    Write("m.mtl",
          "newmtl red\nKd 1 0 0\nnewmtl glass\nd 0.25\nmap_Kd pane.png\n"
          "Ks 0.5 0.5 0.5\nNs 32\nNi 1.5\nillum 7\nmap_d holes.png\n");
    const ScenePtr scene = LoadObjModel(
        Write("m.obj", std::string("mtllib m.mtl\n") + kSquare +
                           "vt 0.5 1\nvn 0 0 1\no first\nusemtl red\nf 1//1 2//1 3//1 4//1\n"
                           "o second\nusemtl glass\nf 1/1/1 3/1/1 4/1/1\nf 2 3 4\n"));
    const std::span materials(scene->matPropList.begin(), scene->matPropList.end());
    ASSERT_EQ(materials.size(), 2u);
    EXPECT_EQ(materials[0]->diffuse.y, 0);
    EXPECT_EQ(materials[1]->transparency, 0.75f);
    EXPECT_EQ(materials[1]->ior, 1.5f);
    EXPECT_EQ(materials[1]->shininess, 0.5f);
    EXPECT_EQ(materials[1]->reflection, 0.5f);
    EXPECT_STREQ(materials[1]->maps[QelDiffuseMap].map, "pane.png");
    EXPECT_STREQ(materials[1]->maps[QelOpacityMap].map, "holes.png");

    const QelMesh* first = scene->meshList;
    EXPECT_STREQ(first->name, "first");
    EXPECT_EQ(first->face[0].numPoints, 4);
    EXPECT_EQ(first->face[0].flags, kQelFaceShown);
    EXPECT_EQ(first->normals, 1);
    EXPECT_EQ(first->textures, 0);
    const QelMesh* second = first->next;
    ASSERT_TRUE(second);
    EXPECT_EQ(second->face[0].materialID, 1);
    EXPECT_EQ(second->vertices, 4);
    EXPECT_EQ(second->normals, 0) << "the second face has none: the engine makes them all";
    ASSERT_EQ(second->textures, 2);
    EXPECT_EQ(second->texture[second->face[0].textures[2]].x, 0.5f);
    EXPECT_EQ(second->texture[second->face[1].textures[0]].x, 0);
}

TEST_F(ObjModel, FindsMaterialFilesWithSpacesInTheirNames) {
    Write("my red vase.mtl", "\xEF\xBB\xBFnewmtl red\nKd 1 0 0\n");
    const ScenePtr scene =
        LoadObjModel(Write("m.obj", std::string("\xEF\xBB\xBFmtllib my red vase.mtl \r\n") +
                                        kSquare + "usemtl red\nf 1 2 3\n"));
    ASSERT_NE(scene->matPropList.begin(), scene->matPropList.end());
    EXPECT_STREQ(scene->matPropList.first[0]->name, "red");
}

TEST_F(ObjModel, FindsMaterialsWithSpacesInTheirNames) {
    Write("m.mtl", "newmtl shiny\nKd 1 0 0\nnewmtl \t shiny red paint \r\nKd 0 1 0\n");
    testing::internal::CaptureStderr();
    const std::string path =
        Write("m.obj", std::string("mtllib m.mtl\n") + kSquare +
                           "usemtl shiny red paint\r\nf 1 2 3\nusemtl my own\nf 2 3 4\n");
    const ScenePtr scene = LoadObjModel(path);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              path + ": the material 'my own' is missing\n");
    const QelMaterial* paint = scene->matPropList.first[scene->meshList->face[0].materialID];
    EXPECT_STREQ(paint->name, "shiny red paint");
    EXPECT_EQ(paint->diffuse.y, 1);
}

TEST_F(ObjModel, IsGreyWithoutColors) {
    Write("m.mtl", "newmtl red\nKd 1 0 0\nnewmtl bare\nKs 0 0 0\nnewmtl lamp\nKe 0 0 1\n");
    const ScenePtr scene =
        LoadObjModel(Write("m.obj", std::string("mtllib m.mtl\n") + kSquare +
                                        "f 1 2 3\nusemtl red\nf 1 2 3\nusemtl bare\nf 1 2 3\n"
                                        "usemtl lamp\nf 1 2 3\n"));
    std::vector<QelVector3> colors;
    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next)
        for (const QelMeshFace& face : std::span(mesh->face, mesh->faces))
            colors.push_back(scene->matPropList.first[face.materialID]->diffuse);
    ASSERT_EQ(colors.size(), 4u);
    EXPECT_TRUE(colors[1] == (QelVector3{1, 0, 0}));
    EXPECT_TRUE(colors[3] == (QelVector3{0, 0, 0}));
    for (const QelVector3& grey : {colors[0], colors[2]}) {
        EXPECT_NEAR(grey.x, 0.8f, 0.1f);
        EXPECT_TRUE(grey.x == grey.y && grey.y == grey.z);
    }
}

TEST_F(ObjModel, JoinsContinuedLinesAndSkipsComments) {
    testing::internal::CaptureStderr();
    const ScenePtr scene = LoadObjModel(
        Write("m.obj",
              "# from C:\\models\\\nv 0 0 0 # in C:\\\nv 2 \\\r\n 0 0\nv 2 2 0 # last\n"
              "f 1 \\ \n2 \\\t\n3 \\"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    ASSERT_EQ(scene->meshList->faces, 1);
    EXPECT_EQ(scene->meshList->vertices, 3);
    EXPECT_EQ(scene->meshList->vertex[1].x, 2);
}

TEST_F(ObjModel, LeavesOutFacesWithoutPositions) {
    const ScenePtr scene =
        LoadObjModel(Write("m.obj", std::string(kSquare) + "f 1 2 99\nf 1 2\nf 1 2 3\n"));
    EXPECT_EQ(scene->meshList->faces, 1);
    EXPECT_THROW(LoadObjModel(Write("none.obj", std::string(kSquare) + "f 7 8 9\n")),
                 std::runtime_error);
    EXPECT_THROW(LoadObjModel(fFolder / "missing.obj"), std::runtime_error);
}

// Floats know no thirds of a metre there.
TEST_F(ObjModel, ComesFromItsPlaceOnTheMapToTheOrigin) {
    const ScenePtr scene = LoadObjModel(Write("m.obj",
                                              "v 3500000.3 100 -5400000\nv 3500001.3 100 -5400000\n"
                                              "v 3500001.3 101 -5400000\nf 1 2 3\n"));
    const QelVector3* corners = scene->meshList->vertex;
    EXPECT_NEAR(corners[0].x, -0.5f, 1e-6f);
    EXPECT_NEAR(corners[1].x, 0.5f, 1e-6f);
    EXPECT_NEAR(corners[2].y, 0.5f, 1e-6f);
}

TEST_F(ObjModel, TellsOnceWhatWasLost) {
    testing::internal::CaptureStderr();
    const std::string path = Write("m.obj",
                                   "mtllib none.mtl\nv 0 0 abc\nv 2 0 0\nv 2 2 nan\nv 0 2 0\n"
                                   "usemtl red\nf 1 2 3\nusemtl blue\nf 2 3 4\nf 1 2 99\n");
    LoadObjModel(path);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              path + ": the material file none.mtl is missing\n" + path +
                  ": lines with values that are no numbers, read as 0: 2\n" + path +
                  ": faces left out because corners are missing: 1\n");
}

TEST_F(ObjModel, LongPolygonsAreWhole) {
    constexpr int kCorners = 300;
    std::ostringstream text, polygon;
    for (int i = 0; i < kCorners; i++) {
        const double angle = 2 * std::numbers::pi * i / kCorners;
        text << "v " << std::cos(angle) << " " << std::sin(angle) << " 0\n";
        polygon << " " << i + 1;
    }
    text << "f" << polygon.str() << "\nf 1 100 200\n";
    const ScenePtr scene = LoadObjModel(Write("m.obj", text.str()));
    PrepareModel(scene.get(), false);
    EXPECT_EQ(scene->meshList->triangles, kCorners - 2 + 1);
}

// As a plan of a town or a plant has them.
TEST_F(ObjModel, ReadsThousandsOfPartsQuickly) {
    constexpr int kParts = 100'000;
    std::string text = kSquare;
    for (int i = 0; i < kParts; i++)
        text += "o part" + std::to_string(i) + "\nf 1 2 3\n";
    const std::string path = Write("parts.obj", text);
    const std::clock_t start = std::clock();
    const ScenePtr scene = LoadObjModel(path);
    EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
    EXPECT_EQ(QelSceneCountMeshes(*scene), kParts);
}

// Light would turn invalid normals black.
TEST_F(ObjModel, HasNormalsWhereSidesCross) {
    const ScenePtr scene = LoadObjModel(Write("bow.obj", std::string(kSquare) + "f 1 3 2 4\n"));
    AddCreaseNormals(scene->meshList, 40);
    for (const QelVector3& normal : std::span(scene->meshList->normal, scene->meshList->normals))
        EXPECT_EQ(normal, (QelVector3{0, 0, 0}));
}

// At the tip each side is rounded with those within 40 degrees, however many there are.
TEST_F(ObjModel, HasTheSameTipWithAnyNumberOfSides) {
    for (const int sides : {200, 2000}) {
        std::ostringstream text;
        text << "v 0 1 0\n";
        for (int i = 0; i < sides; i++) {
            const double angle = 2 * std::numbers::pi * i / sides;
            text << "v " << std::sin(angle) << " 0 " << std::cos(angle) << "\n";
        }
        for (int i = 0; i < sides; i++)
            text << "f 1 " << i + 2 << " " << (i + 1) % sides + 2 << "\n";
        const ScenePtr scene = LoadObjModel(Write("cone.obj", text.str()));
        const QelMesh& mesh = *scene->meshList;
        AddCreaseNormals(scene->meshList, 40);
        for (int i = 0; i < sides; i++) {
            const double angle = 2 * std::numbers::pi * (i + 0.5) / sides;
            const QelVector3& normal = mesh.normal[mesh.face[i].normals[0]];
            EXPECT_NEAR(normal.x, 0.642 * std::sin(angle), 0.01);
            EXPECT_NEAR(normal.z, 0.642 * std::cos(angle), 0.01);
        }
    }
}

TEST_F(ObjModel, ComesOutAsPictures) {
    const ScenePtr scene = LoadObjModel(
        Write("m.obj", std::string(kSquare) + "v 0 0 9\nf 1 2 3 4\nf 1 2 5\nf 3 4 5\n"));
    PrepareModel(scene.get(), true);
    EXPECT_GT(scene->meshList->textures, 0);
    testing::internal::CaptureStdout();
    PrintModelReport(scene.get());
    EXPECT_NE(testing::internal::GetCapturedStdout().find("z 0 to 9"), std::string::npos);
    SaveTextureLayout(*scene, fFolder / "atlas.png");
    SaveBentModel(scene.get(), fFolder / "bent.png");
    for (const char* picture : {"atlas.png", "bent.png"})
        EXPECT_TRUE(LoadImageFile(fFolder / picture)) << picture;
    EXPECT_THROW(SaveTextureLayout(*scene, fFolder / "missing" / "atlas.png"), std::runtime_error);
}

// A cube with another one inside it, which is a hole, and a square with nothing behind it.
TEST_F(ObjModel, IsSolidBetweenItsWalls) {
    std::ostringstream text;
    text << "o cubes\n";
    for (const int size : {4, 2})
        for (int i = 0; i < 8; i++)
            text << "v " << (i & 1 ? size : -size) << " " << (i & 2 ? size : -size) << " "
                 << (i & 4 ? size : -size) << "\n";
    constexpr int kSides[][4] = {{1, 3, 4, 2}, {5, 6, 8, 7}, {1, 2, 6, 5},
                                 {3, 7, 8, 4}, {1, 5, 7, 3}, {2, 4, 8, 6}};
    for (const int first : {0, 8})
        for (const auto& [a, b, c, d] : kSides)
            text << "f " << a + first << " " << b + first << " " << c + first << " " << d + first
                 << "\n";
    text << "o square\nv 3 3 3\nv 3 4 3\nv 3 4 4\nv 3 3 4\nf 17 18 19 20\n";
    const ScenePtr scene = LoadObjModel(Write("cubes.obj", text.str()));
    PrepareModel(scene.get(), false);
    scene->globalBoundingBox = {-4, 4, 0, -4, 4, 0, -4, 4, 0};
    std::map<std::pair<int, int>, std::vector<float>> walls;
    for (const BodySpan& span : FindBodySpans(*scene, 8, 8))
        for (const float x : {span.from, span.to})
            walls[{span.row, span.layer}].push_back(x);
    for (int row = 0; row < 8; row++)
        for (int layer = 0; layer < 8; layer++) {
            const bool isInHole = row > 1 && row < 6 && layer > 1 && layer < 6;
            const std::vector<float> expected =
                isInHole ? std::vector<float>{-4, -2, 2, 4} : std::vector<float>{-4, 4};
            EXPECT_EQ((walls[{row, layer}]), expected) << row << ", " << layer;
        }
}

} // namespace
