#include "gl/texturespace/QelReverseProjection.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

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
    template <class Draw>
    void ForEachTriangle(const QelPaintedMesh& mesh, const QelMeshFace& face, Draw draw);

    const QelSceneInput& fScene;
    const QelDrawBuffer& fTexture;
    const QelSimpleRasterizer fRasterizer;
    QelPaintSource fStroke;
    const size_t fPixelBytes;
    std::vector<uint8_t> fCovered; // pixels of the texture that belong to a face
    size_t fFirstPainted = SIZE_MAX, fLastPainted = 0;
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
            std::array<QelRasterVertex<1>, 3> vertices;
            for (size_t corner = 0; corner < 3; ++corner)
                vertices[corner] = mesh.GetVertex(face, corners[corner], placed[corner] + shift);
            draw(vertices);
        });
    }
}

void Painter::Fill(const QelPaintedMesh& mesh, int index) {
    const QelMeshFace& face = mesh.Mesh().face[index];
    if (!QelGetFaceMaterial(fScene, face.materialID)) return;
    const std::vector<uint32_t> words = mesh.FindFacesRound(index);
    fStroke.SetFaces(words);
    ForEachTriangle(mesh, face, [&](const std::array<QelRasterVertex<1>, 3>& vertices) {
        fRasterizer.Draw(std::span<const QelRasterVertex<1>>(vertices),
                         [&](const std::array<float4, 1>& values, uint8_t* pixel) {
                             const size_t index = size_t(pixel - fTexture.pixels) / fPixelBytes;
                             fCovered[index] = 1;
                             if (!fStroke.Write(values[0], pixel)) return;
                             fFirstPainted = std::min(fFirstPainted, index);
                             fLastPainted = std::max(fLastPainted, index);
                         });
    });
}

void Painter::RunOverBorders() {
    if (fFirstPainted > fLastPainted) return;
    const size_t width = size_t(WidthOf(fTexture.tileRect));
    QelRunOverBorders(fTexture, std::move(fCovered), int(fFirstPainted / width),
                      int(fLastPainted / width));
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
        if (!filter.Wants(item)) continue;
        const QelPaintedMesh mesh(item, camera, falloff);
        filter.ForEachFace(item, [&](int face) { painter.Fill(mesh, face); });
    }
    painter.RunOverBorders();
}
