#include "gl/passes/shadows/QelDrawCatchers.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/materials/QelCatcherBinder.h"
#include "gl/meshes/QelDrawMeshFaces.h"
#include "gl/passes/view/QelDrawScene.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"

namespace {

constexpr uint64_t kStylesWithoutShadows = k3DStyleBoundingBox | k3DStyleUnlitTexture |
                                           k3DStyleDepth | k3DStyleNormals | k3DStylePaintMask |
                                           k3DStyleRaytraceOverlay | k3DStyleDepthNoColor;

bool HasShadows(const QelPassInput& pass) {
    return std::ranges::any_of(pass.caches.Lights().Lights(), [](const QelGLCachedLight& light) {
        return light.shadowMap.atlas != kQelGLNoObject;
    });
}

// The ground has no vertex buffer, so it is drawn triangle by triangle.
void DrawGround(const QelDrawItem& ground, QelMaterialBinder& materials) {
    const QelMesh& mesh = *ground.mesh;
    if (!mesh.face || !mesh.vertex || mesh.faces < 1) return;
    materials.Begin(ground);
    if (!materials.Bind(mesh.face[0].materialID)) return;
    const QelTriangleRanges ranges(mesh);
    glBegin(GL_TRIANGLES);
    glNormal3f(0, 0, 0); // as flat as it is
    for (int face = 0; face < mesh.faces; ++face)
        for (const auto& triangle : ranges.TrianglesOf(face)) {
            if (std::ranges::max(triangle) >= uint32_t(mesh.vertices)) continue;
            for (const uint32_t corner : triangle) {
                if (mesh.texture && corner < uint32_t(mesh.textures))
                    glTexCoord2fv(&mesh.texture[corner].x);
                glVertex3fv(&mesh.vertex[corner].x);
            }
        }
    glEnd();
}

// Of what lies in one plane with the ground, the ground is the last to be seen, from above and from
// below.
void PushBackGround() {
    constexpr float kSlopes = 2, kUnits = 64; // more than rounding moves a face
    GLfloat slopes = 0, units = 0;
    if (glIsEnabled(GL_POLYGON_OFFSET_FILL)) {
        glGetFloatv(GL_POLYGON_OFFSET_FACTOR, &slopes);
        glGetFloatv(GL_POLYGON_OFFSET_UNITS, &units);
    }
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(slopes + kSlopes, units + kUnits);
}

} // namespace

bool QelShowsCatchers(const QelPassInput& pass, const QelRenderMode& mode) {
    const QelRenderState& state = *pass.scene.state;
    if (mode.exactColors || !state.currentRenderSettings.render_faces ||
        state.lightingEffectsMode || pass.scene.withoutShadows || pass.scene.scene->tiledRender ||
        !pass.view.showsGround)
        return false;
    if (mode.shading & kStylesWithoutShadows) {
        QelLogPrint(
            "NOTE: Render mode does not support shadows on the invisible shadow catchers. Those & "
            "the ground plane will not be rendered.\n");
        return false;
    }
    const QelMaterial* ground = QelDLGetGroundPlaneMaterial(pass.scene.displayList);
    if (state.currentRenderSettings.render_shadows && HasShadows(pass)) {
        QelLogPrint(
            "Shadow buffers are present, invisible shadow catchers and the ground plane will be "
            "rendered.\n");
        return true;
    }
    const bool mirrors = ground && ground->reflection > 0;
    if (mirrors) QelLogPrint("Ground plane will be rendered, at least for reflections.\n");
    return mirrors;
}

void QelDrawCatchers(const QelPassInput& pass, const QelRenderMode& mode,
                     const QelMirrorImage* mirror) {
    const QelScenePassState state(pass, mode);

    QelGLView whole = pass.view;
    whole.cut.reset();
    const QelPassInput uncut = {pass.scene, whole, pass.target, pass.caches};
    QelFaceFilter filter;
    filter.nodeFlags = QEL_DL_CATCHES_SHADOWS;
    const std::vector<QelDrawItem> items = QelWalkScene(pass.scene.displayList->rootNode);
    // Their depths first: through the near side of an unseen thing one doesn't see the far one.
    for (const GLboolean colored : {GL_FALSE, GL_TRUE}) {
        glColorMask(colored, colored, colored, colored);
        QelCatcherBinder things(uncut, mode, nullptr);
        for (const QelDrawItem& item : items)
            if (item.geometryIndex >= 0 && filter.Wants(item))
                QelDrawMeshFaces(uncut, filter, item, things);
    }
    // Shadows are blurred with the ground that they lie on.
    glDepthMask(pass.target.depthIsRead);
    PushBackGround();
    QelCatcherBinder grounds(uncut, mode, mirror);
    for (const QelDrawItem& item : items)
        if (item.mesh == pass.scene.groundPlane) DrawGround(item, grounds);
    QelGLErrorCheckpoint();
}
