#include "zyn/geometry/MeshPreShader.h"

#include <bit>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/Memory.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/geometry/VertexRecords.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/TransformedGeometry.h"

namespace ZYN {
namespace {

constexpr int streamOf(VERTEX_ATTRIBUTE attribute) { return std::countr_zero<uint32_t>(attribute); }

// Perpendicular to the normal and, if possible, to the x axis.
float4 makeTangent(const float4& normal) {
    const float4 tangent = normalize(Cross({1, 0, 0, 0}, normal));
    return Dot4(tangent, tangent) > 0 ? tangent : normalize(Cross({0, 1, 0, 0}, normal));
}

class MeshPreShader final : public PreShader, public LibraryAllocated {
public:
    MeshPreShader(const Shader* shader, const TriangleMesh& source, const VertexRecords& vertices,
                  const TransformedGeometry& placed)
        : PreShader(shader, &source), mSource(source), mVertices(vertices), mPlaced(placed) {}

    void preShade(uint32_t face, const float4& weights, const float4& hitPoint,
                  HitAttributes* out) const override;

private:
    const TriangleMesh& mSource;
    const VertexRecords& mVertices;
    const TransformedGeometry& mPlaced;
};

void MeshPreShader::preShade(uint32_t face, const float4& weights, const float4&,
                             HitAttributes* out) const {
    const uint32_t* indices = mSource.getFace(face);
    const float4* a = mVertices.getVertex(indices[0]);
    const float4* b = mVertices.getVertex(indices[1]);
    const float4* c = mVertices.getVertex(indices[2]);
    const auto interpolate = [&](int slot) {
        return a[slot] * weights.x + b[slot] * weights.y + c[slot] * weights.z;
    };
    const auto slotOf = [this](VERTEX_ATTRIBUTE attribute) {
        return mVertices.getSlot(streamOf(attribute));
    };

    out->mBarycentric = weights;
    out->mPosition = interpolate(0);
    out->mPosition.w = 1;

    const float4 edge = b[0] - a[0];
    const float4 across = c[0] - a[0];
    const float4 faceNormal =
        normalize(mPlaced.isMirrored() ? Cross(across, edge) : Cross(edge, across));
    const int normal = slotOf(VERTEX_NORMAL);
    out->mNormal = normal < 0 ? faceNormal : normalize(interpolate(normal), FLT_MIN, faceNormal);
    out->mGeometricNormal = Dot4(faceNormal, out->mNormal) < 0 ? -faceNormal : faceNormal;

    const int tangent = slotOf(VERTEX_TANGENT);
    out->mTangent = tangent < 0 ? makeTangent(out->mNormal) : normalize(interpolate(tangent));
    const int binormal = slotOf(VERTEX_BINORMAL);
    out->mBinormal = binormal < 0 ? float4(0, 0, 1, 0) : normalize(interpolate(binormal));

    if (const int color = slotOf(VERTEX_COLOR0); color >= 0) out->mColor0 = interpolate(color);
    if (const int color = slotOf(VERTEX_COLOR1); color >= 0) out->mColor1 = interpolate(color);

    const float edgeSquared = Dot4(edge, edge);
    const float perDistance = edgeSquared >= FLT_MIN ? reciprocalSqrt(edgeSquared) : 0;
    for (int set = 0; set < kVertexStreams - streamOf(VERTEX_TEXCOORD0); ++set) {
        const int slot = mVertices.getSlot(streamOf(VERTEX_TEXCOORD0) + set);
        if (slot < 0) continue;
        out->mTexCoords[set] = interpolate(slot);
        const float4 step = b[slot] - a[slot];
        out->mTexCoordScales[set] = std::sqrt(step.x * step.x + step.y * step.y) * perDistance;
    }

    out->mnFace = face;
    out->mpGeometry = &mPlaced;
    out->mpLightCollection = mPlaced.getLightCollection();
    out->mpSecondLightCollection = mPlaced.getSecondLightCollection();
}

} // namespace

std::unique_ptr<PreShader> CreateMeshPreShader(const Shader* shader, const TriangleMesh& source,
                                               const VertexRecords& vertices,
                                               const TransformedGeometry& placed) {
    if (!ZYN_QEL_ASSERT(shader)) return nullptr;
    return std::unique_ptr<PreShader>(new MeshPreShader(shader, source, vertices, placed));
}

} // namespace ZYN
