// What the engine keeps from one interactive picture to the next must follow the host's scene.
#include "tests/engine/EngineStage.h"

namespace {

// Small balls around the red one, in two colours.
class CrowdStage : public EngineStage {
public:
    // Sets eight balls 45 degrees apart on a circle and gives them materials 0 and 1 in turn, so
    // balls with odd numbers have the material added here.
    CrowdStage() {
        AddMaterial({0.1f, 0.7f, 0.2f});
        for (int i = 0; i < 8; ++i) {
            const float turn = float(i) * float(M_PI) / 4;
            balls[i] =
                &AddBall({1.25f * std::cos(turn), 1.25f * std::sin(turn), 0.3f}, 0.25f, i % 2);
        }
        // A second use of ball 6's mesh, with its own place and its own face visibility. A change
        // to that mesh must therefore show in two nodes.
        QelDLNode& half = AddNode(QelDLGeometryNode);
        half.mesh = balls[6]->mesh;
        half.matrix.m[13] = 1;
        half.matrix.m[14] = 1.5f;
        // One byte serves eight faces, and the extra byte covers a remainder: 20 faces need 3
        // bytes. 0x0F sets four bits of each eight, so about half the faces are marked.
        fShownFaces.assign(size_t(half.mesh->faces) / 8 + 1, 0x0F);
        fSomeFaces.hiddenFaces = fShownFaces.data();
        // The node points into this object's members, so they must stay in place for as long as
        // the scene is rendered.
        fHalf.visibility = &fSomeFaces;
        half.overrides = &fHalf;
        QelSceneComputeBoundingBox(scene);
        DrawWithGL();
    }

    QelMesh& MeshOf(int ball) { return *balls[ball]->mesh; }

    QelDLNode* balls[8];
    // Kept in the stage because a node holds only pointers to them, which must outlive the lambda
    // that sets them.
    QelDLVisibility hidden = {QelDLNodeVisibility, 0, {}, nullptr};
    QelDLOverrides overrides = {};

private:
    std::vector<uint8_t> fShownFaces; // a bit for each
    QelDLVisibility fSomeFaces = {QelDLFaceVisibility, 1, {}, nullptr};
    QelDLOverrides fHalf = {};
};

// Each change is made after a first render and rendered by the engine that knows the old scene,
// then again after engine.reset(). Both pictures must agree byte for byte, or something outdated
// was kept.
TEST(GLChanges, ShowAtOnce) {
    const struct {
        const char* name;
        void (*change)(CrowdStage&);
    } changes[] = {
        {"moved", [](CrowdStage& s) { s.balls[0]->matrix.m[12] = -0.4f; }},
        {"hidden",
         [](CrowdStage& s) {
             s.overrides.visibility = &s.hidden;
             s.balls[1]->overrides = &s.overrides;
         }},
        {"removed", [](CrowdStage& s) { s.RemoveMesh(s.balls[2]); }},
        {"added",
         [](CrowdStage& s) {
             s.AddBall({0, 0, 1}, 0.4f, 1);
         }},
        {"replaced",
         [](CrowdStage& s) {
             // One ball goes and one comes, so the number of balls is the same as before and
             // cannot give the change away.
             s.RemoveMesh(s.balls[2]);
             s.AddBall({0.3f, 0, 1}, 0.4f, 1);
         }},
        {"painted",
         [](CrowdStage& s) {
             // Ball 3 starts with material 1, so material 0 is a real change.
             for (int face = 0; face < s.MeshOf(3).faces; ++face)
                 s.MeshOf(3).face[face].materialID = 0;
             // Raising the timestamp is how a host reports that a mesh was edited in place.
             s.balls[3]->timestamp += 1;
         }},
        {"with holes",
         [](CrowdStage& s) {
             for (int face = 0; face < s.MeshOf(3).faces; face += 2)
                 s.MeshOf(3).face[face].flags = 0;
             s.balls[3]->timestamp += 1;
         }},
        {"bent",
         [](CrowdStage& s) {
             for (int i = 0; i < s.MeshOf(4).vertices; ++i)
                 s.MeshOf(4).vertex[i].y += 0.3f;
             s.balls[4]->timestamp += 1;
         }},
        {"bent, also where another use shows half of it",
         [](CrowdStage& s) {
             for (int i = 0; i < s.MeshOf(6).vertices; ++i)
                 s.MeshOf(6).vertex[i].y += 0.3f;
             s.balls[6]->timestamp += 1; // the host tells of it once
         }},
        {"with fewer triangles",
         [](CrowdStage& s) {
             QelMesh& mesh = s.MeshOf(5);
             mesh.triangles /= 2;
             // The number to keep is fixed before the loop, which lowers faces as it goes. Each
             // dropped face frees its own points: of 100 faces, 99 down to 50 go. No timestamp is
             // raised, so only the counts tell.
             for (const int kept = mesh.faces / 2; mesh.faces > kept;)
                 QelMemoryFree(mesh.face[--mesh.faces].points);
         }},
        {"other material",
         [](CrowdStage& s) {
             s.displayList.materials.begin()[1]->diffuse = {0.2f, 0.3f, 0.9f};
         }},
        {"glass", [](CrowdStage& s) { s.displayList.materials.begin()[0]->transparency = 0.7f; }},
        {"other light",
         [](CrowdStage& s) {
             s.scene->lightList->color = {1, 0.9f, 0.2f};
         }},
        {"turned light",
         [](CrowdStage& s) {
             // Swapping two components of the third axis turns each light node without moving it.
             for (QelDLNode* node : QelDLWalk(s.displayList.rootNode))
                 if (QelDLLightOf(*node)) std::swap(node->matrix.m[8], node->matrix.m[9]);
         }},
        {"no light", [](CrowdStage& s) { s.scene->lightList->specularOn = 0; }},
    };
    for (const auto& [name, change] : changes) {
        // A new stage for each change, so that none builds on the one before.
        CrowdStage stage;
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        const std::vector<uint8_t> before = stage.pixels;
        change(stage);
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        const std::vector<uint8_t> changed = stage.pixels;
        // A change that cannot be seen would make the comparison below pass for nothing.
        EXPECT_TRUE(changed != before) << name;
        stage.engine.reset();
        EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
        EXPECT_TRUE(stage.pixels == changed) << name;
    }
}

// The ground is no part of the model, so none of the meshes has changed.
TEST(GLChanges, OfTheGroundLeaveGlassAsItWas) {
    CrowdStage stage;
    stage.displayList.materials.begin()[0]->transparency = 0.7f;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    // The floor comes after the first render, when the engine has already drawn the glass once,
    // and is marked as ground before the next.
    stage.AddFloor(4, 1).mesh->meshKind = kQelMeshGroundPlane;
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    const std::vector<uint8_t> changed = stage.pixels;
    stage.engine.reset();
    EXPECT_EQ(stage.Render(), QEL_ERROR_NONE);
    EXPECT_TRUE(stage.pixels == changed);
}

} // namespace
