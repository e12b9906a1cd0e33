#include "gl/volume/QelVolumeBricks.h"

#include <GL/glew.h>

#include "gl/volume/QelVolumeTexture.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "tests/gl/ViewStage.h"

namespace {

constexpr QelBoundingBox9 kBox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};

TEST(VolumeBricks, HoldEveryVoxelOnce) {
    const QelVolumePartition partition = QelPartitionVolume({300, 200, 60}, kBox, 128, 0);
    EXPECT_EQ(partition.brickSize.width, 128);
    EXPECT_EQ(partition.brickSize.depth, 64);
    EXPECT_EQ(partition.counts.width, 3);
    EXPECT_EQ(partition.counts.height, 2);
    EXPECT_EQ(partition.counts.depth, 1);
    ASSERT_EQ(partition.bricks.size(), 6u);
    int voxels = 0;
    for (const QelVolumeBrick& brick : partition.bricks)
        voxels += brick.used.width * brick.used.height * brick.used.depth;
    EXPECT_EQ(voxels, 300 * 200 * 60);

    const QelVolumeBrick& last = partition.bricks[5];
    EXPECT_EQ(last.x, 256);
    EXPECT_EQ(last.used.width, 44);
    EXPECT_FLOAT_EQ(last.box.xMin, -1 + 2 * 256 / 300.0f);
    EXPECT_FLOAT_EQ(last.box.xMax, 1);
    EXPECT_FLOAT_EQ(last.coordinates.xMax, 44 / 128.0f);
    EXPECT_FLOAT_EQ(last.coordinates.yMax, 72 / 128.0f);
    EXPECT_TRUE(QelPartitionVolume({0, 1, 1}, kBox, 128, 0).bricks.empty());
}

TEST(VolumeBricks, AreSeenInOrder) {
    ViewStage stage;
    const auto bricks = QelPartitionVolume({4, 1, 1}, kBox, 2, 0).bricks;
    stage.LookFrom({6, 0, 1});
    EXPECT_EQ(QelSortBricks(bricks, *stage.View().camera), (std::vector<size_t>{0, 1}));
    stage.LookFrom({-6, 0, 1});
    EXPECT_EQ(QelSortBricks(bricks, *stage.View().camera), (std::vector<size_t>{1, 0}));

    stage.Clear();
    glLineWidth(4);
    QelDrawBrickOutlines(bricks, *stage.View().camera);
    glLineWidth(1);
    EXPECT_NEAR(stage.At(QelVector3{-1, 0, 1}).x, 1, 0.01f);
    EXPECT_NEAR(stage.At(QelVector3{1, 0, -1}).x, 0.5f, 0.01f);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(VolumeBricks, ShowTheirTextureInATestPicture) {
    ViewStage stage;
    const auto texture = QelVolumeTexture::MakePlain(0xFF0000FF);
    stage.LookFrom({0, 6, 0}, {0, 0, -1}); // the sheets lie flat
    stage.Clear();
    stage.View().camera->LoadProjection();
    QelDrawBrickTest(*texture);
    EXPECT_GT(stage.At(QelVector3{0, 0, 0}).z, 0.95f);
    EXPECT_EQ(stage.At(QelVector3{0.7f, 0, 0}).z, 0);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

} // namespace
