// The first hour with the engine: main() draws a textured box, turns it, says which of its sides
// lies in the middle, and renders the final image. Of the engine it needs the records and
// PluginMain; what reads and writes files is a part of the host, and yours to copy.
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/editor/ShaderFiles.h"
#include "host/images/PngFile.h"
#include "host/images/TextureShelf.h"
#include "plugin/PluginMain.h"
#include "records/PluginParamBlock.h"
#include "records/QelDisplayList.h"
#include "records/QelHostResult.h"
#include "records/QelPluginSelector.h"
#include "records/QelScene.h"
#include "records/RenderRecord.h"

namespace {

// Drives the engine through one function, PluginMain, with records that point at each other. Scene
// holds mesh, material, light and display list; Describe hangs them and the pixel buffer into a
// RenderRecord, and Ask sends one selector with that record. Between renders main() changes just
// the fields that differ, because the record keeps pointing at the same scene. The selectors have
// an order: version, renderer, the renders, and the engine's destruction last. Renders share one
// pixel buffer, so a picture has to be saved or read before the next one starts.
constexpr int kWidth = 480, kHeight = 360;
constexpr QelBoundingBox9 kExtent = {-1, 1, 0, -1, 1, 0, -1, 1, 0};

// Six sides with four vertices each: a vertex has one normal and one place in the texture.
struct Box {
    QelVector3 positions[24] = {}, normals[24] = {};
    QelVector2 texture[24] = {};
    uint32_t corners[24] = {}, triangles[36] = {}, halves[6] = {0, 1, 2, 0, 2, 3}, material = 0;
    QelMeshFace faces[6] = {};
    QelMesh mesh = {};

    // The mesh and its faces point into the Box itself, so a Box has to stay where it was built: a
    // copy would still point at the arrays of the original. The same surface is described twice,
    // as six faces with four corners and as twelve triangles.
    Box() {
        for (uint32_t side = 0; side < 6; side++) {
            const uint32_t axis = side / 2, first = 4 * side;
            const float out = side % 2 ? 1.0f : -1.0f;
            for (uint32_t i = first; i < first + 4; i++) { // counter-clockwise, seen from outside
                const float u = i % 4 == 1 || i % 4 == 2, v = i % 4 >= 2;
                // Side 1 (axis 0, out 1) gets the corners (1,-1,-1), (1,1,-1), (1,1,1) and
                // (1,-1,1). On side 0 the factor `out` mirrors the second coordinate as well;
                // without it the three negative sides would run clockwise.
                positions[i][axis] = normals[i][axis] = out;
                positions[i][(axis + 1) % 3] = out * (2 * u - 1);
                positions[i][(axis + 2) % 3] = 2 * v - 1;
                texture[i] = {u, v};
                corners[i] = i;
            }
            // These indices count through the whole mesh, those of a face only through its own
            // four corners. Side 2 starts at vertex 8, so its triangles are 8, 9, 10 and 8, 10,
            // 11.
            for (uint32_t i = 0; i < 6; i++)
                triangles[6 * side + i] = first + halves[i];
            QelMeshFace& face = faces[side];
            face.numPoints = 4;
            // One index list serves for all three, since position, normal and texture place of a
            // vertex have the same index.
            face.points = face.normals = face.textures = &corners[first];
            face.flags = kQelFaceShown;
            face.numTriangles = 2;
            face.triangleCorners = halves;
        }
        std::strcpy(mesh.name, "box");
        mesh.vertices = mesh.normals = mesh.textures = 24;
        mesh.vertex = positions;
        mesh.normal = normals;
        mesh.texture = texture;
        mesh.faces = 6;
        mesh.face = faces;
        mesh.triangles = 12;
        mesh.triangle = triangles;
        mesh.numFaceMaterials = 1;
        mesh.faceMaterials = &material;
        mesh.untransformedBBox = mesh.bbox = kExtent;
        mesh.streamsUnified = mesh.castShadows = mesh.receiveShadows = 1;
        mesh.opacity = 1;
    }
};

// Turned by these angles, in radians: first about the x axis, then about the y axis.
QelMatrix Turn(float x, float y) {
    // Each group of four is the image of one axis. With x = 0 the y axis stays (0, 1, 0), and the
    // box merely spins on the spot.
    const float a = std::cos(x), b = std::sin(x), c = std::cos(y), d = std::sin(y);
    return {{c, 0, -d, 0, b * d, a, b * c, 0, a * d, -b, a * c, 0, 0, 0, 0, 1}};
}

// The box under a sun. Meshes, lights and materials are in lists; nodes place them.
struct Scene {
    Box box;
    QelMaterial material = {};
    QelMaterial* materials[1] = {&material};
    QelLight sun = {};
    QelScene scene = {};
    QelScene* address = &scene;
    QelDLNode root = {}, model = {}, light = {};
    QelDisplayList displayList = {};

    explicit Scene(int texture) {
        material.ambient = material.diffuse = {1, 1, 1};
        material.ior = 1;
        QelTextureMatProp& map = material.maps[QelDiffuseMap];
        std::strcpy(map.map, "chessboard"); // without a name there is no texture
        map.textureID = texture;
        map.strength = map.uScale = map.vScale = 1;
        sun.type = kQelLightInfinite;
        sun.color = {1, 1, 1};
        sun.intensity = 1;
        sun.specularOn = 1;
        scene.meshList = &box.mesh;
        scene.lightList = &sun;
        // Both lists run over the same array with its single pointer, so the scene and the display
        // list name the same material.
        scene.matPropList = displayList.materials = {materials, materials + 1, materials + 1};
        scene.ambientColor = {0.2f, 0.2f, 0.2f};
        scene.globalBoundingBox = kExtent;

        displayList.rootNode = &root;
        root.nodetype = QelDLGroupNode;
        // The tree is linked by first child and next sibling: the root leads to the model, and the
        // model to the light.
        root.firstChild = &model;
        model.nodetype = QelDLGeometryNode;
        model.mesh = &box.mesh;
        model.matrix = Turn(0, 0.5f);
        model.nextSibling = &light;
        light.nodetype = QelDLLightNode;
        light.light = &sun;
        // Takes the z axis to about (-0.30, 0.78, 0.55), the direction from which the light comes.
        light.matrix = Turn(-0.9f, -0.5f); // from above, over the viewer's left shoulder
    }
};

Image PaintChessboard() {
    constexpr int kSize = 256, kSquare = 32;
    Image board = {kSize, kSize, {}};
    for (int i = 0; i < kSize * kSize; i++) {
        // The sum of column and row decides. Pixel 32 lies in column 1, row 0 and is dark; pixel
        // 8224 lies in column 1, row 1 and is light.
        const bool isDark = (i % kSize / kSquare + i / kSize / kSquare) % 2;
        board.pixels.push_back(isDark ? std::array<uint8_t, 4>{50, 100, 180, 255}
                                      : std::array<uint8_t, 4>{255, 230, 205, 255});
    }
    return board;
}

// What is zero otherwise, and would leave the picture empty or plain.
void Describe(Scene* scene, std::vector<uint8_t>* pixels, RenderRecord* record) {
    // The record wants the address of a pointer to the scene, so that pointer has to live as long
    // as the scene: Scene keeps it as a member.
    record->data = &scene->address;
    record->displayList = &scene->displayList;
    record->allocateFunction = std::malloc;
    record->freeFunction = std::free;
    // The buffer holds a bare pointer into this vector, which must not be resized or destroyed
    // while the record is in use.
    pixels->resize(size_t(4) * kWidth * kHeight);
    record->drawBuffer.pixels = pixels->data();
    record->drawBuffer.rowBytes = 4 * kWidth;
    // Sizes give the height first, and rectangles run top, left, bottom, right. The tile covers
    // the whole scene here.
    record->drawBuffer.sceneSize = {kHeight, kWidth};
    record->drawBuffer.tileRect = {0, 0, kHeight, kWidth};
    record->drawBuffer.bitsPerPixel = 8;

    QelRenderState& state = record->renderState;
    // From 3 up and 6 back, the origin lies atan(3 / 6) = 26.6 degrees below the horizon, which is
    // the fourth number.
    state.currentCameraPosition.position = {0, 3, 6, 26.6f, 0, 0}; // looks down at the origin
    state.fieldOfView = 35;
    state.pixelAspectRatio = 1;
    state.objectPlacement.scales = {1, 1, 1};
    state.initialBoundingBox = kExtent;
    state.materialFilter = -1;
    // 1 << 20 kilobytes are one gigabyte.
    state.usableGPUMemoryForTextures_Kilobytes = 1 << 20;
    state.shaderProviderFunction = ServeShaderFile;
    state.currentRenderSettings.render_faces = 1;
    state.currentRenderSettings.face_style = k3DStyleSmooth;
}

void Ask(RenderRecord* record, QelPluginSelector selector) {
    PluginParamBlock block = {};
    block.renderRecord = record;
    intptr_t dataSlot = 0;
    // Starts as a failure, so that a call which leaves the result untouched isn't taken for a
    // success.
    int16_t result = kResultFailure;
    PluginMain(selector, &block, &dataSlot, &result);
    if (result != kResultNoError)
        throw std::runtime_error("Selector " + std::to_string(selector) + " answers " +
                                 std::to_string(result));
}

// Red, green, blue and alpha, in whatever order the engine wrote them.
std::array<uint8_t, 4> PixelAt(const QelDrawBuffer& buffer, int x, int y) {
    // `x` and `y` must lie within the buffer; nothing is checked here. The four positions are byte
    // offsets within one pixel.
    const uint8_t* pixel = buffer.pixels + y * buffer.rowBytes + 4 * x;
    const uint16_t(&at)[4] = buffer.channelPositions;
    return {pixel[at[0]], pixel[at[1]], pixel[at[2]], pixel[at[3]]};
}

void Save(const QelDrawBuffer& buffer, const std::string& path) {
    std::vector<std::array<uint8_t, 4>> picture;
    // Pixel 481 of a picture 480 wide is x = 1, y = 1.
    for (int i = 0; i < kWidth * kHeight; i++)
        picture.push_back(PixelAt(buffer, i % kWidth, i / kWidth));
    WritePng(path, kWidth, kHeight, 4, picture[0].data(), size_t(4) * kWidth);
}

bool HasActiveTiles(const QelTileStats& tiles) {
    // Looks for a byte that is exactly 1, one byte per tile. The factors are widened first, so
    // that the product can't overflow an int.
    return std::memchr(tiles.tilesActivePtr, 1, size_t(tiles.tilesX) * size_t(tiles.tilesY));
}

} // namespace

int main() try {
    TextureShelf textures;
    // On the heap, and never moved: the scene is full of pointers to its own members.
    const auto scene = std::make_unique<Scene>(textures.Add(PaintChessboard()));
    const auto record = std::make_unique<RenderRecord>();
    std::vector<uint8_t> pixels;
    Describe(scene.get(), &pixels, record.get());
    QelDrawBuffer& buffer = record->drawBuffer;
    QelRenderState& state = record->renderState;
    textures.Serve(&state);
    std::filesystem::create_directories("out");

    Ask(record.get(), kSelectorStampVersion);
    Ask(record.get(), kSelectorPrepareRenderer);
    Ask(record.get(), kSelectorRender);
    Save(buffer, "out/box.png");

    // The display list points at this node, so the new matrix counts from the next render on
    // without another Describe.
    scene->model.matrix = Turn(0, -0.6f);
    Ask(record.get(), kSelectorRender);
    Save(buffer, "out/box-turned.png");

    state.currentRenderSettings.face_style = k3DStyleFaceIDs;
    Ask(record.get(), kSelectorRender);
    // In this style the colour is a number with red as its highest byte: 0, 1, 2 means 1 * 256 + 2
    // = 258. Alpha 0 means that the ray through the middle met nothing.
    const auto [red, green, blue, alpha] = PixelAt(buffer, kWidth / 2, kHeight / 2);
    if (alpha) std::printf("Side %d lies in the middle\n", red << 16 | green << 8 | blue);

    state.currentRenderSettings.face_style = k3DStyleRayTraced;
    state.useRaytracer = 1;
    state.renderQuality = kRenderQualityFinal;
    // The test comes after the render because the tile list is read only once a pass has been
    // made. Passes count up from 0, and the loop ends when no tile is marked active.
    do { // with a progressFunction, until the engine clears that
        Ask(record.get(), kSelectorRender);
        state.progressivePass++;
    } while (HasActiveTiles(state.zuzTileStats));
    Save(buffer, "out/box-final.png");

    Ask(record.get(), kSelectorDestroyEngine);
    // Pairs with the std::malloc that Describe handed over, and comes after the engine's end so
    // that nothing there still uses the list.
    std::free(state.zuzTileStats.tilesActivePtr);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
