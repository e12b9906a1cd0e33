#include "gl/texturespace/QelDrawUnrolled.h"

#include <GL/glew.h>

#include <algorithm>
#include <vector>

#include "base/QelLog.h"
#include "gl/context/QelGLDiagnostics.h"
#include "gl/context/QelGLSupports.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/texturespace/QelUVFaces.h"
#include "gl/texturespace/QelUnitSquare.h"
#include "records/QelDisplayList.h"

namespace {

struct Triangles {
    std::vector<QelVector2> places;
    std::vector<QelVector3> normals;
};

QelVector3 NormalAt(const QelMesh& mesh, const QelMeshFace& face, uint32_t corner) {
    const bool hasNormal =
        mesh.normal && face.normals && face.normals[corner] < uint32_t(mesh.normals);
    return hasNormal ? mesh.normal[face.normals[corner]] : face.faceNormal;
}

void AddFace(const QelSceneInput& scene, const QelMesh& mesh, const QelMeshFace& face,
             Triangles* triangles) {
    const QelMapPlacement placement = QelGetPaintedPlacement(scene, face.materialID);
    for (int i = 0; i < QelCountTriangles(face); ++i) {
        const QelFaceTriangle corners = QelGetTriangle(face, i);
        const auto uv = QelGetTriangleUV(mesh, face, corners);
        if (!uv) continue;
        for (size_t corner = 0; corner < 3; ++corner) {
            triangles->places.push_back(placement.Place((*uv)[corner]));
            triangles->normals.push_back(NormalAt(mesh, face, corners[corner]));
        }
    }
}

Triangles Collect(const QelGLPass& pass) {
    Triangles triangles;
    if (!pass.scene.displayList || !pass.scene.displayList->rootNode) return triangles;
    const QelFaceFilter filter(pass.scene, pass.target);
    for (const QelDrawItem& item : QelWalkScene(pass.scene.displayList->rootNode))
        if (item.mesh->meshKind != kQelMeshGroundPlane && filter.Wants(item))
            filter.ForEachFace(item, [&](int face) {
                AddFace(pass.scene, *item.mesh, item.mesh->face[face], &triangles);
            });
    return triangles;
}

// False for a style that needs a view of the scene.
bool SetStyle(const QelRenderMode& mode, std::vector<QelVector3>* colors) {
    switch (mode.primitive) {
        case QelPrimitive::kLines:
            glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
            std::ranges::fill(*colors, QelVector3{0, 0, 0});
            return true;
        case QelPrimitive::kPoints:
            glPolygonMode(GL_FRONT_AND_BACK, GL_POINT);
            std::ranges::fill(*colors, mode.color);
            return true;
        default:
            glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    }
    if (mode.shading == k3DStyleConstant) {
        std::ranges::fill(*colors, mode.color);
        return true;
    }
    for (QelVector3& normal : *colors)
        normal = normal * 0.5f + QelVector3{0.5f, 0.5f, 0.5f};
    return mode.shading == k3DStyleNormals;
}

void Draw(const Triangles& triangles, const QelRenderMode& mode, const QelGLSupports& supports) {
    std::vector<QelVector3> colors = triangles.normals;
    if (!SetStyle(mode, &colors)) {
        QelLogPrint("This style has no picture in texture space.\n");
        return;
    }
    const auto& lines = supports.fAliasedLineWidthRange;
    const auto& points = supports.fAliasedPointSizeRange;
    glLineWidth(std::clamp(mode.size, lines[0], std::max(lines[0], lines[1])));
    glPointSize(std::clamp(mode.size, points[0], std::max(points[0], points[1])));
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    glVertexPointer(2, GL_FLOAT, 0, triangles.places.data());
    glColorPointer(3, GL_FLOAT, 0, colors.data());
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(triangles.places.size()));
    glPopClientAttrib();
}

} // namespace

void QelDrawUnrolled(const QelGLPass& pass, const QelRenderPasses& side) {
    const QelUnitSquare square(pass);
    const Triangles triangles = Collect(pass);
    for (const auto& mode : {side.faces, side.lines, side.points})
        if (mode && mode->shading != k3DStyleDepthNoColor)
            Draw(triangles, *mode, *pass.target.supports);
    QelGLErrorCheckpoint();
}
