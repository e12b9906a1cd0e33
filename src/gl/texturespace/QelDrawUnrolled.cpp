#include "gl/texturespace/QelDrawUnrolled.h"

#include <GL/glew.h>

#include <algorithm>
#include <limits>
#include <span>
#include <vector>

#include "base/QelLog.h"
#include "gl/context/QelGLSupports.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/materials/QelNormalsBinder.h"
#include "gl/surface/QelHeadLight.h"
#include "gl/texturespace/QelUVFaces.h"
#include "gl/texturespace/QelUnitSquare.h"
#include "records/QelDisplayList.h"

namespace {

struct Corner {
    QelVector2 place;
    QelVector3 normal, tangent, binormal;
};

// The corners of a material follow each other.
struct Run {
    int32_t material;
    size_t first;
};

struct Triangles {
    std::vector<Corner> corners;
    std::vector<Run> runs;
};

QelVector3 At(const QelVector3* stream, int32_t length, uint32_t index) {
    return stream && index < uint32_t(length) ? stream[index] : QelVector3{0, 0, 0};
}

QelVector3 NormalAt(const QelMesh& mesh, const QelMeshFace& face, uint32_t corner) {
    const bool hasNormal =
        mesh.normal && face.normals && face.normals[corner] < uint32_t(mesh.normals);
    return hasNormal ? mesh.normal[face.normals[corner]] : face.faceNormal;
}

void AddFace(const QelSceneInput& scene, const QelMesh& mesh, const QelMeshFace& face,
             Triangles* triangles) {
    if (triangles->runs.empty() || triangles->runs.back().material != face.materialID)
        triangles->runs.push_back({face.materialID, triangles->corners.size()});
    const QelMapPlacement placement = QelGetPaintedPlacement(scene, face.materialID);
    for (int i = 0; i < QelCountTriangles(face); ++i) {
        const QelFaceTriangle corners = QelGetTriangle(face, i);
        const auto uv = QelGetTriangleUV(mesh, face, corners);
        if (!uv) continue;
        for (size_t corner = 0; corner < 3; ++corner) {
            const uint32_t index = face.textures[corners[corner]];
            triangles->corners.push_back(
                {placement.Place((*uv)[corner]), NormalAt(mesh, face, corners[corner]),
                 At(mesh.tangent, mesh.tangents, index), At(mesh.binormal, mesh.binormals, index)});
        }
    }
}

// What is drawn of a mesh moves as a whole: its parts may lie in different copies of the texture.
void MoveIntoUnitSquare(std::span<Corner> mesh) {
    constexpr float kFar = std::numeric_limits<float>::infinity();
    QelVector2 least = {kFar, kFar}, most = {-kFar, -kFar};
    for (const Corner& corner : mesh) { // one that isn't a number changes neither
        least = {std::min(least.x, corner.place.x), std::min(least.y, corner.place.y)};
        most = {std::max(most.x, corner.place.x), std::max(most.y, corner.place.y)};
    }
    const QelVector2 shift = QelShiftIntoUnitSquare(least, most);
    for (Corner& corner : mesh)
        corner.place = corner.place + shift;
}

Triangles Collect(const QelPassInput& pass) {
    Triangles triangles;
    if (!pass.scene.displayList || !pass.scene.displayList->rootNode) return triangles;
    const QelFaceFilter filter(pass.scene, pass.target);
    for (const QelDrawItem& item : QelWalkScene(pass.scene.displayList->rootNode))
        if (item.mesh->meshKind != kQelMeshGroundPlane && filter.Wants(item)) {
            const size_t first = triangles.corners.size();
            filter.ForEachFace(item, [&](int face) {
                AddFace(pass.scene, *item.mesh, item.mesh->face[face], &triangles);
            });
            MoveIntoUnitSquare(std::span(triangles.corners).subspan(first));
        }
    return triangles;
}

// Hands the corners to OpenGL for as long as it lives.
class CornerArrays {
public:
    explicit CornerArrays(const std::vector<Corner>& corners) {
        constexpr GLsizei kStep = sizeof(Corner);
        const Corner* first = corners.data();
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        glBindBuffer(GL_ARRAY_BUFFER, 0);
        glEnableClientState(GL_VERTEX_ARRAY);
        glVertexPointer(2, GL_FLOAT, kStep, &first->place);
        glEnableClientState(GL_NORMAL_ARRAY);
        glNormalPointer(GL_FLOAT, kStep, &first->normal);
        const auto setCoordinates = [&](GLenum unit, int size, const void* values) {
            glClientActiveTexture(unit);
            glEnableClientState(GL_TEXTURE_COORD_ARRAY);
            glTexCoordPointer(size, GL_FLOAT, kStep, values);
        };
        setCoordinates(GL_TEXTURE0, 2, &first->place);
        setCoordinates(GL_TEXTURE2, 3, &first->tangent);
        setCoordinates(GL_TEXTURE3, 3, &first->binormal);
    }
    ~CornerArrays() { glPopClientAttrib(); }
    CornerArrays(const CornerArrays&) = delete;
    CornerArrays& operator=(const CornerArrays&) = delete;
};

// Which way the surfaces look, with the bumps of their materials.
void DrawNormals(const QelPassInput& pass, const QelRenderMode& mode, const QelSSEMatrix& toClip,
                 const Triangles& triangles) {
    QelNormalsBinder materials(pass, mode);
    materials.BeginUnrolled(toClip);
    for (const Run& run : triangles.runs) {
        const bool isLast = &run == &triangles.runs.back();
        const size_t end = isLast ? triangles.corners.size() : (&run + 1)->first;
        if (materials.Bind(run.material))
            glDrawArrays(GL_TRIANGLES, GLint(run.first), GLsizei(end - run.first));
    }
}

// White, so that only the shape shows.
void DrawLit(const Triangles& triangles) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_CURRENT_BIT);
    glColor3f(1, 1, 1);
    QelSetHeadLight();
    // A mirrored part of the texture turns its triangles round, but not its side of the surface.
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_FALSE);
    constexpr float kBlack[] = {0, 0, 0, 1};
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, kBlack); // or what looks at the lamp would be too bright
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(triangles.corners.size()));
}

void Draw(const QelPassInput& pass, const QelRenderMode& mode, const QelSSEMatrix& toClip,
          const Triangles& triangles) {
    const bool isLines = mode.primitive == QelPrimitive::kLines;
    const bool isPoints = mode.primitive == QelPrimitive::kPoints;
    glPolygonMode(GL_FRONT_AND_BACK, isLines ? GL_LINE : isPoints ? GL_POINT : GL_FILL);
    if (!isLines && !isPoints && mode.shading == k3DStyleNormals)
        return DrawNormals(pass, mode, toClip, triangles);
    if (!isLines && !isPoints && mode.lit && mode.shading != k3DStyleBoundingBox)
        return DrawLit(triangles);
    if (!isLines && !isPoints && mode.shading != k3DStyleConstant) {
        QelLogPrint("This style has no picture in texture space.\n");
        return;
    }
    const QelVector3 color = isLines ? QelVector3{0, 0, 0} : mode.color;
    const auto& lines = pass.target.supports->fAliasedLineWidthRange;
    const auto& points = pass.target.supports->fAliasedPointSizeRange;
    glLineWidth(std::clamp(mode.size, lines[0], std::max(lines[0], lines[1])));
    glPointSize(std::clamp(mode.size, points[0], std::max(points[0], points[1])));
    glColor3f(color.x, color.y, color.z);
    glDrawArrays(GL_TRIANGLES, 0, GLsizei(triangles.corners.size()));
}

} // namespace

void QelDrawUnrolled(const QelPassInput& pass, const QelSideLook& side) {
    const QelUnitSquare square(pass);
    const Triangles triangles = Collect(pass);
    if (triangles.corners.empty()) return;
    const CornerArrays arrays(triangles.corners);
    for (const auto& mode : {side.faces, side.lines, side.points})
        if (mode && mode->shading != k3DStyleDepthNoColor)
            Draw(pass, *mode, square.ToClip(), triangles);
    QelGLErrorCheckpoint();
}
