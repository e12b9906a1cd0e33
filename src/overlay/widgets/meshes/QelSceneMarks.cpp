#include "overlay/widgets/meshes/QelSceneMarks.h"

#include <GL/gl.h>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLLineCache.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"

void QelDrawNodeBoxes(std::span<const QelDLNode* const> nodes, const float4& color) {
    const QelGLAttributeGuard attributes(GL_CURRENT_BIT);
    glColor4fv(&color.x);
    for (const QelDLNode* node : nodes) {
        if (!node || node->nodetype != QelDLGeometryNode || !node->mesh) continue;
        const QelGLMatrixGuard matrices;
        glMultMatrixf(node->matrix.m);
        QelDrawBoxLines(node->mesh->untransformedBBox);
    }
}

void QelDrawAxisLine(const QelBoundingBox9& scene, const QelVector3& direction,
                     const float4& color) {
    constexpr float kReach = 1.5f; // diagonals of the box, to each side
    const QelVector3 middle = {(scene.xMin + scene.xMax) / 2, (scene.yMin + scene.yMax) / 2,
                               (scene.zMin + scene.zMax) / 2};
    const QelVector3 reach = Normalized(direction) * (kReach * Length(Extent(scene)));
    GLLineCache line;
    line.AddLine(ToPoint(middle - reach), ToPoint(middle + reach), color);
    line.Render();
}
