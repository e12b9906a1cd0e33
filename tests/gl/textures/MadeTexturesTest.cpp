#include "gl/textures/QelMadeTextures.h"

#include <GL/glew.h>

#include "base/QelMemory.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLExceptions.h"
#include "records/engine/QelMarkerFiles.h"
#include "tests/base/LogCapture.h"
#include "tests/base/OwnFolder.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

class MadeTextures : public CacheStage {
protected:
    static int16_t ServePen(const char* name, void* answer, uint32_t size) {
        if (std::string(name) != "SketchPen.png" || size != sizeof(QelDrawBuffer)) return -1;
        auto& buffer = *static_cast<QelDrawBuffer*>(answer);
        buffer.sceneSize = {1, 1};
        buffer.tileRect = {0, 0, 1, 1};
        buffer.bitsPerPixel = 8;
        buffer.rowBytes = 4;
        buffer.pixels = static_cast<uint8_t*>(QelMemoryAlloc(4, true)); // the engine's to free
        std::fill_n(buffer.pixels, 4, uint8_t{77});
        return 0;
    }
};

TEST_F(MadeTextures, HatchSketches) {
    State().shaderProviderFunction = nullptr; // a host without a pen
    Refresh();
    const uint32_t chart = fCacher->SketchPattern(fInput); // there is no ground plane
    EXPECT_EQ(At(chart, 0, 0), (Pixel{204, 204, 204, 255}));
    EXPECT_EQ(At(chart, 1, 1), (Pixel{51, 51, 51, 255}));
    EXPECT_EQ(fCacher->SketchPattern(fInput), chart);

    QelMaterial& ground = AddMaterial();
    ground.isGroundPlaneMaterial = 1;
    fCacher->Release();
    State().shaderProviderFunction = ServePen;
    Refresh();
    EXPECT_EQ(At(fCacher->SketchPattern(fInput), 0, 0), (Pixel{77, 77, 77, 77}));

    Hang(&ground, QelSelfIlluminationMap, AddImage({4, 4, 9, 9, 9}));
    Refresh();
    EXPECT_EQ(At(fCacher->SketchPattern(fInput), 0, 0), (Pixel{9, 9, 9, 255}));
}

TEST_F(MadeTextures, AreNoisy) {
    QelMadeTextures& made = fCacher->MadeTextures();
    EXPECT_NE(At(made.ShadowNoise(), 0.2f, 0.2f), At(made.ShadowNoise(), 0.3f, 0.2f));

    uint8_t values[16][16][16][4];
    glBindTexture(GL_TEXTURE_3D, made.VolumeNoise());
    glGetTexImage(GL_TEXTURE_3D, 0, GL_RGBA, GL_UNSIGNED_BYTE, values);
    EXPECT_EQ(values[0][0][0][0], 0);
    const auto* first = &values[0][0][0][0];
    const auto blacks = std::count(first, first + sizeof values, 0);
    EXPECT_NEAR(double(blacks) / sizeof values, 0.5, 0.1);
}

TEST_F(MadeTextures, LeaveNothingBehindOnACardWithoutRoom) {
    if (!RunsInOwnFolder()) return;
    const TemporaryHome home;
    uint32_t bound = 0;
    glGenTextures(1, &bound);
    glBindTexture(GL_TEXTURE_3D, bound);
    ASSERT_TRUE(QelCreateHostFolderFile(kMarkerRandom3DTextureThrow));
    EXPECT_THROW(fCacher->MadeTextures().VolumeNoise(), ExceptionOGL);
    QelDeleteFileUTF8(QelHostFolderFilePath(kMarkerRandom3DTextureThrow));

    GLint now = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_3D, &now);
    EXPECT_EQ(uint32_t(now), bound);
    EXPECT_FALSE(glIsTexture(bound + 1));
    glDeleteTextures(1, &bound);
}

} // namespace
