#include "gl/volume/QelVolumeSlices.h"

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"

QelVolumeSlices::QelVolumeSlices(const QelBoundingBox9& box, const QelVector3& towardsEye,
                                 const QelVolumeSize& voxels, float share)
    : fBox(box), fNormal(Normalized(towardsEye, {0, 0, 1})) {
    const QelVector3 across = {std::fabs(fNormal.x), std::fabs(fNormal.y), std::fabs(fNormal.z)};
    const float depth = Dot(across, Extent(box));
    const float layers =
        Dot(across, {float(voxels.width), float(voxels.height), float(voxels.depth)});
    const QelVector3 centre = {(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2,
                               (box.zMin + box.zMax) / 2};
    if (layers > kMost) QelLogPrint("Number of slices is extreme, capping at %d\n", kMost);
    const float base = std::clamp(layers, float(kFewest), float(kMost));
    QelLogPrint("Base Slice Count %d\n", int(base));
    fCount = int(std::ceil(base * share));
    fStart = Dot(fNormal, centre) - depth / 2;
    fThickness = depth / float(fCount);
}

QelSlicePolygon QelVolumeSlices::Get(int index) const {
    const float place = fStart + (float(index) + 0.5f) * fThickness;
    return QelSliceBox(fBox, {fNormal.x, fNormal.y, fNormal.z, -place});
}
