// A volume is seen through slices that face the viewer, each as thick as the distance to the
// next.
#pragma once

#include "gl/volume/QelVolumeSize.h"
#include "scene/section/QelSlicePolygon.h"

// Counts the slices from the far end of a box to its near end.
class QelVolumeSlices {
public:
    // `towardsEye` is a direction in the space of the box. There are `share` slices for each voxel
    // on the way through; a small volume gets more, so that none of them shows as a stripe.
    QelVolumeSlices(const QelBoundingBox9& box, const QelVector3& towardsEye,
                    const QelVolumeSize& voxels, float share);

    static constexpr int kFewest = 200, kMost = 512; // before `share` counts

    int Count() const { return fCount; }
    float Thickness() const { return fThickness; }
    QelSlicePolygon Get(int index) const;

private:
    const QelBoundingBox9 fBox;
    const QelVector3 fNormal;
    float fStart = 0;
    float fThickness = 0;
    int fCount = 0;
};
