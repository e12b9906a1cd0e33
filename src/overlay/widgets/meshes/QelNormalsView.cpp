#include "overlay/widgets/meshes/QelNormalsView.h"

#include <GL/gl.h>

#include <algorithm>
#include <span>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLLineCache.h"
#include "math/QelVector.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr float4 kYellow(1, 1, 0, 1), kGreen(0, 1, 0, 1), kRed(1, 0, 0, 1);

std::span<const uint32_t> PointsOf(const QelMesh& mesh, const QelMeshFace& face) {
    const std::span points = QelCornersOf(face);
    const auto exists = [&mesh](uint32_t point) { return QelMeshHasVertex(mesh, point); };
    return std::ranges::all_of(points, exists) ? points : std::span<const uint32_t>();
}

bool IsWrong(const QelMesh& mesh, const QelMeshFace& face, size_t corners) {
    for (size_t i = 0; mesh.normal && face.normals && i < corners; ++i)
        if (face.normals[i] < uint32_t(mesh.normals) &&
            Dot(mesh.normal[face.normals[i]], face.faceNormal) < 0)
            return true;
    return false;
}

void AddWrongFaces(const QelMesh& mesh, GLLineCache* outlines) {
    for (const QelMeshFace& face : QelMeshGetFaces(mesh)) {
        const std::span<const uint32_t> points = PointsOf(mesh, face);
        if (!IsWrong(mesh, face, points.size())) continue;
        for (size_t i = 0; i < points.size(); ++i)
            outlines->AddLine(ToPoint(mesh.vertex[points[i]]),
                              ToPoint(mesh.vertex[points[(i + 1) % points.size()]]), kYellow);
    }
}

// Green on the side to which a normal points, and red behind the surface.
void AddNormals(const QelMesh& mesh, float size, GLLineCache* lines) {
    constexpr float kLength = 0.03f, kGap = 0.001f, kBehind = 0.75f;
    const int32_t count = mesh.normal ? std::min(mesh.vertices, mesh.normals) : 0;
    for (int32_t i = 0; i < count; ++i) {
        const float4 point = ToPoint(mesh.vertex[i]);
        const float4 normal = ToDirection(Normalized(mesh.normal[i]) * size);
        lines->AddLine(point + normal * kGap, point + normal * kLength, kGreen);
        lines->AddLine(point - normal * kGap, point - normal * (kBehind * kLength), kRed);
    }
}

} // namespace

void QelDrawNormals(const QelDisplayList& displayList, float size) {
    const QelGLAttributeGuard attributes(GL_LINE_BIT);
    const QelGLMatrixGuard matrices;
    QelSSEMatrix view;
    glGetFloatv(GL_MODELVIEW_MATRIX, view.Data());
    for (const QelDLNode* node : QelDLWalk(displayList.rootNode)) {
        if (node->nodetype != QelDLGeometryNode || !node->mesh || !node->mesh->vertex ||
            node->mesh->meshKind == kQelMeshGroundPlane)
            continue;
        GLLineCache wrong, normals;
        AddWrongFaces(*node->mesh, &wrong);
        AddNormals(*node->mesh, size, &normals);
        glLoadMatrixf((view * node->matrix).Data());
        glLineWidth(3);
        wrong.Render();
        glLineWidth(1);
        normals.Render();
    }
}
