#include "engine/passes/QelPointProjection.h"

#include <cmath>

#include "records/controls/QelPathOverlay.h"
#include "scene/lists/QelSceneMemory.h"
#include "tests/engine/EngineStage.h"

namespace {

constexpr uint32_t kFrontFace = 0x1000000; // stands for the face of the ball that is in front

// The host's question: a few points of the screen, each with a face.
class Question : public EngineStage {
public:
    Question(uint32_t mode, std::vector<uint32_t> faces) : fFaces(std::move(faces)) {
        std::replace(fFaces.begin(), fFaces.end(), kFrontFace, FindFrontFace());
        points.resize(4, {0.5f, 0.5f, 7});
        normals.resize(4);
        Settings().face_style = k3DProjectScreenCoords;
        QelRenderState& state = RenderState();
        state.pointProjectionMode = mode;
        state.pointProjectionArgument = 2; // in the scene
        state.faceList = fFaces.data();
        state.faceListCount = static_cast<int32_t>(fFaces.size());
        state.projectedPoints = points.data();
        state.projectedNormals = normals.data();
    }

    std::vector<QelVector3> points, normals;

private:
    uint32_t FindFrontFace() const {
        const QelMesh& mesh = *scene->meshList;
        const auto depth = [&](const QelMeshFace& face) {
            return mesh.vertex[face.points[0]].z + mesh.vertex[face.points[2]].z;
        };
        const auto front = std::max_element(
            mesh.face, mesh.face + mesh.faces,
            [&](const QelMeshFace& a, const QelMeshFace& b) { return depth(a) < depth(b); });
        return static_cast<uint32_t>(front - mesh.face);
    }

    std::vector<uint32_t> fFaces;
};

void ExpectNear(const QelVector3& actual, const QelVector3& expected, float tolerance) {
    for (int axis = 0; axis < 3; axis++)
        EXPECT_NEAR(actual[axis], expected[axis], tolerance) << "axis " << axis;
}

TEST(PointProjection, FindsTheSurfaceBelowAPoint) {
    Question question(kProjectToSurface, {kFrontFace, 99999});
    EXPECT_EQ(question.Render(), QEL_ERROR_NONE);
    ExpectNear(question.points[0], {0, 0, 1}, 0.02f);
    ExpectNear(question.normals[0], {0, 0, 1}, 0.1f);
    ExpectNear(question.points[1], {0.5f, 0.5f, 7}, 0); // there is no such face
}

// A ball that leans, once as a whole and once by its only bone.
TEST(PointProjection, FindsTheNormalOfABentSurface) {
    QelMatrix leaning = kQelIdentity;
    leaning.m[6] = 0.5f; // nearer by half of its height
    for (const bool byBone : {false, true}) {
        SCOPED_TRACE(byBone);
        Question question(kProjectToSurface, {kFrontFace});
        QelDLBoneInformation pose = {&leaning};
        QelDLNode& ball = *question.displayList.rootNode->firstChild->nextSibling;
        ASSERT_TRUE(ball.mesh);
        if (byBone) {
            ball.mesh->numBones = 1;
            ball.mesh->bones = QelAllocateZeroed<QelMeshBone>(1);
            ball.boneInformation = &pose;
        } else {
            ball.matrix = leaning;
        }
        question.Render();
        ExpectNear(question.points[0], {0, 0, 1}, 0.02f);
        ExpectNear(question.normals[0], {0, -0.447f, 0.894f}, 0.1f);
    }
}

TEST(PointProjection, FindsTheTextureBelowAPoint) {
    Question question(kProjectToTexture, {kFrontFace});
    question.points[0] = {0.52f, 0.47f, 7};
    question.Render();
    const QelVector3 right = question.points[0];
    question.points[0] = {0.48f, 0.47f, 7};
    question.Render();
    EXPECT_LT(question.points[0].x, right.x);
    ExpectNear(right, {0.5f, 0.48f, 7}, 0.04f);
}

TEST(PointProjection, AnswersWithTheRayWhereThereIsNoFace) {
    Question question(kProjectToRay, {kQelNoProjectionFace});
    question.Render();
    ExpectNear({question.points[0].x, question.points[0].y, 0}, {0, 0, 0}, 1e-3f);
    EXPECT_LT(question.normals[0].z, -1);

    question.RenderState().pointProjectionMode = kProjectToSurface;
    question.Render();
    EXPECT_EQ(question.points[0].x, -1e25f); // no ground either
}

// Whatever tile the host is at.
TEST(PointProjection, AnswersWithTheMatricesOfTheWholeView) {
    Question question(kProjectionMatrices, {});
    QelMatrix projection = {}, modelView = {};
    question.RenderState().projectionMatrixOut = &projection;
    question.RenderState().modelviewMatrixOut = &modelView;
    question.record->drawBuffer.tileRect = {0, 0, 10, 10};
    EXPECT_EQ(question.Render(), QEL_ERROR_NONE);
    const QelVector3 eye = TransformPoint(modelView, {0, 0.5f, 0});
    ExpectNear(eye, {0, 0.5f, -6}, 1e-4f);
    EXPECT_NEAR(projection.m[5] * eye.y / -eye.z, 0.5f / 6 / std::tan(float(M_PI) / 12), 1e-3f);
    EXPECT_EQ(projection.m[9], 0);
}

TEST(PointProjection, FindsLightsOnTheScreen) {
    Question question(kProjectLights, {});
    QelLight& lamp = question.AddLight(kQelLightPoint, {0, 0, 1}, {0, 0, 0});
    lamp.intensity = 5e6f;
    question.displayList.rootNode->firstChild->matrix =
        question.displayList.rootNode->firstChild->light->transform;
    question.Render();
    ExpectNear({question.points[0].x, question.points[0].y, 0}, {48, 31, 0}, 0.5f);
    EXPECT_EQ(question.points[1].x, -1e32f); // the sun is nowhere
    EXPECT_EQ(lamp.intensity, 5e6f) << "the host's light stays as bright as it was";

    question.RenderState().projectedPoints = nullptr;
    EXPECT_EQ(question.Render(), QEL_ERROR_NONE);
}

TEST(PointProjection, NumbersThePointsOfOutlines) {
    Question question(kProjectOutlines, {});
    const QelVector3 corners[3] = {};
    QelOutlinePath paths[2] = {};
    paths[0].pointCount = 3;
    paths[1].pointCount = 1;
    paths[1].closed = 0x100;
    paths[0].points = paths[1].points = corners;
    QelPathOverlay group{};
    group.pathCount = 2;
    group.paths = paths;
    QelPathOverlay* groups[] = {&group};
    QelDLNode* selected[] = {question.displayList.rootNode};
    QelOverlayState& overlay = question.record->overlayState;
    overlay.selectedNodes = selected;
    overlay.selectedNodeCount = 1;
    overlay.pathOverlays = groups;
    overlay.pathOverlayCount = 1;
    question.Render();
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(question.points[i].x, -1e6f);
    ExpectNear({question.points[3].x, question.points[3].y, 0}, {48, 31, 0}, 0.5f);
    EXPECT_EQ(question.normals[3].x, 1);
}

} // namespace
