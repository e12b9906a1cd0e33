#include "overlay/widgets/QelWidgetModel.h"

#include <GL/gl.h>

#include <algorithm>

#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLUploads.h"
#include "overlay/controls/QelControlFrame.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshTriangulation.h"

namespace {

// Emits the triangles of one face, or nothing where an index is wrong.
void EmitTriangles(const QelMesh& mesh, int first, int count) {
    if (!mesh.triangle || !mesh.vertex) return;
    for (int t = first; t < std::min(first + count, mesh.triangles); ++t) {
        const uint32_t* corners = mesh.triangle + 3 * size_t(t);
        if (!QelMeshHasVertex(mesh, std::max({corners[0], corners[1], corners[2]}))) continue;
        for (int i = 0; i < 3; ++i) {
            const auto corner = int32_t(corners[i]);
            if (mesh.normal && corner < mesh.normals) glNormal3fv(&mesh.normal[corner].x);
            if (mesh.texture && corner < mesh.textures) glTexCoord2fv(&mesh.texture[corner].x);
            glVertex3fv(&mesh.vertex[corners[i]].x);
        }
    }
}

} // namespace

void QelLightWidgetModel() {
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
    const float direction[] = {0, 1, 1, 0}, ambient[] = {0.3f, 0.3f, 0.3f, 1};
    const float diffuse[] = {0.9f, 0.9f, 0.9f, 1}, none[] = {0, 0, 0, 1};
    glLightfv(GL_LIGHT0, GL_POSITION, direction);
    glLightfv(GL_LIGHT0, GL_AMBIENT, ambient);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, diffuse);
    glLightfv(GL_LIGHT0, GL_SPECULAR, none);
    glPopMatrix();
    for (GLenum light = GL_LIGHT1; light <= GL_LIGHT7; ++light)
        glDisable(light);
    glEnable(GL_LIGHT0);
    glEnable(GL_LIGHTING);
    glEnable(GL_NORMALIZE);
    glColorMaterial(GL_FRONT_AND_BACK, GL_AMBIENT_AND_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    glShadeModel(GL_SMOOTH);
}

float4 QelModelColor(const QelDisplayList& model, const QelMesh& mesh) {
    const float4 grey(0.7f, 0.7f, 0.7f, 1);
    if (mesh.faces < 1 || !mesh.face) return grey;
    const int64_t id = mesh.face[0].materialID;
    const QelMaterialList& materials = model.materials;
    if (id < 0 || id >= materials.end() - materials.begin() || !materials.begin()[id]) return grey;
    const QelMaterial& material = *materials.begin()[id];
    const QelVector3& color = material.diffuse;
    return float4(color.x, color.y, color.z, 1 - material.transparency);
}

void QelDrawModelMesh(const QelMesh& mesh, const float4& color) {
    glColor4fv(&color.x);
    glBegin(GL_TRIANGLES);
    EmitTriangles(mesh, 0, mesh.triangles);
    glEnd();
}

void QelDrawModelMesh(const QelMesh& mesh, uint32_t texture) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_TEXTURE_BIT);
    QelGLBindTexture(GL_TEXTURE_2D, texture);
    glEnable(GL_TEXTURE_2D);
    glDisable(GL_LIGHTING);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    QelDrawModelMesh(mesh, float4(1.0f));
}

void QelDrawModelMeshKeys(const QelMesh& mesh, uint32_t firstKey) {
    if (!mesh.face) return;
    glBegin(GL_TRIANGLES);
    int triangle = 0;
    for (int32_t face = 0; face < mesh.faces; ++face) {
        const float4 color = QelKeyColor(firstKey + uint32_t(face));
        const int count = QelMeshFaceTriangleCount(mesh.face[face]);
        glColor4fv(&color.x);
        EmitTriangles(mesh, triangle, count);
        triangle += count;
    }
    glEnd();
}
