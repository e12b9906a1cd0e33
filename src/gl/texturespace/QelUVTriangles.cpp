#include "gl/texturespace/QelUVTriangles.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/texturespace/QelTangentTurn.h"
#include "gl/texturespace/QelUVFaces.h"
#include "gl/texturespace/QelUVMap.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

float4 PositionOf(const QelVector2& uv) { return float4(uv.x, uv.y, 0, 1); }

// Two corners at one place cover nothing.
bool IsDegenerate(const QelTriangleUV& triangle) {
    const auto coincide = [](const QelVector2& a, const QelVector2& b) {
        return std::fabs(a.x - b.x) < 1e-7f && std::fabs(a.y - b.y) < 1e-7f;
    };
    return coincide(triangle[0], triangle[1]) || coincide(triangle[0], triangle[2]);
}

// The host gets back the coordinates that were really used.
void ClampIntoUnitSquare(QelMesh* mesh, const QelMeshFace& face) {
    constexpr float kTolerance = 0.01f;
    const auto isNearUnit = [](float x) { return x >= -kTolerance && x <= 1 + kTolerance; };
    for (int corner = 0; face.textures && mesh->texture && corner < face.numPoints; ++corner) {
        if (face.textures[corner] >= uint32_t(mesh->textures)) continue;
        QelVector2& uv = mesh->texture[face.textures[corner]];
        QEL_ASSERT(isNearUnit(uv.x), "Bad New Mesh UV: U!", uv.x);
        QEL_ASSERT(isNearUnit(uv.y), "Bad New Mesh UV: V!", uv.y);
        uv = {std::clamp(uv.x, 0.0f, 1.0f), std::clamp(uv.y, 0.0f, 1.0f)};
    }
}

std::array<QelVector3, 3> PointsOf(const QelMesh& mesh, const QelMeshFace& face,
                                   const QelFaceTriangle& corners) {
    std::array<QelVector3, 3> points = {};
    for (int i = 0; i < 3; ++i)
        if (mesh.vertex && face.points && QelMeshHasVertex(mesh, face.points[corners[i]]))
            points[i] = mesh.vertex[face.points[corners[i]]];
    return points;
}

} // namespace

bool QelUVTriangles::Refresh(const QelSceneInput& scene) {
    const QelRenderState& state = *scene.state;
    Wish wish = {state.uvCacheTimestamp, state.textureType,
                 state.currentRenderSettings.face_style == k3DStyleUnlitTexture,
                 QelMakesNormalMap(state), state.materialFilter};
    if (state.faceList && state.faceListCount > 0)
        wish.faces.assign(state.faceList, state.faceList + state.faceListCount);
    if (wish.stamp > 0 && wish == fMadeFor) {
        QelLogPrint("CacheUVVertexBuffers: Timestamp+Rect Is the Same, Bailing!\n");
        return false;
    }

    Clear();
    if (!scene.displayList || !scene.displayList->rootNode) return true;
    const QelFaceFilter filter(scene, QelGLTarget());
    for (const QelDrawItem& item : QelWalkScene(scene.displayList->rootNode))
        if (item.mesh->meshKind != kQelMeshGroundPlane) AddMesh(scene, filter, item);
    if (!fMovedFaces.empty()) fFaces.Clear(); // the moved map is what the host wants
    fMadeFor = std::move(wish);
    Report(scene);
    return true;
}

void QelUVTriangles::Report(const QelSceneInput& scene) const {
    if (!fMadeFor.moves)
        QelLogPrint("FaceID Rendering: Total %d triangles added\n", int(fFaces.VertexCount() / 3));
    for (const auto& [material, triangles] : fMovedFaces)
        if (!QelGetFaceMaterial(scene, material))
            QelLogPrint("GetUVTexturedCacheForFace: bad materialID %d\n", material);
}

void QelUVTriangles::Clear() {
    fFaces.Clear();
    fMovedFaces.clear();
    fMadeFor = {};
}

void QelUVTriangles::Upload() {
    fFaces.UploadStreams();
    for (auto& [material, triangles] : fMovedFaces)
        triangles.UploadStreams();
}

void QelUVTriangles::AddMesh(const QelSceneInput& scene, const QelFaceFilter& filter,
                             const QelDrawItem& item) {
    const QelMesh* moved = item.mesh->simplifiedVersion;
    if (moved && (!moved->face || moved->faces != item.mesh->faces)) {
        QelLogPrint("Inconsistent UV face count!\n");
        return;
    }
    filter.ForEachFace(item, [&](int face) {
        moved ? AddMovedFace(scene, item, face) : AddFace(scene, item, face);
    });
}

void QelUVTriangles::AddFace(const QelSceneInput& scene, const QelDrawItem& item, int index) {
    const QelMesh& mesh = *item.mesh;
    const QelMeshFace& face = mesh.face[index];
    const QelMapPlacement placement = QelGetPaintedPlacement(scene, face.materialID);
    const auto color = QelGetFaceColor(item, index);
    if (!QelCountTriangles(face)) QelLogPrint("Encountered a non-triangle face\n");
    for (int i = 0; i < QelCountTriangles(face); ++i) {
        const auto uv = QelGetTriangleUV(mesh, face, QelGetTriangle(face, i));
        if (!uv) continue;
        const auto [a, b, c] = QelMoveIntoUnitSquare(
            {placement.Place((*uv)[0]), placement.Place((*uv)[1]), placement.Place((*uv)[2])});
        if (!IsDegenerate({a, b, c})) fFaces.AddTriangle({a, b, c}, color);
    }
}

void QelUVTriangles::AddMovedFace(const QelSceneInput& scene, const QelDrawItem& item, int index) {
    const QelMesh& mesh = *item.mesh;
    QelMesh* const moved = mesh.simplifiedVersion;
    const QelMeshFace &face = mesh.face[index], &movedFace = moved->face[index];
    if (!QEL_ASSERT(face.numPoints == movedFace.numPoints, "Bad Face Vertex Count")) return;
    ClampIntoUnitSquare(moved, movedFace);
    const bool moves = scene.state->currentRenderSettings.face_style == k3DStyleUnlitTexture;
    // A normal map that is made from bumps looks them up through the bump map's own matrix.
    const QelMapPlacement placement = QelMakesNormalMap(*scene.state)
                                          ? QelMapPlacement()
                                          : QelGetPaintedPlacement(scene, face.materialID);
    for (int i = 0; i < QelCountTriangles(face); ++i) {
        const QelFaceTriangle corners = QelGetTriangle(face, i);
        const auto from = QelGetTriangleUV(mesh, face, corners);
        const auto to = QelGetTriangleUV(*moved, movedFace, corners);
        if (!from || !to || IsDegenerate(*to)) continue;
        if (!moves) {
            fFaces.AddTriangle({(*to)[0], (*to)[1], (*to)[2]}, QelGetFaceColor(item, index));
            continue;
        }
        const auto turn = QelTurnTangents(PointsOf(mesh, face, corners), *from, *to);
        fMovedFaces[face.materialID].AddTriangle(
            {PositionOf((*to)[0]), PositionOf((*to)[1]), PositionOf((*to)[2])},
            {placement.Place((*from)[0]), placement.Place((*from)[1]), placement.Place((*from)[2])},
            {turn, turn, turn});
    }
}
