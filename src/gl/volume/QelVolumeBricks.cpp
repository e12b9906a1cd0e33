#include "gl/volume/QelVolumeBricks.h"

#include <GL/glew.h>

#include <algorithm>
#include <numeric>

#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/volume/QelVolumeTexture.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"

namespace {

// The voxels of one axis that a brick holds.
struct Run {
    int first, count, textureSize, whole;

    float Start() const { return float(first) / float(whole); }
    float End() const { return float(first + count) / float(whole); }
    float Used() const { return float(count) / float(textureSize); }
};

int CountBricks(int voxels, int brick) { return (voxels + brick - 1) / brick; }

Run RunOf(int brick, int brickSize, int voxels) {
    const int first = brick * brickSize;
    return {first, std::min(brickSize, voxels - first), brickSize, voxels};
}

QelBoundingBox9 BoxBetween(const QelVector3& min, const QelVector3& max) {
    const QelVector3 centre = (min + max) / 2;
    return {min.x, max.x, centre.x, min.y, max.y, centre.y, min.z, max.z, centre.z};
}

QelVolumeBrick MakeBrick(const Run& x, const Run& y, const Run& z, const QelBoundingBox9& whole) {
    const QelVector3 corner = {whole.xMin, whole.yMin, whole.zMin}, extent = Extent(whole);
    const QelVector3 start = {x.Start(), y.Start(), z.Start()}, end = {x.End(), y.End(), z.End()};
    return {.x = x.first,
            .y = y.first,
            .z = z.first,
            .used = {x.count, y.count, z.count},
            .box = BoxBetween(corner + start * extent, corner + end * extent),
            .coordinates = BoxBetween({0, 0, 0}, {x.Used(), y.Used(), z.Used()})};
}

} // namespace

QelVolumePartition QelPartitionVolume(const QelVolumeSize& source, const QelBoundingBox9& box,
                                      int longestSide, uint32_t totalVRAM) {
    if (source.width < 1 || source.height < 1 || source.depth < 1) return {};
    QelLogPrint("Calculating optimal brick size for volume %dx%dx%d...\n", source.width,
                source.height, source.depth);
    const QelVolumeSize size = QelFitVolumeTexture(source, longestSide, totalVRAM);
    QelLogPrint("Optimal brick size is %dx%dx%d\n", size.width, size.height, size.depth);
    const QelVolumeSize counts = {CountBricks(source.width, size.width),
                                  CountBricks(source.height, size.height),
                                  CountBricks(source.depth, size.depth)};
    QelVolumePartition partition = {size, counts, {}};
    for (int z = 0; z < counts.depth; ++z)
        for (int y = 0; y < counts.height; ++y)
            for (int x = 0; x < counts.width; ++x)
                partition.bricks.push_back(MakeBrick(RunOf(x, size.width, source.width),
                                                     RunOf(y, size.height, source.height),
                                                     RunOf(z, size.depth, source.depth), box));
    QelLogPrint("Got %d x %d x %d = %d bricks!\n", counts.width, counts.height, counts.depth,
                int(partition.bricks.size()));
    return partition;
}

std::vector<size_t> QelSortBricks(const std::vector<QelVolumeBrick>& bricks,
                                  const QelGLCamera& camera) {
    std::vector<float> depths;
    for (const QelVolumeBrick& brick : bricks)
        depths.push_back(camera.ProjectPoint(Centre(brick.box)).z);
    std::vector<size_t> order(bricks.size());
    std::iota(order.begin(), order.end(), size_t{0});
    std::ranges::stable_sort(order, [&](size_t a, size_t b) { return depths[a] > depths[b]; });
    return order;
}

void QelDrawBrickOutlines(const std::vector<QelVolumeBrick>& bricks, const QelGLCamera& camera) {
    const QelGLAttributeGuard attributes(GL_CURRENT_BIT | GL_ENABLE_BIT);
    const QelGLMatrixGuard matrices;
    QelGLZeroState();
    camera.LoadProjection();
    const std::vector<size_t> order = QelSortBricks(bricks, camera);
    for (size_t place = 0; place < order.size(); ++place) {
        glColor4f(float(place + 1) / float(order.size()), 0, 0, 0.5f);
        glBegin(GL_LINES);
        for (const auto& [start, end] : EdgesOf(bricks[order[place]].box)) {
            glVertex3f(start.x, start.y, start.z);
            glVertex3f(end.x, end.y, end.z);
        }
        glEnd();
    }
}

void QelDrawBrickTest(const QelVolumeTexture& texture) {
    constexpr int kSheets = 200;
    const QelGLAttributeGuard attributes(GL_CURRENT_BIT | GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT |
                                         GL_TEXTURE_BIT | GL_DEPTH_BUFFER_BIT);
    const QelGLMatrixGuard matrices;
    QelGLZeroState();
    glRotatef(90, 1, 0, 0);
    glRotatef(180, 0, 1, 0);
    glEnable(GL_TEXTURE_3D);
    glBindTexture(GL_TEXTURE_3D, texture.objectID());
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glDepthMask(GL_FALSE);
    glColor4f(1, 1, 1, 0.1f);
    glBegin(GL_QUADS);
    for (int sheet = 0; sheet < kSheets; ++sheet) {
        const float z = (float(sheet) + 0.5f) / kSheets;
        for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
            glTexCoord3f(float(x), float(y), z);
            glVertex3f(float(x) - 0.5f, float(y) - 0.5f, z - 0.5f);
        }
    }
    glEnd();
}
