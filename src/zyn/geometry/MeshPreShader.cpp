#include "zyn/geometry/MeshPreShader.h"

#include <bit>

#include "zyn/core/Trace.h"
#include "zyn/core/memory/Memory.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/geometry/VertexRecords.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Shader.h"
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
        : PreShader(shader, &source, &placed), mSource(source), mVertices(vertices) {}

    void preShade(uint32_t face, const float4& weights, const float4& hitPoint,
                  HitAttributes* out) const override;

private:
    void interpolateDetails(uint32_t used, const uint32_t* corners, const float4& weights,
                            HitAttributes* out) const;
    void interpolateTexCoords(uint32_t used, const uint32_t* corners, const float4& weights,
                              HitAttributes* out) const;

    const TriangleMesh& mSource;
    const VertexRecords& mVertices;
};

// And how densely they cover the surface, along the face's first edge.
void MeshPreShader::interpolateTexCoords(uint32_t used, const uint32_t* corners,
                                         const float4& weights, HitAttributes* out) const {
    const float4 edge = *mVertices.getVertex(corners[1]) - *mVertices.getVertex(corners[0]);
    const float edgeSquared = Dot4(edge, edge);
    const float perDistance = edgeSquared >= FLT_MIN ? reciprocalSqrt(edgeSquared) : 0;
    for (int set = 0; set < kVertexStreams - streamOf(VERTEX_TEXCOORD0); ++set) {
        const int stream = streamOf(VERTEX_TEXCOORD0) + set;
        if (!(used >> stream & 1) || !mVertices.has(stream)) continue;
        out->mTexCoords[set] = mVertices.interpolate(stream, corners, weights);
        const float4 step = mVertices.get(stream, corners[1]) - mVertices.get(stream, corners[0]);
        out->mTexCoordScales[set] = std::sqrt(step.x * step.x + step.y * step.y) * perDistance;
    }
}

// What only images, vertex colours and bumps need.
void MeshPreShader::interpolateDetails(uint32_t used, const uint32_t* corners,
                                       const float4& weights, HitAttributes* out) const {
    // Leaves the value as it is when the mesh has none.
    const auto interpolate = [&](VERTEX_ATTRIBUTE attribute, float4* value) {
        const int stream = streamOf(attribute);
        const bool isThere = mVertices.has(stream);
        if (isThere) *value = mVertices.interpolate(stream, corners, weights);
        return isThere;
    };
    float4 value;
    out->mTangent =
        interpolate(VERTEX_TANGENT, &value) ? normalize(value) : makeTangent(out->mNormal);
    out->mBinormal = interpolate(VERTEX_BINORMAL, &value) ? normalize(value) : float4(0, 0, 1, 0);
    if (used & VERTEX_COLOR0) interpolate(VERTEX_COLOR0, &out->mColor0);
    if (used & VERTEX_COLOR1) interpolate(VERTEX_COLOR1, &out->mColor1);
    if (used >= VERTEX_TEXCOORD0) interpolateTexCoords(used, corners, weights, out);
}

void MeshPreShader::preShade(uint32_t face, const float4& weights, const float4&,
                             HitAttributes* out) const {
    const auto* corners = static_cast<const uint32_t*>(mSource.getFaceStreamAt(0).at(face));
    const float4& a = *mVertices.getVertex(corners[0]);
    const float4& b = *mVertices.getVertex(corners[1]);
    const float4& c = *mVertices.getVertex(corners[2]);
    out->mBarycentric = weights;
    out->mPosition = a * weights.x + b * weights.y + c * weights.z;
    out->mPosition.w = 1;

    const float4 edge = b - a;
    const float4 across = c - a;
    const float4 faceNormal =
        normalize(mpPlaced->isMirrored() ? Cross(across, edge) : Cross(edge, across));
    constexpr int kNormals = streamOf(VERTEX_NORMAL);
    bool isCommon = true;
    out->mNormal = mVertices.has(kNormals)
                       ? normalize(mVertices.interpolate(kNormals, corners, weights, &isCommon),
                                   FLT_MIN, faceNormal)
                       : faceNormal;
    out->mGeometricNormal = Dot4(faceNormal, out->mNormal) < 0 ? -faceNormal : faceNormal;
    constexpr float kFlat = 1e-12f; // the square of a difference
    const float4 bend = out->mNormal - out->mGeometricNormal;
    out->mbFlat = isCommon && Dot4(bend, bend) < kFlat;

    const uint32_t used = mpShader->getUsedAttributes();
    if (used & ~VERTEX_NORMAL) interpolateDetails(used, corners, weights, out);

    out->mnFace = face;
    out->mnFaceFlags = mpPlaced->getFaceFlags(face);
    out->mpGeometry = mpPlaced;
    out->mpLightCollection = mpPlaced->getLightCollection();
    out->mpSecondLightCollection = mpPlaced->getSecondLightCollection();
}

} // namespace

std::unique_ptr<PreShader> CreateMeshPreShader(const Shader* shader, const TriangleMesh& source,
                                               const VertexRecords& vertices,
                                               const TransformedGeometry& placed) {
    if (!ZYN_QEL_ASSERT(shader)) return nullptr;
    return std::unique_ptr<PreShader>(new MeshPreShader(shader, source, vertices, placed));
}

} // namespace ZYN
