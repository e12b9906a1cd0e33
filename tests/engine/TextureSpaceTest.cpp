// Pictures of a texture that the host is painting, and the model that wears it.
#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "editing/mesh/QelMeshCopy.h"
#include "editing/mesh/QelMeshNormals.h"
#include "math/QelVector.h"
#include "records/QelUVPaintOptions.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lists/QelRecordList.h"
#include "tests/engine/EngineStage.h"
#include "tests/math/ReportedMessages.h"

namespace {

struct Picture {
    int width, height;
    std::vector<HostStage::Pixel> pixels;

    const HostStage::Pixel& At(int x, int y) const { return pixels[size_t(y) * width + x]; }
    // As a map for HostStage::AddMap, smoothed as OpenGL does it.
    QelVector4 Read(float u, float v) const {
        const float x = u * float(width) - 0.5f, y = v * float(height) - 0.5f;
        const int column = int(std::floor(x)), row = int(std::floor(y));
        QelVector4 sum = {};
        for (int i = 0; i < 4; ++i) {
            const int px = std::clamp(column + i % 2, 0, width - 1);
            const int py = std::clamp(row + i / 2, 0, height - 1);
            const float share =
                (i % 2 ? x - column : 1 - x + column) * (i / 2 ? y - row : 1 - y + row) / 255;
            const HostStage::Pixel& pixel = At(px, py);
            sum.x += share * pixel.red;
            sum.y += share * pixel.green;
            sum.z += share * pixel.blue;
            sum.w += share * pixel.alpha;
        }
        return sum;
    }
};

// The share of pixels that differ.
double Difference(const Picture& a, const Picture& b, int tolerance = 0) {
    int different = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i)
        different += !IsNear(a.pixels[i], b.pixels[i], tolerance);
    return double(different) / double(a.pixels.size());
}

// A ball that wears a map, or with a texture's size the texture itself.
class TextureStage : public EngineStage {
public:
    explicit TextureStage(int width = 256, int height = 256) : EngineStage(width, height) {
        DrawWithGL();
    }

    void LookFrom(const QelVector3& eye) { EngineStage::LookFrom(eye, {0, 0, 0}); }

    QelMesh& Ball() { return *scene->meshList; }
    QelMaterial& Material() { return *displayList.materials.begin()[0]; }

    void Unroll(uint64_t style) {
        Settings().projection = QEL_PROJECT_UV;
        Settings().face_style = style;
        RenderState().textureType = QelDiffuseMap;
    }

    Picture Draw(const char* name) {
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        Save(std::string("texture-") + name + ".png");
        Picture picture = {target.sceneSize.width, target.sceneSize.height, {}};
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x)
                picture.pixels.push_back(At(x, y));
        return picture;
    }
};

void ExpectSameInTile(TextureStage& stage, const Picture& whole, int tolerance) {
    const QelRect tile = {32, 100, 224, 250};
    stage.record->drawBuffer.tileRect = tile;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    int different = 0;
    for (int y = tile.top; y < tile.bottom; ++y)
        for (int x = tile.left; x < tile.right; ++x)
            different += !IsNear(stage.At(x - tile.left, y - tile.top), whole.At(x, y), tolerance);
    EXPECT_LT(different, 30) << "in a tile";
}

QelVector4 Checkers(float u, float v) {
    const bool odd = (int(u * 16) + int(v * 8)) % 2;
    return odd ? QelVector4{u, v, 0.2f, 1} : QelVector4{1, 1 - v, 1 - u, 1};
}

TEST(TextureSpace, NamesTheFaceOfEachTexel) {
    Picture pictures[2];
    for (const bool software : {false, true}) {
        SCOPED_TRACE(software ? "without OpenGL" : "with OpenGL");
        TextureStage stage;
        stage.Unroll(k3DStyleFaceIDs);
        stage.RenderState().useRaytracer = software;
        const Picture& whole = pictures[software] =
            stage.Draw(software ? "faces-software" : "faces");

        ExpectSameInTile(stage, whole, 0);
    }
    EXPECT_LT(Difference(pictures[0], pictures[1]), 0.001);
    // The face at the middle of the texture looks at the viewer, the one at its border away.
    EXPECT_EQ(pictures[0].At(128, 128).alpha, 255);
    EXPECT_FALSE(IsNear(pictures[0].At(128, 128), pictures[0].At(2, 128), 0));
}

// The host's stamp says that nothing has changed.
TEST(TextureSpace, FollowsANewChoiceOfFaces) {
    for (const bool software : {false, true}) {
        TextureStage stage;
        stage.Unroll(k3DStyleFaceIDs);
        QelRenderState& state = stage.RenderState();
        state.useRaytracer = software;
        state.uvCacheTimestamp = 5;
        const auto count = [&] {
            const Picture picture = stage.Draw("chosen");
            return std::ranges::count_if(picture.pixels,
                                         [](const HostStage::Pixel& pixel) { return pixel.alpha; });
        };
        const auto all = count();
        state.materialFilter = 7;
        EXPECT_EQ(count(), 0);
        state.materialFilter = -1;
        uint32_t faces[] = {0, 1, 2};
        state.faceList = faces;
        state.faceListCount = 3;
        EXPECT_LT(count(), all / 10);
    }
}

TEST(TextureSpace, TellsTheLogWhatItDrew) {
    TextureStage stage;
    stage.Unroll(k3DStyleFaceIDs);
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE); // a new engine opens the log
    stage.RenderState().uvCacheTimestamp = 5;
    const auto draw = [&stage](const std::string& line) {
        const ReportedMessages log;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        return log.Count(line);
    };
    const std::string count = std::to_string(stage.Ball().faces);
    EXPECT_EQ(draw("FaceID Rendering: Total " + count + " triangles added"), 1);
    EXPECT_EQ(draw("Timestamp+Rect Is the Same, Bailing!"), 1);
    stage.RenderState().textureType = 99;
    EXPECT_GT(draw("Bad material/textureType in UV Rendering"), 0);
}

TEST(TextureSpace, IsEmptyWithoutMeshes) {
    for (const bool software : {false, true}) {
        TextureStage stage;
        stage.RemoveMesh(stage.displayList.rootNode->firstChild->nextSibling);
        ASSERT_EQ(stage.scene->meshList, nullptr);
        stage.Unroll(k3DStyleFaceIDs);
        stage.RenderState().useRaytracer = software;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(stage.IsEmpty());
    }
}

TEST(TextureSpace, ShowsHowTheFacesLie) {
    TextureStage stage(512, 512);
    stage.Unroll(k3DStyleNormals);
    stage.Settings().render_edges = 1;
    stage.Settings().edge_style = k3DStyleConstant;
    stage.Settings().lineWidth = 1;
    const Picture picture = stage.Draw("wireframe");
    EXPECT_TRUE(IsNear(picture.At(260, 250), {128, 128, 255, 255}, 12)) << "towards the viewer";
    const int black = int(std::ranges::count_if(picture.pixels, [](const HostStage::Pixel& pixel) {
        return IsNear(pixel, {0, 0, 0, 255}, 0);
    }));
    EXPECT_GT(black, 48 * 512) << "the lines between the faces";
    EXPECT_LT(black, 512 * 512 / 3);
}

TEST(TextureSpace, ShowsAMeshThatLiesInAnotherCopyOfTheTexture) {
    TextureStage stage;
    stage.Unroll(k3DStyleNormals);
    const auto move = [&](const QelVector2& way) {
        for (int i = 0; i < stage.Ball().textures; ++i)
            stage.Ball().texture[i] = stage.Ball().texture[i] + way;
    };
    const Picture usual = stage.Draw("usual");
    move({3, -2});
    EXPECT_LT(Difference(stage.Draw("moved"), usual, 1), 0.01);
    move({-2.5f, 2}); // half of it lies in the first one, and nothing wraps around
    const Picture half = stage.Draw("half");
    EXPECT_EQ(half.At(100, 128).alpha, 0);
    EXPECT_EQ(half.At(156, 128).alpha, 255);
}

// White under a lamp above the viewer, whatever the material and wherever in the picture.
TEST(TextureSpace, LightsTheFacesInLitStyles) {
    for (const uint64_t style : {k3DStyleFlat, k3DStyleSmooth}) {
        TextureStage stage;
        stage.Unroll(style);
        const Picture whole = stage.Draw("lit");
        const HostStage::Pixel above = whole.At(128, 80), below = whole.At(128, 200);
        EXPECT_GT(above.red, 200);
        EXPECT_TRUE(IsNear(above, {above.red, above.red, above.red, 255}, 0));
        EXPECT_GT(above.red, below.red + 100);

        // The host's own matrix, here from the square to the same pixels, doesn't turn normals.
        QelMatrix toPixels = Scaling({256, -256, 1});
        toPixels.m[13] = 256;
        stage.RenderState().paintModelviewMatrix = &toPixels;
        EXPECT_LT(Difference(stage.Draw("lit by host"), whole, 1), 0.01);
        stage.RenderState().paintModelviewMatrix = nullptr;

        ExpectSameInTile(stage, whole, 1);

        // A mirrored layout shows the same side of the surface.
        for (int i = 0; i < stage.Ball().textures; ++i)
            stage.Ball().texture[i].x = 1 - stage.Ball().texture[i].x;
        stage.record->drawBuffer.tileRect = {0, 0, 256, 256};
        const Picture mirrored = stage.Draw("lit mirrored");
        EXPECT_TRUE(IsNear(mirrored.At(127, 80), above, 3));
    }
}

// A ridge across the texture, seen as the slopes to both of its sides.
TEST(TextureSpace, ShowsTheBumpsOfFaces) {
    TextureStage stage;
    stage.Unroll(k3DStyleNormals);
    const Picture flat = stage.Draw("flat");
    stage.AddMap(&stage.Material(), QelBumpMap, 256, 256, [](float, float v) {
        const float height = std::exp(-400 * (v - 0.5f) * (v - 0.5f));
        return QelVector4{height, height, height, 1};
    });
    stage.Material().maps[QelBumpMap].strength = 5;
    stage.RenderState().appData = stage.state->appData;
    QelMeshComputeTangents(&stage.Ball(), true);
    stage.engine.reset();
    const Picture bumpy = stage.Draw("ridge");
    const int below = bumpy.At(128, 140).green - flat.At(128, 140).green;
    const int above = bumpy.At(128, 116).green - flat.At(128, 116).green;
    EXPECT_GT(std::abs(below - above), 20);
    EXPECT_LT(below * above, 0);
    EXPECT_TRUE(IsNear(bumpy.At(128, 60), flat.At(128, 60), 3));
}

// The new coordinates lie in two islands, one of them mirrored.
void MoveCoordinates(QelMesh* mesh) {
    for (int i = 0; i < mesh->textures; ++i) {
        QelVector2& uv = mesh->texture[i];
        uv = {0.05f + 0.9f * uv.y, 0.9f - 0.8f * uv.x};
    }
    QelMeshComputeTangents(mesh, true);
}

// The painted map of the ball at its new coordinates.
Picture Move(TextureStage* stage, const char* name) {
    QelMesh* moved = QelCopyMesh(stage->Ball(), false);
    MoveCoordinates(moved);
    stage->Ball().simplifiedVersion = moved;
    const Picture map = stage->Draw(name);
    stage->Ball().simplifiedVersion = nullptr;
    QelReleaseRecord(moved);
    return map;
}

TEST(TextureSpace, MovesAMapToNewCoordinates) {
    TextureStage model(512, 384);
    model.AddMap(&model.Material(), QelDiffuseMap, 512, 256, Checkers);
    const QelVector3 seam = {1, 1, -6};
    model.LookFrom(seam);
    model.Settings().face_style = k3DStyleUnlitTexture;
    const Picture before = model.Draw("model-before");
    for (const bool software : {false, true}) {
        TextureStage stage(512, 512), wearer(512, 384);
        stage.AddMap(&stage.Material(), QelDiffuseMap, 512, 256, Checkers);
        stage.Unroll(k3DStyleUnlitTexture);
        stage.RenderState().useRaytracer = software;
        const Picture map = Move(&stage, software ? "moved-software" : "moved");
        // It begins at row 51, but goes on over its border.
        EXPECT_EQ(map.At(256, 50).alpha, 255);
        EXPECT_EQ(map.At(256, 46).alpha, 0);

        wearer.AddMap(&wearer.Material(), QelDiffuseMap, 512, 512,
                      [&](float u, float v) { return map.Read(u, v); });
        MoveCoordinates(&wearer.Ball());
        wearer.LookFrom(seam);
        wearer.Settings().face_style = k3DStyleUnlitTexture;
        const Picture after = wearer.Draw(software ? "model-after-software" : "model-after");
        EXPECT_LT(Difference(before, after, 40), 0.01);
    }
}

TEST(TextureSpace, MovesAMapBesideMeshesThatStay) {
    for (const bool software : {false, true}) {
        TextureStage alone, together;
        together.AddBall({1, 0, 0}, 1, 0);
        Picture maps[2];
        for (TextureStage* stage : {&alone, &together}) {
            stage->AddMap(&stage->Material(), QelDiffuseMap, 512, 256, Checkers);
            stage->Unroll(k3DStyleUnlitTexture);
            stage->RenderState().useRaytracer = software;
            maps[stage == &together] = Move(stage, "moved beside");
        }
        EXPECT_EQ(Difference(maps[0], maps[1]), 0);
    }
}

// The same bumps, lit by the same sun, whether the ball has a bump map or the normal map made of
// it.
TEST(TextureSpace, MakesANormalMapOfBumps) {
    const auto waves = [](float u, float v) {
        const float height = 0.5f + 0.25f * std::sin(40 * u) + 0.25f * std::sin(25 * v);
        return QelVector4{height, height, height, 1};
    };
    TextureStage model(512, 384);
    model.AddMap(&model.Material(), QelBumpMap, 512, 256, waves);
    model.Material().maps[QelBumpMap].strength = 5;
    const Picture before = model.Draw("bumps");
    Picture maps[2];
    for (const bool software : {false, true}) {
        TextureStage stage(512, 512), wearer(512, 384);
        stage.AddMap(&stage.Material(), QelBumpMap, 512, 256, waves);
        stage.Material().maps[QelBumpMap].strength = 5;
        stage.Unroll(k3DStyleUnlitTexture);
        stage.RenderState().textureType = QelBumpMap;
        stage.RenderState().useRaytracer = software;
        QelUVPaintOptions options = {};
        options.bumpToNormalMap = 1;
        stage.RenderState().paintTextureRecord = &options;
        maps[software] = Move(&stage, software ? "normals-software" : "normals");

        wearer.AddMap(&wearer.Material(), QelNormalMap, 512, 512,
                      [&](float u, float v) { return maps[software].Read(u, v); });
        MoveCoordinates(&wearer.Ball());
        const Picture after = wearer.Draw(software ? "normals-worn-software" : "normals-worn");
        EXPECT_LT(Difference(before, after, 40), 0.02);
    }
    EXPECT_LT(Difference(maps[0], maps[1], 8), 0.01);
}

// Whatever is missing, the frame comes to its end and shows the rest.
TEST(TextureSpace, DoesWithoutWhatTheHostLeavesOut) {
    const auto grey = [](float, float) { return QelVector4{0.5f, 0.5f, 1, 1}; };
    for (const bool software : {false, true}) {
        SCOPED_TRACE(software ? "without OpenGL" : "with OpenGL");
        QelUVPaintOptions options = {};
        options.bumpToNormalMap = options.useNormalMap = 1;
        TextureStage normals, bare, polygon, shortList;
        for (TextureStage* stage : {&normals, &bare, &polygon, &shortList}) {
            stage->Unroll(stage == &shortList ? k3DStyleFaceIDs : k3DStyleUnlitTexture);
            stage->RenderState().useRaytracer = software;
        }
        for (const QelMapType slot : {QelBumpMap, QelNormalMap})
            normals.AddMap(&normals.Material(), slot, 64, 64, grey);
        normals.RenderState().textureType = bare.RenderState().textureType = QelBumpMap;
        normals.RenderState().paintTextureRecord = bare.RenderState().paintTextureRecord = &options;
        EXPECT_EQ(Move(&normals, "two maps").At(128, 128).alpha, 255);
        EXPECT_EQ(Move(&bare, "no map").At(128, 128).alpha, 255);

        // A new layout needs triangles.
        std::array<uint32_t, 5> corners = {0, 1, 2, 3, 4};
        QelMesh* moved = QelCopyMesh(polygon.Ball(), false);
        const QelMeshFace face = moved->face[0];
        moved->face[0].numPoints = 5;
        moved->face[0].points = moved->face[0].textures = corners.data();
        polygon.Ball().simplifiedVersion = moved;
        EXPECT_EQ(polygon.Draw("polygon").At(128, 128).alpha, 255);
        moved->face[0] = face;
        QelMeshFace* const faces = std::exchange(moved->face, nullptr);
        polygon.Draw("new layout without faces");
        moved->face = faces;
        polygon.Ball().simplifiedVersion = nullptr;
        QelReleaseRecord(moved);

        shortList.Ball().textures /= 2;
        const Picture half = shortList.Draw("short list");
        EXPECT_NE(half.At(128, 192).alpha, half.At(128, 64).alpha);
    }
}

// A red cross over the whole view, with clear glass round it.
QelVector4 Cross(float x, float y) {
    const bool isArm = std::fabs(x - 0.5f) < 0.04f || std::fabs(y - 0.5f) < 0.05f;
    return isArm ? QelVector4{1, 0, 0, 1} : QelVector4{0, 0, 0, 0};
}

// What the host keeps of a painted view: the stroke, and behind it the numbers of the faces.
std::vector<uint32_t> PaintOver(TextureStage* view) {
    view->Settings().face_style = k3DStyleFaceIDs;
    const Picture faces = view->Draw("paint-faces");
    std::vector<uint32_t> words;
    for (int i = 0; i < faces.width * faces.height; ++i) {
        const QelVector4 color = Cross((float(i % faces.width) + 0.5f) / float(faces.width),
                                       (float(i / faces.width) + 0.5f) / float(faces.height));
        words.push_back(color.w > 0 ? 0xFFFF0000 : 0);
    }
    const auto* ids = reinterpret_cast<const uint32_t*>(view->pixels.data());
    words.insert(words.end(), ids, ids + faces.pixels.size());
    return words;
}

// The texture after a stroke over the view.
Picture Project(TextureStage* view, TextureStage* texture) {
    std::vector<uint32_t> stroke = PaintOver(view);
    texture->Settings().projection = QEL_PROJECT_REVERSE_TEXTURE;
    QelDrawBuffer& paint = texture->RenderState().paintBuffer;
    paint = view->record->drawBuffer;
    paint.pixels = reinterpret_cast<uint8_t*>(stroke.data());
    return texture->Draw("paint");
}

// Grey, but for the paint.
void Wear(TextureStage* wearer, const Picture& painted) {
    wearer->Settings().face_style = k3DStyleUnlitTexture;
    wearer->AddMap(&wearer->Material(), QelDiffuseMap, painted.width, painted.height,
                   [&painted](float u, float v) {
                       const QelVector4 color = painted.Read(u, v);
                       const float grey = 0.5f * (1 - color.w);
                       return QelVector4{color.x + grey, color.y + grey, color.z + grey, 1};
                   });
}

// A square tube without ends in place of the ball. Its four sides are one mesh, so that hidden ones
// adjoin those in sight, and each has an island of its own in the texture.
void MakeTube(TextureStage* stage) {
    stage->RemoveMeshes();
    constexpr int kColumns = 8; // sides and gaps take turns
    const auto tube = [](float u, float v) {
        const int corner = (int(u * kColumns + 0.5f) + 1) / 2;
        const float angle = float(M_PI) / 2 * float(corner) + 0.4f;
        return QelVector3{std::sin(angle), 2 * v - 1, std::cos(angle)};
    };
    QelMesh& mesh = *stage->AddSurface(tube, kColumns, 1, 0).mesh;
    for (QelMeshFace& face : std::span(mesh.face, size_t(mesh.faces))) {
        float middle = 0;
        for (int corner = 0; corner < 3; ++corner)
            middle += mesh.texture[face.textures[corner]].x / 3;
        if (int(middle * kColumns) % 2) face.flags &= ~kQelFaceShown;
    }
}

TEST(TextureSpace, PutsPaintWhereItWasOnTheModel) {
    const struct {
        const char* name;
        void (*make)(TextureStage*);
    } models[] = {{"ball", [](TextureStage*) {}}, {"tube", MakeTube}};
    const QelVector3 front = {0, 0, 6}, back = {0.5f, 0, -6};
    for (const auto& model : models)
        for (const QelVector3& side : {front, back}) {
            const std::string name = model.name + std::string(side == front ? "-front" : "-back");
            SCOPED_TRACE(name);
            TextureStage view(384, 288), texture(256, 256), seen(384, 288), hidden(384, 288);
            for (TextureStage* stage : {&view, &texture, &seen, &hidden}) {
                model.make(stage);
                stage->LookFrom(side);
            }
            const Picture painted = Project(&view, &texture);
            Wear(&seen, painted);
            const Picture worn = seen.Draw(name.c_str());
            int wrong = 0;
            for (int y = 0; y < worn.height; ++y)
                for (int x = 0; x < worn.width; ++x) {
                    const HostStage::Pixel& pixel = worn.At(x, y);
                    const bool red = pixel.red > 200 && pixel.green < 50;
                    const bool isStroke = Cross((float(x) + 0.5f) / float(worn.width),
                                                (float(y) + 0.5f) / float(worn.height))
                                              .w > 0;
                    wrong += pixel.alpha && red != isStroke;
                }
            EXPECT_LT(wrong, 500) << "pixels, but for the rims of the stroke";

            Wear(&hidden, painted);
            hidden.LookFrom(side == front ? back : front);
            const Picture behind = hidden.Draw((name + "-hidden").c_str());
            int stains = 0;
            for (const HostStage::Pixel& pixel : behind.pixels)
                stains += pixel.red > pixel.green + 50;
            EXPECT_LT(stains, 10);
        }
}

// A square that looks at the viewer, in the middle quarter of the texture.
QelMesh& MakeSheet(TextureStage* stage) {
    stage->RemoveMesh(stage->displayList.rootNode->firstChild->nextSibling);
    const auto sheet = [](float u, float v) { return QelVector3{2 * u - 1, 2 * v - 1, 0}; };
    QelMesh& mesh = *stage->AddSurface(sheet, 1, 1, 0).mesh;
    for (QelVector2& uv : std::span(mesh.texture, size_t(mesh.textures)))
        uv = {0.25f + uv.x / 2, 0.25f + uv.y / 2};
    return mesh;
}

TEST(TextureSpace, LetsPaintRunOverTheBordersOfFaces) {
    const struct {
        const char* name;
        void (*make)(TextureStage*);
        int margin; // on both sides together, in pixels
    } models[] = {
        {"alone", [](TextureStage* stage) { MakeSheet(stage); }, 4},
        {"over the ground",
         [](TextureStage* stage) {
             MakeSheet(stage);
             stage->AddFloor(4, 0).mesh->meshKind = kQelMeshGroundPlane;
         },
         4},
        {"beside an unseen body",
         [](TextureStage* stage) {
             MakeSheet(stage);
             QelMesh& catcher = *stage->AddFloor(4, 0).mesh;
             catcher.shadowCatcher = catcher.receiveShadows = 1;
         },
         4},
        {"extruded", [](TextureStage* stage) { MakeSheet(stage).meshKind = kQelMeshExtrusion; }, 7},
    };
    for (const auto& [name, make, margin] : models) {
        SCOPED_TRACE(name);
        TextureStage view, texture(256, 256);
        make(&view);
        make(&texture);
        const Picture painted = Project(&view, &texture);
        int count = 0;
        for (int x = 0; x < 256; ++x)
            count += painted.At(x, 128).alpha > 0;
        EXPECT_EQ(count, 128 + margin);
    }
}

} // namespace
