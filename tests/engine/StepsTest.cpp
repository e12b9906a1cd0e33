#include "engine/steps/QelOGLEngine.h"

#include <GL/glew.h>

#include "engine/steps/QelRaytraceEngine.h"
#include "engine/steps/QelSimpleVertexBufferRenderer.h"
#include "gl/errors/QelGLExceptions.h"
#include "tests/engine/EngineStage.h"

namespace {

class Steps : public testing::Test {
protected:
    Steps() { fStage.DrawWithGL(); }

    QelErrorCode Render(QelEngineBase& engine) {
        engine.SetRenderRecord(fStage.record.get());
        const QelErrorCode error = engine.Render();
        fStage.target = fStage.record->drawBuffer;
        return error;
    }

    EngineStage fStage; // a ball of radius 1 in the middle
};

TEST_F(Steps, ShowWhatIsVisibleWithoutMaterials) {
    const struct {
        float x, y;
        int column, row;
    } places[] = {{-1.8f, 1, 12, 12}, {1.8f, 1, 84, 12}, {-1.8f, -1, 12, 52}, {1.8f, -1, 84, 52}};
    QelDLNode* nodes[4];
    for (int i = 0; i < 4; i++)
        nodes[i] = &fStage.AddBall({places[i].x, places[i].y, 0}, 0.4f, 0);
    nodes[1]->mesh->isVolume = 1;
    QelDLVisibility hidden = {QelDLNodeVisibility, 0, {}, nullptr};
    QelDLOverrides overrides = {};
    overrides.visibility = &hidden;
    nodes[2]->overrides = &overrides;
    nodes[3]->mesh->meshKind = kQelMeshGroundPlane;

    QelOGLEngine engine(std::make_unique<QelSimpleVertexBufferRenderer>());
    ASSERT_EQ(Render(engine), QEL_ERROR_NONE);
    fStage.Save("steps.png");
    for (int i = 0; i < 4; i++)
        EXPECT_EQ(fStage.At(places[i].column, places[i].row).alpha, i == 0 ? 255 : 0) << i;

    const auto above = fStage.At(48, 20), below = fStage.At(48, 44);
    EXPECT_EQ(above.red, above.green) << "grey, though the ball is red";
    EXPECT_GT(above.red, 150);
    EXPECT_GT(above.red, below.red + 50) << "the light comes from above";
    nodes[2]->overrides = nullptr;
}

// A look of one's own takes one step; the others stay.
class Outlined : public QelSimpleVertexBufferRenderer {
    void PreRender(const QelPassInput& pass) override {
        QelSimpleVertexBufferRenderer::PreRender(pass);
        glDisable(GL_LIGHTING);
        glColor3f(0, 1, 0);
    }
    void PostRender(const QelPassInput& pass) override { // a mark in the first pixels
        glEnable(GL_SCISSOR_TEST);
        glScissor(0, 0, pass.target.width, 1);
        glClearColor(0, 0, 1, pass.target.keepsTransmittance ? 0 : 1);
        glClear(GL_COLOR_BUFFER_BIT);
    }
};

TEST_F(Steps, CanBeOverridden) {
    QelOGLEngine engine(std::make_unique<Outlined>());
    for (const char* frame : {"first", "second"}) { // what it left set doesn't matter
        ASSERT_EQ(Render(engine), QEL_ERROR_NONE);
        EXPECT_EQ(fStage.At(48, 32).green, 255) << frame;
        EXPECT_EQ(fStage.At(48, 32).red, 0) << frame;
        for (const int x : {0, 48, 95})
            EXPECT_EQ(fStage.At(x, 0).blue, 255) << frame << " at " << x;
        EXPECT_EQ(fStage.At(2, 5).alpha, 0) << frame;
    }
}

TEST_F(Steps, SayThatThereIsNoScreen) {
    QelOGLEngine engine(std::make_unique<QelSimpleVertexBufferRenderer>());
    fStage.record->drawBuffer.pixels = nullptr;
    EXPECT_NE(Render(engine), QEL_ERROR_NONE);
    fStage.record->drawBuffer.pixels = fStage.pixels.data();
    EXPECT_EQ(Render(engine), QEL_ERROR_NONE);
}

TEST_F(Steps, CanResetHowShapesBecomePixels) {
    struct Reset : QelOGLRendererBase {
        void PreRender(const QelPassInput&) override {
            constexpr GLenum kUnused[] = {GL_POLYGON_SMOOTH, GL_POINT_SMOOTH, GL_LINE_SMOOTH,
                                          GL_ALPHA_TEST,     GL_MULTISAMPLE,  GL_NORMALIZE,
                                          GL_LIGHTING,       GL_BLEND};
            for (const GLenum state : kUnused)
                glEnable(state);
            glDisable(GL_POLYGON_OFFSET_FILL);
            glShadeModel(GL_FLAT);
            glDepthFunc(GL_ALWAYS);
            glLineWidth(3);
            glPointSize(3);
            QelGLResetRasterState();
            for (const GLenum state : kUnused)
                EXPECT_FALSE(glIsEnabled(state)) << state;
            EXPECT_TRUE(glIsEnabled(GL_POLYGON_OFFSET_FILL));
            constexpr std::pair<GLenum, GLint> kValues[] = {{GL_SHADE_MODEL, GL_SMOOTH},
                                                            {GL_DEPTH_FUNC, GL_LESS},
                                                            {GL_LINE_WIDTH, 1},
                                                            {GL_POINT_SIZE, 1}};
            for (const auto& [name, expected] : kValues) {
                GLint value = 0;
                glGetIntegerv(name, &value);
                EXPECT_EQ(value, expected) << name;
            }
        }
    };
    QelOGLEngine engine(std::make_unique<Reset>());
    EXPECT_EQ(Render(engine), QEL_ERROR_NONE);
}

TEST_F(Steps, DrawNothingOnACardWithoutVertexBuffers) {
    struct OldCard : QelSimpleVertexBufferRenderer {
        void DoRender(const QelPassInput& pass) override {
            QelGLSupports supports = *pass.target.supports;
            supports.fVertexBufferObjects = false;
            QelGLTarget target = pass.target;
            target.supports = &supports;
            QelSimpleVertexBufferRenderer::DoRender({pass.scene, pass.view, target, pass.caches});
        }
    };
    QelOGLEngine engine(std::make_unique<OldCard>());
    ASSERT_EQ(Render(engine), QEL_ERROR_NONE);
    EXPECT_TRUE(fStage.IsEmpty());
}

TEST_F(Steps, EndAfterAnErrorUntilTheNextRecord) {
    struct Recorder : QelEngineBase {
        void DoBeginRender() override { steps += 'b'; }
        void DoRender() override {
            steps += 'r';
            if (fails) throw ExceptionOGL("refused");
        }
        void DoEndRender() override { steps += 'e'; }
        std::string steps;
        bool fails = true;
    } engine;
    EXPECT_EQ(Render(engine), QEL_ERROR_OPENGL);
    EXPECT_TRUE(fStage.IsEmpty());
    engine.fails = false;
    EXPECT_EQ(engine.Render(), QEL_ERROR_OPENGL);
    EXPECT_EQ(engine.steps, "bree");
    EXPECT_EQ(Render(engine), QEL_ERROR_NONE);
    EXPECT_EQ(engine.steps, "breebre");

    QelOGLEngine unbound(std::make_unique<QelSimpleVertexBufferRenderer>());
    EXPECT_EQ(unbound.Render(), QEL_ERROR_MEMORY);
    EngineStage wide(2049, 8);
    wide.DrawWithGL();
    for (const int useRaytracer : {0, 1}) {
        wide.RenderState().useRaytracer = useRaytracer;
        unbound.SetRenderRecord(wide.record.get());
        EXPECT_EQ(unbound.Render(), QEL_ERROR_MEMORY) << "more than the offscreen buffer holds";
    }
    fStage.record->drawBuffer.tileRect.right = INT32_MIN;
    EXPECT_EQ(Render(unbound), QEL_ERROR_RENDER_ABORTED);
}

TEST_F(Steps, AlsoLeadToTheRayTracer) {
    QelRaytraceEngine engine;
    fStage.RenderState().useRaytracer = 1;
    fStage.Settings().face_style = k3DStyleRayTraced;
    ASSERT_EQ(Render(engine), QEL_ERROR_NONE);
    EXPECT_TRUE(fStage.ShowsBall());

    fStage.Settings().face_style = k3DStyleNormals;
    EXPECT_EQ(Render(engine), QEL_ERROR_RENDER_ABORTED) << "a style that it doesn't know";
}

} // namespace
