#pragma once

#include <string>
#include <vector>

#include "records/QelTypes.h"

// A picture of flat-coloured triangles; the nearest one is seen.
class TrianglePicture {
public:
    TrianglePicture(int width, int height);

    // x runs to the right and y down, in pixels; a larger z is nearer. Colours go from 0 to 1.
    void Draw(const QelVector3& a, const QelVector3& b, const QelVector3& c,
              const QelVector3& color);

    void Save(const std::string& path) const; // as PNG

private:
    const int fWidth;
    const int fHeight;
    std::vector<QelVector3> fColors;
    std::vector<float> fDepths;
};
