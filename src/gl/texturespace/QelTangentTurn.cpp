#include "gl/texturespace/QelTangentTurn.h"

#include "base/QelAssert.h"

namespace {

// Unit vectors along the surface: where u grows, and square to it on the side where v grows.
struct Axes {
    QelVector3 tangent, binormal;

    Axes(const QelTangents& grown, const QelVector3& normal)
        : tangent(Normalized(grown.tangent)), binormal(Normalized(Cross(normal, grown.tangent))) {
        if (Dot(binormal, grown.bitangent) < 0) binormal = -binormal;
    }
};

bool IsZero(const QelVector3& v) { return Dot(v, v) == 0; }

} // namespace

GLTexturedTriangleCache::Frame QelTurnTangents(const std::array<QelVector3, 3>& points,
                                               const QelTriangleUV& from, const QelTriangleUV& to) {
    constexpr GLTexturedTriangleCache::Frame kUnturned = {{1, 0, 0}, {0, 1, 0}};
    const QelVector3 normal = Normalized(Cross(points[1] - points[0], points[2] - points[0]));
    const Axes before(TriangleTangents(points.data(), from.data()), normal);
    const Axes after(TriangleTangents(points.data(), to.data()), normal);

    // Both pairs are square unit vectors in the same plane, so that products take the place of an
    // inverse.
    const auto express = [&](const QelVector3& v) {
        return QelVector3{Dot(v, after.tangent), Dot(v, after.binormal), 0};
    };
    const GLTexturedTriangleCache::Frame turned = {express(before.tangent),
                                                   express(before.binormal)};
    const bool isFinite = QEL_ASSERT(IsFinite(turned.tangent), "Bad Basis Tangent") &&
                          QEL_ASSERT(IsFinite(turned.binormal), "Bad Basis Binormal");
    const bool hasDirection = isFinite && !IsZero(turned.tangent) && !IsZero(turned.binormal);
    return hasDirection ? turned : kUnturned;
}
