#include "gl/texturespace/QelPaintedMesh.h"

#include <algorithm>
#include <cmath>

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelMeshToEye.h"
#include "math/QelSSEVector.h"
#include "scene/mesh/QelMeshArrays.h"

float QelFacingFalloff::ShareAt(float cosine) const {
    constexpr float kNarrow = 1e-6f;
    if (start <= kNarrow || cosine > start) return 1;
    if (!(cosine >= end)) return 0;
    const float range = start - end;
    const float share = range <= kNarrow ? 0.5f : std::clamp((cosine - end) / range, 0.0f, 1.0f);
    return share * share;
}

QelPaintedMesh::QelPaintedMesh(const QelDrawItem& item, const QelGLCamera& camera,
                               const QelFacingFalloff& falloff)
    : fMesh(*item.mesh),
      fFirstFaceID(item.firstFaceID),
      fFalloff(falloff),
      fPosed(*item.mesh, item.node),
      fOrthographic(camera.IsOrthographic()) {
    QelGLView view;
    view.camera = &camera;
    fToEye = QelMeshToEye(view, item);
    fNormalToEye = Transposed(AffineInverse(WithoutTranslation(fToEye)).value_or(fToEye));

    const QelSSEMatrix toTile = camera.GetProjectionMatrix(QelViewPart::kTile) * fToEye;
    fPlaces.reserve(fPosed.places.size());
    for (const QelVector3& place : fPosed.places) {
        const float4 clip = toTile * ToPoint(place);
        fPlaces.emplace_back((clip.x + clip.w) / 2, (clip.y + clip.w) / 2, clip.w, 0);
    }
    CollectFacesByPosition();
}

uint32_t QelPaintedMesh::PositionOf(uint32_t vertex) const {
    const uint32_t position = fMesh.positionIDs ? fMesh.positionIDs[vertex] : vertex;
    return std::min(position, uint32_t(fMesh.vertices) - 1);
}

void QelPaintedMesh::CollectFacesByPosition() {
    const auto forEachCorner = [this](auto use) {
        uint32_t index = 0;
        for (const QelMeshFace& face : QelMeshGetFaces(fMesh)) {
            for (const uint32_t vertex : QelCornersOf(face))
                if (vertex < fPlaces.size()) use(index, PositionOf(vertex));
            ++index;
        }
    };
    fFirstFace.assign(fPlaces.size() + 2, 0);
    forEachCorner([this](uint32_t, uint32_t position) { ++fFirstFace[position + 2]; });
    for (size_t i = 2; i < fFirstFace.size(); ++i)
        fFirstFace[i] += fFirstFace[i - 1];
    fFaces.resize(fFirstFace.back());
    // Each start moves up to the next one's place while its faces come in.
    forEachCorner(
        [this](uint32_t face, uint32_t position) { fFaces[fFirstFace[position + 1]++] = face; });
}

bool QelPaintedMesh::ShowsFront(int index) const {
    const QelMeshFace& face = fMesh.face[index];
    if (!QelCountTriangles(face) || !face.points) return false;
    float4 places[3];
    const QelFaceTriangle corners = QelGetTriangle(face, 0);
    for (int i = 0; i < 3; ++i) {
        if (corners[i] >= uint32_t(face.numPoints)) return false;
        const uint32_t vertex = face.points[corners[i]];
        if (vertex >= fPlaces.size()) return false;
        places[i] = fPlaces[vertex];
    }
    return Dot3(Cross(places[0], places[1]), places[2]) > 0;
}

std::vector<uint32_t> QelPaintedMesh::FindFacesRound(int index) const {
    constexpr size_t kMostFaces = 256; // round the pole of a ball
    const auto wordOf = [this](uint32_t face) { return 0xFF000000u | (face + fFirstFaceID); };
    std::vector<uint32_t> words = {wordOf(uint32_t(index))};
    const bool front = ShowsFront(index);
    for (const uint32_t vertex : QelCornersOf(fMesh.face[index])) {
        if (vertex >= fPlaces.size()) continue;
        const uint32_t position = PositionOf(vertex);
        for (uint32_t i = fFirstFace[position]; i < fFirstFace[position + 1]; ++i) {
            if (words.size() == kMostFaces) return words;
            const uint32_t word = wordOf(fFaces[i]);
            if (std::ranges::find(words, word) == words.end() &&
                ShowsFront(int(fFaces[i])) == front)
                words.push_back(word);
        }
    }
    return words;
}

float QelPaintedMesh::GetShare(const QelMeshFace& face, uint32_t corner) const {
    if (fFalloff.start <= 0 || !face.normals) return 1;
    const uint32_t normal = face.normals[corner];
    if (normal >= fPosed.normals.size()) return 1;
    const QelVector3& place = fPosed.places[face.points[corner]];
    const QelVector3 view =
        fOrthographic ? QelVector3{0, 0, -1} : Normalized(TransformPoint(fToEye, place));
    const QelVector3 facing = Normalized(TransformDirection(fNormalToEye, fPosed.normals[normal]));
    return fFalloff.ShareAt(std::fabs(Dot(facing, view)));
}

QelRasterVertex<1> QelPaintedMesh::GetVertex(const QelMeshFace& face, uint32_t corner,
                                             const QelVector2& uv) const {
    if (face.points[corner] >= fPlaces.size()) return {uv.x, uv.y, {float4(0.0f)}};
    float4 place = fPlaces[face.points[corner]];
    place.w = GetShare(face, corner);
    return {uv.x, uv.y, {place}};
}
