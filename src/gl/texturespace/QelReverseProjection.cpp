#include "gl/texturespace/QelReverseProjection.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/raster/QelPaintSource.h"
#include "gl/raster/QelSimpleRasterizer.h"
#include "gl/raster/QelTextureBorders.h"
#include "gl/texturespace/QelPaintedMesh.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/mesh/QelMeshEdges.h"

namespace {

QelPaintSource OpenStroke(const QelRenderState& state) {
    const QelDrawBuffer& paint = state.paintBuffer;
    if (state.paintFaceIDBuffer)
        return QelPaintSource(paint, state.paintFaceIDBuffer, state.paintFaceIDScale);
    const QelRect& tile = paint.tileRect;
    const int64_t pixels = (int64_t(tile.bottom) - tile.top) * (int64_t(tile.right) - tile.left);
    return QelPaintSource(paint, paint.pixels + pixels * (paint.bitsPerPixel / 8 * 4), 1);
}

// The unit squares along an axis that a face lies in, since the texture repeats. It is painted in
// two of them at most.
struct Repeats {
    Repeats(float a, float b, float c) : first(std::floor(std::min({a, b, c}))) {
        const float length = std::ceil(std::max({a, b, c})) - first;
        count = length > 0 ? int(std::min(length, 2.0f)) : 0;
    }
    float first;
    int count;
};

template <class Draw>
void ForEachRepeat(const QelTriangleUV& triangle, Draw draw) {
    const auto& [a, b, c] = triangle;
    const Repeats across(a.x, b.x, c.x), up(a.y, b.y, c.y);
    for (int v = 0; v < up.count; ++v)
        for (int u = 0; u < across.count; ++u)
            draw(QelVector2{-across.first - float(u), -up.first - float(v)});
}

// Whether the side that begins at a corner of a triangle is a border of its island in the texture.
bool IsSeam(const QelMesh& mesh, const QelMeshFace& face, size_t corner) {
    const uint32_t side = face.halfEdgeIndexes[corner];
    return QelMeshGetHalfEdge(mesh, side) && mesh.edge[side & kQelHalfEdgeNumberMask].uvSeam;
}

void PrepareSeams(QelMesh* mesh) {
    if (mesh->meshKind != kQelMeshExtrusion || mesh->numEdges > 0) return;
    QelLogPrint("Building Edge Lists (needed for reverse texture projection)\n");
    QelMeshFlagUVSeamEdges(mesh);
}

class Painter {
public:
    Painter(const QelSceneInput& scene, const QelDrawBuffer& texture)
        : fScene(scene),
          fTexture(texture),
          fRasterizer(texture),
          fStroke(OpenStroke(*scene.state)),
          fPixelBytes(size_t(fRasterizer.BytesPerPixel())),
          fCovered(size_t(HeightOf(texture.tileRect)) * size_t(WidthOf(texture.tileRect))) {}

    void Fill(const QelPaintedMesh& mesh, int face);

    void RunOverBorders(); // when all faces are filled

private:
    using Vertex = QelRasterVertex<1>;

    template <class Draw>
    void ForEachTriangle(const QelPaintedMesh& mesh, const QelMeshFace& face, Draw draw);
    bool FillTriangle(const std::array<Vertex, 3>& vertices);
    void DrawSeam(const Vertex& from, const Vertex& to);

    size_t IndexOf(const uint8_t* pixel) const {
        return size_t(pixel - fTexture.pixels) / fPixelBytes;
    }

    const QelSceneInput& fScene;
    const QelDrawBuffer& fTexture;
    const QelSimpleRasterizer fRasterizer;
    QelPaintSource fStroke;
    const size_t fPixelBytes;
    std::vector<uint8_t> fCovered; // pixels of the texture that belong to a face
    size_t fFirstPainted = SIZE_MAX, fLastPainted = 0;
    std::vector<std::array<Vertex, 2>> fSeams; // of painted faces that are extruded
};

template <class Draw>
void Painter::ForEachTriangle(const QelPaintedMesh& mesh, const QelMeshFace& face, Draw draw) {
    const QelMapPlacement placement = QelGetPaintedPlacement(fScene, face.materialID);
    for (int i = 0; i < QelCountTriangles(face); ++i) {
        const QelFaceTriangle corners = QelGetTriangle(face, i);
        const auto uv = QelGetTriangleUV(mesh.Mesh(), face, corners);
        if (!uv || !face.points) continue;
        const QelTriangleUV placed = {placement.Place((*uv)[0]), placement.Place((*uv)[1]),
                                      placement.Place((*uv)[2])};
        ForEachRepeat(placed, [&](const QelVector2& shift) {
            std::array<Vertex, 3> vertices;
            for (size_t corner = 0; corner < 3; ++corner)
                vertices[corner] = mesh.GetVertex(face, corners[corner], placed[corner] + shift);
            draw(vertices);
        });
    }
}

void Painter::Fill(const QelPaintedMesh& mesh, int index) {
    const QelMeshFace& face = mesh.Mesh().face[index];
    if (!QelGetFaceMaterial(fScene, face.materialID)) return;
    // Most pixels show the same face as the last one, and polygons have many corners to compare.
    uint32_t last = 0;
    bool isShown = mesh.IsShownBy(index, last);
    fStroke.SetFaces([&](uint32_t word) {
        if (std::exchange(last, word) != word) isShown = mesh.IsShownBy(index, word);
        return isShown;
    });
    ForEachTriangle(mesh, face, [&](const std::array<Vertex, 3>& vertices) {
        if (!FillTriangle(vertices) || mesh.Mesh().meshKind != kQelMeshExtrusion) return;
        for (size_t corner = 0; corner < 3; ++corner)
            if (IsSeam(mesh.Mesh(), face, corner))
                fSeams.push_back({vertices[corner], vertices[(corner + 1) % 3]});
    });
}

// Returns whether there was paint.
bool Painter::FillTriangle(const std::array<Vertex, 3>& vertices) {
    bool isPainted = false;
    fRasterizer.Draw(std::span<const Vertex>(vertices),
                     [&](const std::array<float4, 1>& values, uint8_t* pixel) {
                         const size_t index = IndexOf(pixel);
                         fCovered[index] = 1;
                         if (!fStroke.Write(values[0], pixel)) return;
                         isPainted = true;
                         fFirstPainted = std::min(fFirstPainted, index);
                         fLastPainted = std::max(fLastPainted, index);
                     });
    return isPainted;
}

void Painter::RunOverBorders() {
    if (fFirstPainted > fLastPainted) return;
    const size_t width = size_t(WidthOf(fTexture.tileRect));
    fCovered = QelRunOverBorders(fTexture, std::move(fCovered), int(fFirstPainted / width),
                                 int(fLastPainted / width));
    // The view shows one of several faces along a seam, or what is behind.
    fStroke.SetFaces(nullptr);
    for (const auto& [from, to] : fSeams)
        DrawSeam(from, to);
}

// Extruded letters have many narrow faces, which small versions of the texture mix with what lies
// between them.
void Painter::DrawSeam(const Vertex& from, const Vertex& to) {
    constexpr float kWidth = 7; // in pixels, half of it beyond the face
    fRasterizer.DrawLine(from, to, kWidth,
                         [&](const std::array<float4, 1>& values, uint8_t* pixel) {
                             if (!fCovered[IndexOf(pixel)]) fStroke.Write(values[0], pixel);
                         });
}

} // namespace

void QelProjectPaint(const QelSceneInput& scene, const QelGLCamera& camera,
                     const QelDrawBuffer& texture) {
    const QelRenderState& state = *scene.state;
    Painter painter(scene, texture);
    if (!scene.displayList || !scene.displayList->rootNode) return;

    const QelFacingFalloff falloff = {state.facingFalloffStart, state.facingFalloffEnd};
    const QelFaceFilter filter(scene, QelGLTarget());
    for (const QelDrawItem& item : QelWalkScene(scene.displayList->rootNode)) {
        if (item.onlyCatchesShadows || !filter.Wants(item)) continue;
        QelLogPrint("Iterate Faces: Total Faces to Iterate: %d\n", item.mesh->faces);
        PrepareSeams(item.node->mesh);
        const QelPaintedMesh mesh(item, camera, falloff);
        filter.ForEachFace(item, [&](int face) { painter.Fill(mesh, face); });
    }
    painter.RunOverBorders();
}
