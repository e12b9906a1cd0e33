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
}

uint32_t QelPaintedMesh::PositionOf(uint32_t vertex) const {
    const uint32_t position = fMesh.positionIDs ? fMesh.positionIDs[vertex] : vertex;
    return std::min(position, uint32_t(fMesh.vertices) - 1);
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

bool QelPaintedMesh::IsShownBy(int index, uint32_t word) const {
    constexpr uint32_t kOpaque = 0xFF000000; // leaves 24 bits, too few for the largest scenes
    if (word == (kOpaque | (fFirstFaceID + uint32_t(index)))) return true;
    const uint32_t shown = word - kOpaque - fFirstFaceID;
    if (shown >= QelMeshGetFaces(fMesh).size() || ShowsFront(int(shown)) != ShowsFront(index))
        return false;
    const auto touch = [this](uint32_t a, uint32_t b) {
        return std::max(a, b) < fPlaces.size() && PositionOf(a) == PositionOf(b);
    };
    const std::span corners = QelCornersOf(fMesh.face[index]);
    return std::ranges::any_of(QelCornersOf(fMesh.face[shown]), [&](uint32_t vertex) {
        return std::ranges::any_of(corners, [&](uint32_t own) { return touch(own, vertex); });
    });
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
