// Finds how far before the eye the things stand that a camera may show. The near clip plane belongs
// right before the nearest: the farther it is, the better the depth buffer tells a sign from the
// wall behind it.
#pragma once

#include <array>
#include <limits>

#include "math/matrix/QelSSEMatrix.h"
#include "records/QelBoundingBox9.h"

class QelGLCamera;

class QelDepthInView {
public:
    // The eyes of a stereo picture stand up to `beside` to each side of the camera.
    QelDepthInView(const QelGLCamera& camera, float beside);

    void AddBox(const QelBoundingBox9& box, const QelSSEMatrix& toWorld);
    void AddSheet(const std::array<QelVector3, 4>& corners);
    void AddGround(const float4& point, const float4& up); // an endless one

    // Along the view axis; the nearest is 0 when something may touch the eye. Without anything in
    // view the nearest is farther than the farthest.
    float Nearest() const { return fNearest; }
    float Farthest() const { return fFarthest; }

private:
    using Quad = std::array<QelVector3, 4>;
    void AddInEyeSpace(const Quad& corners);

    QelSSEMatrix fToEye;
    bool fOrthographic;
    float fBeside;
    float fWidth, fHeight; // half of what is seen, one unit before the eye
    float fNearest = std::numeric_limits<float>::infinity(), fFarthest = -fNearest;
};
