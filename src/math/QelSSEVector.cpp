#include "math/QelSSEVector.h"

std::pair<float4, float4> PerpendicularBasis(const float4& n) {
    const float ax = std::fabs(n.x), ay = std::fabs(n.y), az = std::fabs(n.z);
    if (ax == 0 && ay == 0 && az == 0) return {float4(1, 0, 0, 0), float4(0, 1, 0, 0)};

    float4 first;
    if (ax >= ay && ax >= az)
        first = float4((n.y + n.z) / n.x, -1, -1, 0);
    else if (ay >= az)
        first = float4(-1, (n.z + n.x) / n.y, -1, 0);
    else
        first = float4(-1, -1, (n.y + n.x) / n.z, 0);
    first = Normalized(first);
    // Even a short n has a direction, unless its squared length underflows.
    return {first, Normalized(Cross(first, n), 1e-30f)};
}
