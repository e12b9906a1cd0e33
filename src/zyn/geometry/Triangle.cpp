#include "zyn/geometry/Triangle.h"

#include <algorithm>

#include "zyn/geometry/TriangleBlock.h"

namespace ZYN {

bool Triangle::isDegenerate(const float4& a, const float4& b, const float4& c) {
    const double e1[] = {double(b.x) - a.x, double(b.y) - a.y, double(b.z) - a.z};
    const double e2[] = {double(c.x) - a.x, double(c.y) - a.y, double(c.z) - a.z};
    return e1[1] * e2[2] == e1[2] * e2[1] && e1[2] * e2[0] == e1[0] * e2[2] &&
           e1[0] * e2[1] == e1[1] * e2[0];
}

float4 Triangle::getCentre() const {
    return (*mpVertices[0] + *mpVertices[1] + *mpVertices[2]) * (1.0f / 3);
}

float4 Triangle::getBoundsMin() const {
    return Min(*mpVertices[0], Min(*mpVertices[1], *mpVertices[2]));
}

float4 Triangle::getBoundsMax() const {
    return Max(*mpVertices[0], Max(*mpVertices[1], *mpVertices[2]));
}

void Triangle::getSlabMin(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i) {
        const float4& d = directions[i];
        out[i] =
            std::min({Dot4(*mpVertices[0], d), Dot4(*mpVertices[1], d), Dot4(*mpVertices[2], d)});
    }
}

void Triangle::getSlabMax(float out[4], const float4 directions[4]) const {
    for (int i = 0; i < 4; ++i) {
        const float4& d = directions[i];
        out[i] =
            std::max({Dot4(*mpVertices[0], d), Dot4(*mpVertices[1], d), Dot4(*mpVertices[2], d)});
    }
}

bool Triangle::intersect(Ray& ray, bool) const { return intersectTriangle<CULL_BACK>(*this, &ray); }

} // namespace ZYN
