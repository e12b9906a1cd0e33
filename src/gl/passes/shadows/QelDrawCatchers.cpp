#include "gl/passes/shadows/QelDrawCatchers.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/QelLog.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/context/QelGLGuards.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/materials/QelCatcherBinder.h"
#include "gl/meshes/QelDrawMeshFaces.h"
#include "gl/meshes/QelMeshInTile.h"
#include "gl/passes/shadows/QelKeptDepth.h"
#include "gl/passes/view/QelDrawScene.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelScenePlacement.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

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
            if (!QelMeshHasVertex(mesh, std::ranges::max(triangle))) continue;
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

// A floor takes the place of the ground that it lies in. Else shadows would be there twice.
bool LiesInGround(const QelDrawItem& thing, const QelSceneInput& scene) {
    constexpr float kInGround = 1e-4f; // of the scene's size
    const QelMesh& mesh = *thing.mesh;
    if (!scene.groundPlane || !mesh.vertex || mesh.vertices < 1) return false;
    const QelGroundPlane ground = QelGetGroundPlane(*scene.state, *scene.scene, false);
    const float4 plane = PlaneAt(ground.point, ground.normal);
    const float highest = kInGround * Length(Extent(scene.scene->globalBoundingBox));
    return std::all_of(mesh.vertex, mesh.vertex + mesh.vertices, [&](const QelVector3& vertex) {
        const QelVector3 place = TransformPoint(thing.transform, vertex);
        return std::abs(Dot4(plane, ToPoint(place))) <= highest;
    });
}

// The ground and the things that show nothing but shadows.
class CatcherPass {
public:
    CatcherPass(const QelPassInput& pass, const QelRenderMode& mode, const QelMirrorImage* mirror)
        : fPass(pass),
          fMode(mode),
          fMirror(mirror),
          fItems(QelWalkScene(pass.scene.displayList->rootNode)) {
        fFilter.nodeFlags = QEL_DL_CATCHES_SHADOWS;
        for (const QelDrawItem& item : fItems)
            if (item.geometryIndex >= 0 && fFilter.Wants(item))
                (LiesInGround(item, pass.scene) ? fFloors : fThings).push_back(&item);
    }

    // Through the near side of an unseen thing one doesn't see its far one, but all that stands
    // behind. So its depths are there only while it is drawn itself.
    void Draw() const {
        std::optional<QelKeptDepth> scene;
        if (!fFloors.empty() || !fThings.empty()) scene.emplace();
        for (const QelDrawItem* floor : fFloors)
            DrawThing(*floor);
        DrawGrounds(GL_TRUE);
        if (!fFloors.empty()) scene->PutBack();
        for (const QelDrawItem* thing : fThings) {
            DrawThing(*thing);
            scene->PutBack(QelWindowAround(fPass, *thing));
        }
        if (fPass.target.depthIsRead) DrawDepths(); // shadows are blurred with what they lie on
    }

private:
    void DrawThing(const QelDrawItem& thing) const {
        DrawLayer(thing, GL_FALSE);
        DrawLayer(thing, GL_TRUE);
    }

    // Its depths alone, or with the colours too.
    void DrawLayer(const QelDrawItem& thing, GLboolean colored) const {
        glColorMask(colored, colored, colored, colored);
        QelCatcherBinder materials(fPass, fMode, nullptr);
        QelDrawMeshFaces(fPass, fFilter, thing, materials);
    }

    void DrawGrounds(GLboolean colored) const {
        // All that changes here: drivers forget for an outer guard what an inner one leaves out.
        const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                                             GL_POLYGON_BIT | GL_ENABLE_BIT);
        glColorMask(colored, colored, colored, colored);
        glDepthMask(!colored);
        PushBackGround();
        QelCatcherBinder materials(fPass, fMode, fMirror);
        for (const QelDrawItem& item : fItems)
            if (item.mesh == fPass.scene.groundPlane) DrawGround(item, materials);
    }

    void DrawDepths() const {
        for (const auto* things : {&fFloors, &fThings})
            for (const QelDrawItem* thing : *things)
                DrawLayer(*thing, GL_FALSE);
        // From below one looks through the ground, at things that have depths of their own.
        if (!QelIsCameraBelowGroundPlane(*fPass.scene.state, *fPass.scene.scene, false))
            DrawGrounds(GL_FALSE);
    }

    const QelPassInput& fPass;
    const QelRenderMode& fMode;
    const QelMirrorImage* const fMirror;
    const std::vector<QelDrawItem> fItems;
    QelFaceFilter fFilter;
    std::vector<const QelDrawItem*> fFloors, fThings;
};

} // namespace

bool QelShowsCatchers(const QelPassInput& pass, const QelRenderMode& mode) {
    const QelRenderState& state = *pass.scene.state;
    if (mode.exactColors || !state.currentRenderSettings.render_faces ||
        state.lightingEffectsMode || pass.scene.withoutShadows || pass.scene.scene->tiledRender ||
        !pass.view.showsGround)
        return false;
    if (mode.shading & kQelStylesWithoutGround) {
        QelLogPrint(
            "NOTE: Render mode does not support shadows on the invisible shadow catchers. Those & "
            "the ground plane will not be rendered.\n");
        return false;
    }
    const QelMaterial* ground = QelDLGetGroundPlaneMaterial(pass.scene.displayList);
    if (state.currentRenderSettings.render_shadows &&
        QelFindShadowMap(pass.caches.Lights().Lights())) {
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
    CatcherPass(uncut, mode, mirror).Draw();
    QelGLErrorCheckpoint();
}
