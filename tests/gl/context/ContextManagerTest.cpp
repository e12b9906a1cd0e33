#include "gl/context/QelGLContextManager.h"

#include <GL/glew.h>
#include <sys/resource.h>

#include <cstdlib>
#include <memory>
#include <vector>

#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/errors/QelGLNoObject.h"
#include "records/RenderRecord.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/context/GLTest.h"

namespace {

bool ShadersStart() { return true; }
bool ShadersFail() { return false; }

std::string MessageOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const ExceptionOGL& exception) {
        return exception.message;
    } catch (const InternalException& exception) {
        return exception.condition;
    }
    return "";
}

class GLContextManager : public testing::Test {
protected:
    GLContextManager() {
        fRecord->drawBuffer.pixels = fPixel;
        fRecord->renderState.screenBufferWidth = 64;
        fRecord->renderState.screenBufferHeight = 32;
        fManager.UpdateFromRenderRecord(*fRecord);
    }
    ~GLContextManager() override {
        fManager.ReleaseContext();
        QelGLMakeCurrent({});
    }

    uint8_t fPixel[4] = {};
    const std::unique_ptr<RenderRecord> fRecord = std::make_unique<RenderRecord>();
    QelGLContextManager fManager;
};

#ifndef __SANITIZE_ADDRESS__ // which never uses memory again so soon
long PageFaults() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_minflt;
}

TEST_F(GLContextManager, KeepsTheMemoryOfADriverThatDrawsWithoutACard) {
    fManager.CheckContext(ShadersStart);
    const auto drawPicture = [] { // as the driver does it
        std::vector<std::unique_ptr<char[]>> triangles(600);
        for (std::unique_ptr<char[]>& block : triangles)
            block = std::make_unique<char[]>(1 << 16);
    };
    drawPicture();
    const long before = PageFaults();
    drawPicture();
    EXPECT_LT(PageFaults() - before, 1000); // of 9600 pages
}
#endif

TEST_F(GLContextManager, LogsWhatTheCardCanDo) {
    const LogCapture log;
    EXPECT_TRUE(fManager.CheckContext(ShadersStart));
    EXPECT_FALSE(fManager.CheckContext(ShadersFail)); // done before
    const QelGLSupports& supports = fManager.ContextSupports();
    EXPECT_TRUE(supports.fOpenGL21 && supports.fGLSL && supports.fUseFBO);
    EXPECT_TRUE(supports.fProgrammableShading && supports.fTextureRectangles);
    EXPECT_EQ(supports.fMaxTextureWidth, 2048);
    EXPECT_GE(supports.fAliasedLineWidthRange[1], 1);
    EXPECT_NE(log.Text().find("+++ FrameBufferObject - supported!"), std::string::npos);
    if (std::getenv("SHOW_LOG")) puts(log.Text().c_str());
}

TEST_F(GLContextManager, DrawsIntoABufferThatCanBeReadBack) {
    fManager.CheckContext(ShadersStart);
    ASSERT_TRUE(fManager.Activate(true));
    for (const auto& [width, height] : {std::pair{2048, 1}, {40, 2048}, {64, 64}, {65, 20}}) {
        fManager.BindOffscreenBuffers(width, height);
        glClearColor(1, 0.5f, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        fManager.RestoreContext(); // the host reads later
        ASSERT_TRUE(fManager.Activate(true));
        std::vector<uint32_t> pixels(size_t(width) * size_t(height));
        glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        EXPECT_EQ(glGetError(), GL_NO_ERROR);
        EXPECT_EQ(pixels.front() | 0x100, 0xFF0080FF | 0x100);
        EXPECT_EQ(std::count(pixels.begin(), pixels.end(), pixels.front()), width * height);
    }
}

TEST_F(GLContextManager, SaysWhyOpenGLCannotBeUsed) {
    EXPECT_EQ(MessageOf([&] { fManager.CheckContext(ShadersFail); }),
              "Insufficient card capabilities");
    EXPECT_TRUE(fManager.ContextSupports().fMinimalGLMode);
    EXPECT_FALSE(fManager.Activate(true));

    fRecord->renderState.hostGLState = -1;
    fManager.UpdateFromRenderRecord(*fRecord);
    EXPECT_EQ(MessageOf([&] { fManager.CheckContext(ShadersStart); }),
              "External OpenGL was unable to initialize, so the engine will not use GL either!");
}

TEST_F(GLContextManager, ReportsErrorsAgainAfterABetterTry) {
    fManager.DisableOpenGL();
    EXPECT_TRUE(fManager.CheckContext(ShadersStart));
    fManager.Activate(true);
    glEnable(GL_NONE + 1);
    EXPECT_THROW(QelGLThrowOnError(), ExceptionOGL);
}

TEST_F(GLContextManager, GivesTheHostItsContextBack) {
    const QelGLOffscreenContext host;
    fManager.CheckContext(ShadersStart);
    EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());

    fManager.Activate(true);
    EXPECT_NE(QelGLGetCurrentBinding(), host.Binding());
    fManager.RestoreContext();
    EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());

    fManager.ReleaseContext();
    EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());
    EXPECT_THROW(fManager.CheckContext(ShadersFail), ExceptionOGL);
    EXPECT_EQ(QelGLGetCurrentBinding(), host.Binding());
}

TEST_F(GLContextManager, LeavesNoTraceInTheHostsContext) {
    const QelGLOffscreenContext host;
    QelGLLoadFunctions();
    const QelGLTexture2D picture(GL_RGBA8, 64, 32);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(picture);
    glBindTexture(GL_TEXTURE_2D, picture.objectID());
    glEnable(GL_TEXTURE_2D);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 2);
    glMatrixMode(GL_PROJECTION);
    glScalef(3, 3, 3);

    fRecord->drawBuffer.pixels = nullptr;
    fRecord->renderState.hostGLState = 1;
    fManager.UpdateFromRenderRecord(*fRecord);
    fManager.CheckContext(ShadersStart);
    ASSERT_TRUE(fManager.Activate(true));
    const auto depthAttachment = [] {
        GLint name = 0;
        glGetFramebufferAttachmentParameterivEXT(GL_FRAMEBUFFER_EXT, GL_DEPTH_ATTACHMENT_EXT,
                                                 GL_FRAMEBUFFER_ATTACHMENT_OBJECT_TYPE_EXT, &name);
        return name;
    };
    EXPECT_EQ(depthAttachment(), GL_TEXTURE);
    glClearColor(1, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glLoadIdentity();
    glBindFramebufferEXT(GL_FRAMEBUFFER_EXT, 0);
    fManager.RestoreContext();

    EXPECT_TRUE(framebuffer.isBound());
    EXPECT_EQ(depthAttachment(), GL_NONE);
    EXPECT_TRUE(picture.isBound());
    EXPECT_TRUE(glIsEnabled(GL_TEXTURE_2D));
    GLint alignment = 0;
    glGetIntegerv(GL_UNPACK_ALIGNMENT, &alignment);
    EXPECT_EQ(alignment, 2);
    float projection[16];
    glGetFloatv(GL_PROJECTION_MATRIX, projection);
    EXPECT_EQ(projection[0], 3);
    uint32_t pixel = 0;
    glReadPixels(5, 5, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &pixel);
    EXPECT_EQ(pixel, 0xFF0000FF);
    fManager.ReleaseContext();
}

TEST_F(GLContextManager, HasADepthBufferWhereTheHostsDoesNotFit) {
    const QelGLOffscreenContext host;
    QelGLLoadFunctions();
    const QelGLTexture2D picture(GL_RGBA8, 64, 32), noDepth(GL_RGBA8, 64, 32);
    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    framebuffer.attachTexture2D(picture);

    fRecord->drawBuffer.pixels = nullptr;
    fRecord->renderState.hostGLState = 1;
    fRecord->overlayState.depthBufferID = noDepth.objectID();
    fManager.UpdateFromRenderRecord(*fRecord);
    fManager.CheckContext(ShadersStart);
    EXPECT_TRUE(fManager.Activate(true));
    EXPECT_TRUE(QelGLIsFramebufferComplete());
    GLint depthBits = 0;
    glGetIntegerv(GL_DEPTH_BITS, &depthBits);
    EXPECT_EQ(depthBits, 24);
    fManager.ReleaseContext();
}

TEST_F(GLContextManager, LendsTheExtraBufferToOneAtATime) {
    fManager.CheckContext(ShadersStart);
    fManager.Activate(true);
    {
        const auto loan = fManager.BorrowExtraBuffer();
        ASSERT_TRUE(loan);
        EXPECT_FALSE(fManager.BorrowExtraBuffer());
        EXPECT_EQ(loan->color().width(), 64);
        {
            const QelGLExtraBufferTarget target(*loan);
            EXPECT_TRUE(loan->framebuffer().isBound());
            glMatrixMode(GL_PROJECTION);
            glScalef(2, 2, 2);
        }
        EXPECT_FALSE(loan->framebuffer().isBound());
        float projection[16];
        glGetFloatv(GL_PROJECTION_MATRIX, projection);
        EXPECT_EQ(projection[0], 1);
    }
    fRecord->renderState.screenBufferWidth = 100; // the host's window grew
    fManager.UpdateFromRenderRecord(*fRecord);
    fManager.Activate(true);
    const auto loan = fManager.BorrowExtraBuffer();
    ASSERT_TRUE(loan);
    EXPECT_EQ(loan->color().width(), 100);
}

TEST_F(GLContextManager, ShrinksTexturesOnlySoFar) {
    for (int i = 0; i < 40; ++i)
        fManager.DoubleTextureShrinkFactors();
    EXPECT_EQ(fManager.ContextSupports().fXTextureShrinkFactor, 2048);
}

// A window whose steps fail from a given one on.
class FailingWindow : public QelEGLWindow {
public:
    explicit FailingWindow(int step) : fStep(step) {}
    bool Connect() override { return fStep != 0 && QelEGLWindow::Connect(); }
    bool ChooseFormat() override { return fStep != 1 && QelEGLWindow::ChooseFormat(); }
    bool CreateSurface(int width, int height) override {
        return fStep != 2 && QelEGLWindow::CreateSurface(width, height);
    }
    bool CreateContext() override { return fStep != 3 && QelEGLWindow::CreateContext(); }
    bool MakeCurrent() const override { return fStep != 4 && QelEGLWindow::MakeCurrent(); }

private:
    const int fStep;
};

TEST(GLOffscreenContext, SaysWhichStepFailed) {
    constexpr const char* kLog[] = {"Unable to create the window!", "Cannot find suitable pixel",
                                    "Unable to set pixel format", "Cannot create OpenGL Context",
                                    "Cannot make this context current"};
    for (int step = 0; step < 5; ++step) {
        const LogCapture log;
        const std::string message = MessageOf(
            [=] { QelGLOffscreenContext context(std::make_unique<FailingWindow>(step)); });
        EXPECT_EQ(message, step == 3 ? "OpenGL context is invalid"
                                     : "Unable to initialize offScreen WGL context");
        EXPECT_NE(log.Text().find(kLog[step]), std::string::npos) << log.Text();
        EXPECT_FALSE(QelGLGetCurrentBinding());
    }
}

const char *gRenderer = "", *gVendor = "";
QelGLSupports ProbeCard(const char* renderer, const char* vendor = "Microsoft") {
    gRenderer = renderer;
    gVendor = vendor;
    return QelGLProbeCapabilities(
        0, {[](uint32_t name) { return name == GL_RENDERER ? gRenderer : gVendor; },
            [](const char*) { return true; }});
}

using GLSupports = GLTest;

TEST_F(GLSupports, RefusesCardsThatCannotServe) {
    EXPECT_FALSE(ProbeCard("RADEON 9800 PRO").fUseFBO);
    EXPECT_FALSE(ProbeCard("GDI Generic").fUseFBO);
    EXPECT_TRUE(ProbeCard("RADEON 9700").fUseFBO);
    EXPECT_TRUE(QelGLIsNvidiaRenderer(ProbeCard("NVIDIA GeForce")));
    EXPECT_TRUE(ProbeCard("Intel(R) HD Graphics", "Intel").fNeedsCgSurfaces);
    EXPECT_FALSE(ProbeCard("Intel(R) HD Graphics 4000", "Intel").fNeedsCgSurfaces);
}

using GLObjects = GLTest;

TEST_F(GLObjects, RefuseWrongUse) {
    const QelGLFramebuffer framebuffer;
    const QelGLRenderbuffer stencil(GL_STENCIL_INDEX8_EXT, 4, 4);
    const QelGLTexture2D texture(GL_RGBA8, 4, 4);
    EXPECT_EQ(MessageOf([&] { framebuffer.unbind(); }), "isBound()");
    EXPECT_EQ(MessageOf([&] { framebuffer.attachRenderbuffer(stencil); }), "isBound()");
    glBindTexture(GL_TEXTURE_2D, texture.objectID());
    EXPECT_EQ(MessageOf([&] { framebuffer.attachTexture2D(texture); }), "t && !t->isBound()");
    framebuffer.bind();
    EXPECT_NE(MessageOf([&] { framebuffer.attachRenderbuffer(stencil); }), "");
    framebuffer.unbind();
    EXPECT_EQ(MessageOf([] { QelGLRenderbuffer(GL_RGBA8, 1 << 20, 1 << 20); }), "invalid value");
    EXPECT_FALSE(QelGLTextureRECT::Create(GL_RGBA8, 1 << 20, 4));
    EXPECT_EQ(QelGLTextureRECT::Create(GL_RGBA8, 30, 4)->width(), 30);
}

TEST_F(GLObjects, NeverBindANameThatWasNotMade) {
    QelGLBindTexture(GL_TEXTURE_2D, kQelGLNoObject);
    EXPECT_FALSE(glIsTexture(kQelGLNoObject));
}

TEST_F(GLObjects, KeepTheLeftPartOfAnImageThatIsTooWide) {
    constexpr int kWidth = 2050;
    std::vector<uint32_t> image(kWidth * 2, 0xFF0000FF);
    std::fill(image.begin() + kWidth, image.end(), 0xFF00FF00);
    const QelGLTexture2D texture(GL_RGBA8, 4, 4);
    glBindTexture(GL_TEXTURE_2D, texture.objectID());
    QelGLTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kWidth, 2, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                    image.data());
    std::vector<uint32_t> kept(2048 * 2);
    glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, kept.data());
    EXPECT_EQ(kept[2047], 0xFF0000FF);
    EXPECT_EQ(kept[2048], 0xFF00FF00);
    EXPECT_THROW(
        QelGLTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, 4, 7, GL_RGBA, GL_UNSIGNED_BYTE, nullptr),
        ExceptionOGL);
}

TEST_F(GLObjects, AskTheCardForRoom) {
    EXPECT_EQ(QelGLCheckAvailableVRAM(4), 4);
    EXPECT_TRUE(QelGLTestTexture3DProxy(GL_RGBA8, 16, 16, 16));
    EXPECT_FALSE(QelGLTestTexture3DProxy(GL_RGB8, 16, 16, 16));
}

} // namespace
