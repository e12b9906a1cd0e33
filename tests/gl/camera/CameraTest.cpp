#include "gl/camera/QelGLCamera.h"

#include <GL/glew.h>

#include <GL/glu.h>

#include <cmath>
#include <memory>

#include "gl/camera/QelGLGroundPlaneSlice.h"
#include "gl/camera/QelGLMatrices.h"
#include "gl/camera/QelShadowBounds.h"
#include "math/QelVector.h"
#include "math/shapes/QelPlane.h"
#include "math/views/QelViewMatrices.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "tests/gl/context/GLTest.h"

namespace {

constexpr QelBoundingBox9 kUnitBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};

// A camera at (1, 2, 10), turned a little to the left, that looks at a cube through 400 x 200
// pixels.
class GLCamera : public testing::Test {
protected:
    GLCamera() {
        fScene->globalBoundingBox = kUnitBox;
        fScene->upAxis = 1;
        fState->initialBoundingBox = kUnitBox;
        fState->objectPlacement.scales = {1, 1, 1};
        fState->currentCameraPosition.position = {1, 2, 10, 0, 10, 0};
        fState->fieldOfView = 40;
        fState->orthographicScale = 150;
        fState->pixelAspectRatio = 1;
        fBuffer.sceneSize = {200, 400};
        fBuffer.tileRect = fBuffer.allTileRect = {0, 0, 200, 400};
    }

    QelGLCamera Make() const {
        QelGLCamera camera;
        camera.SetViewParameters(fBuffer);
        camera.SetFromRenderState(QelCameraSetup(*fScene, *fState));
        return camera;
    }

    const std::unique_ptr<QelScene> fScene = std::make_unique<QelScene>();
    const std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
    QelDrawBuffer fBuffer = {};
};

void ExpectNear(const float* actual, const double* expected, int count, double tolerance) {
    for (int i = 0; i < count; ++i)
        EXPECT_NEAR(actual[i], expected[i], tolerance) << "element " << i;
}

TEST_F(GLCamera, AgreesWithOpenGLsUtilities) {
    const QelGLOffscreenContext context;
    const QelGLCamera camera = Make();
    const float4 eye = camera.GetEyePosition(), ahead = eye + camera.GetViewDirection();
    const QelDepthRange& range = camera.GetClipRange();

    double view[16], projection[16];
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    gluLookAt(eye.x, eye.y, eye.z, ahead.x, ahead.y, ahead.z, 0, 1, 0);
    glGetDoublev(GL_MODELVIEW_MATRIX, view);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    gluPerspective(40, 2, range.nearPlane, range.farPlane);
    glGetDoublev(GL_PROJECTION_MATRIX, projection);
    ExpectNear(camera.GetModelViewMatrix().Data(), view, 16, 1e-5);
    ExpectNear(camera.GetProjectionMatrix().Data(), projection, 16, 1e-5);

    const int viewport[4] = {0, 0, 400, 200};
    double expected[3];
    gluProject(0.5, -0.25, 1, view, projection, viewport, &expected[0], &expected[1], &expected[2]);
    expected[1] = 199 - expected[1];
    const float4 pixel = camera.ProjectPoint({0.5f, -0.25f, 1});
    ExpectNear(&pixel.x, expected, 3, 1e-3);

    camera.LoadProjection(QelViewPart::kWholeView);
    double loaded[16];
    glGetDoublev(GL_PROJECTION_MATRIX, loaded);
    ExpectNear(camera.GetProjectionMatrix().Data(), loaded, 16, 1e-6);
}

TEST_F(GLCamera, LooksWhereItsPositionPoints) {
    fState->currentCameraPosition.position = {5, 0, 0, 0, 90, 0};
    const float4 direction = Make().GetViewDirection();
    EXPECT_NEAR(direction.x, -1, 1e-6f);
    EXPECT_NEAR(direction.z, 0, 1e-6f);
}

TEST_F(GLCamera, DrawsTilesUpsideDown) {
    fBuffer.tileRect = {50, 100, 150, 300};
    const QelGLCamera camera = Make();
    const float4 fractions = camera.GetTileFractions();
    const double expected[4] = {0.25, 0.25, 0.75, 0.75};
    ExpectNear(&fractions.x, expected, 4, 1e-6);

    // The tile's first row comes first when it is read back.
    const float4 corner = camera.UnprojectViewportPoint(0, 0, 0.5f);
    const float4 pixel = camera.ProjectPoint({corner.x, corner.y, corner.z});
    EXPECT_NEAR(pixel.x, 100, 1e-2f);
    EXPECT_NEAR(pixel.y, 50 - 1, 1e-2f);
}

TEST_F(GLCamera, MeasuresOrthographicViewsByTheirHeight) {
    fState->orthographic = 1;
    const QelGLCamera camera = Make();
    EXPECT_NEAR(camera.GetProjectionMatrix()[0], 1 / 150.0f, 1e-7f);
    EXPECT_NEAR(camera.GetProjectionMatrix()[5], 1 / 75.0f, 1e-7f);
    EXPECT_EQ(camera.ProjectPoint({0, 0, 0}).w, 1);
}

TEST_F(GLCamera, TellsThatItSeesNoSpace) {
    EXPECT_TRUE(Make().SeesSpace());
    fState->orthographic = 1;
    for (const float height : {0.0f, NAN, INFINITY}) {
        fState->orthographicScale = height;
        EXPECT_FALSE(Make().SeesSpace());
        EXPECT_FALSE(Make().BuildFrustum());
    }
}

TEST_F(GLCamera, NoticesThatItMoved) {
    QelGLCamera camera = Make();
    QelCameraSetup setup(*fScene, *fState);
    EXPECT_FALSE(camera.SetFromRenderState(setup));
    ++setup.objectPlacement.currentObjectPosition.host24[100];
    EXPECT_TRUE(camera.SetFromRenderState(setup));
    setup.fieldOfView = 180;
    camera.SetFromRenderState(setup);
    EXPECT_EQ(camera.GetFieldOfView(), 175);
}

TEST_F(GLCamera, StereoViewsAgreeInTheMiddleOfTheScene) {
    fState->currentCameraPosition.position = {0, 0, 10, 0, 0, 0};
    QelRenderSettings& settings = fState->currentRenderSettings;
    settings.eyeSeparation = 5;
    const QelGLCamera camera = Make();
    const QelGLCamera right = camera.MakeOffsetViewCamera(1, settings);
    const QelGLCamera left = camera.MakeOffsetViewCamera(-1, settings);
    EXPECT_NEAR(right.GetEyePosition().x, 0.05f * 0.5f * 10 / 4, 1e-6f);
    EXPECT_NEAR(right.ProjectPoint({0, 0, 0}).x, 200, 1e-2f);
    EXPECT_NEAR(left.ProjectPoint({0, 0, 0}).x, 200, 1e-2f);
    // What is nearer lies further left for the right eye.
    EXPECT_LT(right.ProjectPoint({0, 0, 5}).x, left.ProjectPoint({0, 0, 5}).x - 1);

    // Further away, also in a wide picture.
    settings.convergencePercent = 50;
    const QelGLCamera far = camera.MakeOffsetViewCamera(1, settings);
    EXPECT_LT(far.ProjectPoint({0, 0, 0}).x, 199);
    EXPECT_GT(far.ProjectPoint({0, 0, -60}).x, 200);

    settings.stereoType = k3DStereoRedBlue;
    EXPECT_NEAR(camera.MakeOffsetViewCamera(1, settings).GetEyePosition().x,
                right.GetEyePosition().x / 2, 1e-6f);
    settings.eyeSeparation = 150;
    EXPECT_EQ(camera.MakeOffsetViewCamera(1, settings).GetEyePosition().x, 0);
}

TEST_F(GLCamera, RestrictsTheTileToOneViewOfAStrip) {
    // Two views of 150 pixels with 20 between them, from column 10 on.
    const QelGLCamera::Strip strip = {150, 20, 10, false, 1};
    fBuffer.tileRect = {0, 100, 200, 300};
    QelGLCamera camera = Make();
    const auto columns = camera.RestrictTileToViewStrip(1, strip);
    ASSERT_TRUE(columns);
    EXPECT_EQ(columns->tileBegin, 80);
    EXPECT_EQ(columns->count, 120);
    EXPECT_EQ(camera.GetTileRect().right, 120);

    fBuffer.tileRect = {0, 162, 200, 178}; // in the gap
    camera = Make();
    EXPECT_FALSE(camera.RestrictTileToViewStrip(0, strip));
    EXPECT_EQ(camera.GetTileRect().left, 162);
}

TEST_F(GLCamera, UnprojectsToTheSpaceThatIsAskedFor) {
    const QelGLCamera camera = Make();
    const float4 pixel = camera.ProjectPoint({0.5f, 0.25f, 0});
    const float4 fractions(pixel.x / 400, (199 - pixel.y) / 200, pixel.z, 1);
    const float4 world =
        *camera.GetNormalizedUnprojectionMatrix(QelCameraSpace::kWorld) * fractions;
    EXPECT_NEAR(world.x / world.w, 0.5f, 1e-3f);
    EXPECT_NEAR(world.y / world.w, 0.25f, 1e-3f);
    const float4 eye = *camera.GetNormalizedUnprojectionMatrix(QelCameraSpace::kEye) * fractions;
    EXPECT_NEAR(eye.z / eye.w, -pixel.w, 1e-2f);
}

TEST_F(GLCamera, SeesTheGroundAsFarAsItLooks) {
    fState->currentCameraPosition.position = {0, 2, 10, 0, 0, 0};
    const float4 point(0, -1, 0, 1), up(0, 1, 0, 0);
    const QelGLCamera camera = Make();
    const QelGLGroundPlaneSlice slice = QelGLComputeGroundPlaneSlice(camera, point, up);
    ASSERT_GE(slice.corners.size(), 6u);
    for (const float4& corner : slice.corners) {
        EXPECT_NEAR(corner.y, -1, 1e-3f);
        const float4 pixel = camera.ProjectPoint({corner.x, corner.y, corner.z});
        EXPECT_TRUE(pixel.x > -1 && pixel.x < 401 && pixel.y > -2 && pixel.y < 201);
    }
    EXPECT_TRUE(QelGLComputeGroundPlaneSlice(camera, float4(0, 50, 0, 1), up).corners.empty());
}

// A point above the ground and its mirror image below it lie on one line through the mirrored eye.
TEST_F(GLCamera, SeesTheSliceFromTheMirroredEye) {
    fState->currentCameraPosition.position = {0, 2, 10, 0, 0, 0};
    const float4 point(0, -1, 0, 1), up(0, 1, 0, 0);
    const QelGLCamera camera = Make();
    const QelGLGroundPlaneSlice slice = QelGLComputeGroundPlaneSlice(camera, point, up);
    const float4 plane = PlaneAt(point, up);
    const auto mirror = QelGLComputeReflectionSliceProjection(camera, plane, slice);
    ASSERT_TRUE(mirror);
    ASSERT_EQ(mirror->corners.size(), slice.corners.size());
    for (size_t i = 0; i < slice.corners.size(); ++i) {
        const float4 clip = mirror->projection * (mirror->modelView * slice.corners[i]);
        EXPECT_NEAR((clip.x / clip.w + 1) / 2, mirror->corners[i].x, 1e-3f);
        EXPECT_NEAR((clip.y / clip.w + 1) / 2, mirror->corners[i].y, 1e-3f);
    }
    const float4 eye = Reflection(plane) * camera.GetEyePosition();
    EXPECT_NEAR(Length(ToVector3(TransformPoint(mirror->modelView, eye))), 0, 1e-3f);
    EXPECT_FALSE(QelGLComputeReflectionSliceProjection(camera, plane, {}));
}

TEST_F(GLCamera, MakesATurnedCopy) {
    fState->currentCameraPosition.position = {1, 2, 10, 0, 30, 0};
    const QelGLCamera camera = Make();
    const QelGLCamera turned = camera.MakeRotatedCopy(float(M_PI) / 2, 3);
    const float4 right = camera.GetInverseRotation() * float4(1, 0, 0, 0);
    const float4 moved = turned.GetEyePosition() - camera.GetEyePosition();
    EXPECT_NEAR(Dot3(moved, right), 3, 1e-4f);
    EXPECT_NEAR(Dot3(turned.GetViewDirection(), right), -1, 1e-4f) << "a quarter turn to the left";
}

TEST_F(GLCamera, MeasuresTheReceiversThatItSees) {
    QelMesh ground = {};
    ground.bbox = {-1000, 1000, 0, -1, -1, -1, -1000, 1000, 0};
    const QelDisplayList nothing = {};
    const QelGLCamera camera = Make();
    const auto bounds =
        QelComputeShadowBounds(camera, QelCameraSetup(*fScene, *fState), &nothing, &ground);
    ASSERT_TRUE(bounds);
    EXPECT_FALSE(bounds->casters.IsValid());
    EXPECT_LT(bounds->receivers.max.z, 500);
    EXPECT_GT(bounds->receivers.min.z, -500);

    fState->currentCameraPosition.position.x = NAN;
    EXPECT_FALSE(
        QelComputeShadowBounds(camera, QelCameraSetup(*fScene, *fState), &nothing, nullptr));
}

TEST_F(GLCamera, TellsWhatOpenGLDrawsWith) {
    const QelGLOffscreenContext context;
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glTranslatef(1, 2, 3);
    glViewport(7, 8, 90, 100);

    double modelView[16], projection[16];
    int viewport[4];
    float direction[3];
    QelCameraGetGLMatrices({0, 0, 0, 0, 90, 0}, modelView, projection, viewport, direction);
    EXPECT_EQ(modelView[14], 3);
    EXPECT_EQ(viewport[3], 100);
    EXPECT_NEAR(direction[0], -1, 1e-6f);
}

} // namespace
