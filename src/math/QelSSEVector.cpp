#include "math/QelSSEVector.h"

#include <cmath>

void QelSSEPerpendicularBasis(const float4& n, float4* u, float4* v) {
    if (n.x == 0 && n.y == 0 && n.z == 0) {
        *u = float4(1, 0, 0, 0);
        *v = float4(0, 1, 0, 0);
        return;
    }

    const float4 direction = n;
    const float ax = std::fabs(n.x), ay = std::fabs(n.y), az = std::fabs(n.z);
    if (ax >= ay && ax >= az)
        *u = float4((direction.y + direction.z) / direction.x, -1, -1, 0);
    else if (ay >= ax && ay >= az)
        *u = float4(-1, (direction.z + direction.x) / direction.y, -1, 0);
    else
        *u = float4(-1, -1, (direction.y + direction.x) / direction.z, 0);
    *u = QelSSENormalizedOrZero(*u);

    // A short n is a direction as well: only a length that single precision can't square is none.
    *v = QelSSENormalizedOrZero(Cross(*u, direction), 1e-30f);
}

std::pair<float4, float4> PerpendicularBasis(const float4& n) {
    std::pair<float4, float4> basis;
    QelSSEPerpendicularBasis(n, &basis.first, &basis.second);
    return basis;
}
