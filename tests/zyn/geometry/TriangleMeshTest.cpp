#include "zyn/geometry/TriangleMesh.h"

#include <gtest/gtest.h>

#include <sstream>

#include "../TraceRecorder.h"
#include "zyn/log/ILog.h"
#include "zyn/log/StreamLogPrinter.h"

namespace {

using namespace ZYN;

const float kFloats[12] = {};
const uint32_t kFaces[] = {0, 1, 2, 2, 1, 3};

class TriangleMeshTest : public testing::Test {
protected:
    TriangleMeshTest() {
        GlobalLog()->addPrinter(CreateStreamLogPrinter(&mLog, false, false, SEVERITY_ERROR));
    }
    ~TriangleMeshTest() override { GlobalLog()->removeAllPrinters(); }

    // What was logged since the last call.
    std::string takeLog() {
        const std::string text = mLog.str();
        mLog.str("");
        return text;
    }

    std::ostringstream mLog;
    const TraceRecorder mTrace;
    const Ref<TriangleMesh> mpMesh{new TriangleMesh};
};

TEST_F(TriangleMeshTest, StreamsSetTheLayout) {
    EXPECT_FALSE(mpMesh->isLoaded());
    mpMesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, kFloats);
    mpMesh->setVertexStream(VERTEX_TEXCOORD0, 2, UCHAR, kFloats, -8);
    EXPECT_TRUE(mpMesh->isLoaded());
    EXPECT_EQ(mpMesh->getVertexMask(), 66u);
    EXPECT_EQ(mpMesh->getVertexStream(1).mnStride, 12);
    EXPECT_EQ(mpMesh->getVertexStreamByAttribute(VERTEX_TEXCOORD0).mnStride, -8);

    mpMesh->setFaceStream(FACE_ID, 1, UINT, kFaces);
    EXPECT_EQ(mpMesh->getFaceMask(), 4u);
    mpMesh->setFaceStream(FACE_ID, 1, UINT, nullptr);
    EXPECT_EQ(mpMesh->getFaceMask(), 0u);
    EXPECT_FALSE(mpMesh->getFaceStream(FACE_ID).isValid());
    EXPECT_EQ(takeLog() + mTrace.text(), "");
}

TEST_F(TriangleMeshTest, UnusableStreamsAreRefused) {
    const struct {
        bool face;
        uint32_t attribute, components;
        DATA_TYPE type;
        const void* data;
        const char* reason;
    } cases[] = {
        {false, 1, 0, FLOAT, kFloats, "components must be between 1..4\n"},
        {false, 1, 5, FLOAT, kFloats, "components must be between 1..4\n"},
        {false, 64, 2, DOUBLE, kFloats, "unsupported data type\n"},
        {false, 1, 3, FLOAT, nullptr, "null pointer to data\n"},
        {false, 0, 3, FLOAT, kFloats, "unknown vertex attribute\n"},
        {false, 1024, 3, FLOAT, kFloats, "unknown vertex attribute\n"},
        {true, 1, 2, UINT, kFaces, "components must be between 1 and 3\n"},
        {true, 1, 3, FLOAT, kFaces, "unsupported data type\n"},
        {true, 1, 3, UCHAR, kFaces, "vertex indices must be three UINT\n"},
        {true, 2, 1, UINT, kFaces, "face shaders must be POINTER\n"},
        {true, 0, 1, UINT, kFaces, "unknown face attribute\n"},
        {true, 16, 1, UINT, nullptr, "unknown face attribute\n"},
    };
    const uint32_t stamp = mpMesh->getChangeStamp();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.reason);
        mTrace.text().clear();
        if (c.face)
            mpMesh->setFaceStream(c.attribute, c.components, c.type, c.data);
        else
            mpMesh->setVertexStream(c.attribute, c.components, c.type, c.data);
        EXPECT_EQ(takeLog(), c.reason);
        EXPECT_NE(mTrace.text().find(", [ !fault ]"), std::string::npos);
    }
    EXPECT_EQ(mpMesh->getVertexMask() | mpMesh->getFaceMask(), 0u);
    EXPECT_EQ(mpMesh->getChangeStamp(), stamp);
}

TEST_F(TriangleMeshTest, NewCountsAreAChange) {
    mpMesh->setCounts(4, 2);
    const uint32_t stamp = mpMesh->getChangeStamp();
    mpMesh->setCounts(4, 2);
    EXPECT_EQ(mpMesh->getChangeStamp(), stamp);
    mpMesh->setCounts(-3, -2);
    EXPECT_TRUE(IsLaterStamp(mpMesh->getChangeStamp(), stamp));
    EXPECT_EQ(takeLog(), "vertex count-3 is negative\nface count-2 is negative\n");
    EXPECT_EQ(mpMesh->getVertexCount(), -3);
    EXPECT_EQ(mpMesh->getFaceCount(), -2);
}

TEST_F(TriangleMeshTest, FacesOutsideAreNull) {
    EXPECT_EQ(mpMesh->getFace(0), nullptr);
    EXPECT_NE(mTrace.text().find("[ isLoaded() ]"), std::string::npos);
    EXPECT_NE(mTrace.text().find("[ mFaceStreams[0].isValid() ]"), std::string::npos);
    mpMesh->setCounts(4, 2);
    mpMesh->setFaceStream(FACE_INDICES, 3, UINT, kFaces);
    EXPECT_EQ(mpMesh->getFace(1), kFaces + 3);
    EXPECT_EQ(mpMesh->getFace(2), nullptr);
    EXPECT_EQ(mpMesh->getFace(-1), nullptr);
}

TEST_F(TriangleMeshTest, TheLoaderRunsOnce) {
    struct Loader : IGeometryLoader {
        void load(const Ref<IGeometry>& geometry) override {
            ++mnLoads;
            Ref<ITriangleMesh>(geometry)->setCounts(4, 2);
        }
        void unload(const Ref<IGeometry>&) override { ++mnUnloads; }
        int mnLoads = 0, mnUnloads = 0;
    };
    const Ref<Loader> loader(new Loader);
    mpMesh->ensureLoaded();
    EXPECT_FALSE(mpMesh->isLoaded()) << "there is no loader yet";
    mpMesh->setLoader(loader);
    mpMesh->ensureLoaded();
    mpMesh->ensureLoaded();
    EXPECT_EQ(loader->mnLoads, 1);
    EXPECT_EQ(mpMesh->getFaceCount(), 2);
    const uint32_t stamp = mpMesh->getChangeStamp();
    mpMesh->unload();
    EXPECT_TRUE(IsLaterStamp(mpMesh->getChangeStamp(), stamp)) << "scenes still use the old data";
    mpMesh->ensureLoaded();
    EXPECT_EQ(loader->mnUnloads, 1);
    EXPECT_EQ(loader->mnLoads, 2);
}

TEST_F(TriangleMeshTest, OpacityIsReadAsTransparency) {
    EXPECT_EQ(mpMesh->getUserScalar(), 0);
    mpMesh->setUserScalar(0.25f);
    EXPECT_EQ(mpMesh->getUserScalar(), 0.75f);
}

} // namespace
