// A volume in bricks, each of which fits the card with all its voxels. Frames draw the whole volume
// as one texture, scaled where it must be; this is for clients who need every voxel.
#pragma once

#include <cstdint>
#include <vector>

#include "gl/volume/QelVolumeSize.h"
#include "records/QelBoundingBox9.h"

class QelGLCamera;
class QelVolumeTexture;

struct QelVolumeBrick {
    int x, y, z;                 // its first voxel
    QelVolumeSize used;          // the voxels that it holds
    QelBoundingBox9 box;         // where it lies
    QelBoundingBox9 coordinates; // what the corners of the box have as texture coordinates
};

struct QelVolumePartition {
    QelVolumeSize brickSize;            // of every brick's texture; the last ones aren't full
    QelVolumeSize counts;               // of bricks along each axis
    std::vector<QelVolumeBrick> bricks; // x runs fastest
};

// `box` is what the whole volume fills. The card's limits are those of QelFitVolumeTexture().
QelVolumePartition QelPartitionVolume(const QelVolumeSize& source, const QelBoundingBox9& box,
                                      int longestSide, uint32_t totalVRAM);

// The indices of the bricks from the farthest to the nearest, by their centres.
std::vector<size_t> QelSortBricks(const std::vector<QelVolumeBrick>& bricks,
                                  const QelGLCamera& camera);

// Red lines; the nearest brick has the brightest.
void QelDrawBrickOutlines(const std::vector<QelVolumeBrick>& bricks, const QelGLCamera& camera);

// The texture as it is, as a pile of thin sheets in the unit cube round the origin. Draws with
// OpenGL's current matrices.
void QelDrawBrickTest(const QelVolumeTexture& texture);
