/*
 * Checks what a mesh pre-shader fills into the hit attributes for a point on a face, given by its
 * barycentric weights. A fixture builds a one-triangle mesh with a chosen set of vertex streams,
 * derives the vertex records from it and creates the pre-shader from both, in that order. The
 * expected values are worked out by hand for the full set of streams, and that result then serves
 * as the reference for the smaller sets. Other tests cover degenerate faces, the emission query,
 * which runs the pre-shader and then the shader, and a missing shader.
 */
#include "zyn/geometry/MeshPreShader.h"

#include <gtest/gtest.h>

#include <vector>

#include "../ExpectNear.h"
#include "../TraceRecorder.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/geometry/VertexRecords.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/ray/Shader.h"
#include "zyn/ray/TransformedGeometry.h"

namespace {

using namespace ZYN;

// Emits the first texture coordinates as a colour, times the footprint.
class GlowingShader : public Shader {
public:
    ShadedColor shade(const Ray&, const HitAttributes&, RenderContext&) const override {
        return {};
    }
    uint32_t getRequiredAttributes() const override { return VERTEX_TEXCOORD0; }
    // Scaling by the footprint lets a test see that both the interpolated coordinates and the
    // footprint arrive here.
    float4 getEmission(float2 texCoord, float footprint, const HitAttributes&,
                       RenderContext&) const override {
        return {texCoord.x * footprint, texCoord.y * footprint, 0, 1};
    }
};

// Shaders get a context handed on; those of this test don't look at it.
RenderContext& AnyContext() {
    alignas(16) static char context[16];
    return reinterpret_cast<RenderContext&>(context);
}

// One triangle in the xy plane, twice as long as it is high, with different values in each stream.
// Client arrays end right behind their last element.
class OneTriangle {
public:
    // Bit k of the layout switches on stream k, so the order of the table in streams() has to
    // match the VERTEX_ bits. The records are built from the finished mesh, so streams must be set
    // before that.
    explicit OneTriangle(uint32_t layout) {
        mpMesh->setCounts(3, 1);
        mpMesh->setFaceStream(FACE_INDICES, 3, UINT, mIndices);
        for (int k = 0; k < kVertexStreams; ++k)
            if (layout >> k & 1) mpMesh->setVertexStream(1u << k, 3, FLOAT, streams()[k].data());
        mRecords.build(*mpMesh, Matrix4::identity());
        mpPreShader = CreateMeshPreShader(&mShader, *mpMesh, mRecords, mPlaced);
    }

    HitAttributes hit(const float4& weights) const {
        HitAttributes hit;
        mpPreShader->preShade(0, weights, float4(0.0f), &hit);
        return hit;
    }

    struct Placed : TransformedGeometry {
    } mPlaced;
    std::unique_ptr<PreShader> mpPreShader;

private:
    // The mesh is given pointers into these arrays; being static, they outlive each mesh that uses
    // them.
    static const std::vector<std::vector<float>>& streams() {
        static const std::vector<std::vector<float>> streams = {
            {0, 0, 0, 2, 0, 0, 0, 1, 0},          // positions
            {0, 0, -1, 0, 0, -3, -1, 0, -1},      // normals, on the back of the face
            {1, 0, 0, 1, 0, 0, 1, 0, 0},          // tangents
            {0, 2, 0, 0, 2, 0, 0, 2, 0},          // binormals
            {1, 0, 0, 0, 1, 0, 0, 0, 1},          // colours
            {0.5f, 0, 0, 0.5f, 0, 0, 0.5f, 0, 0}, //
            {0, 0, 0, 0.5f, 0, 0, 0, 1, 0},       // texture coordinates
            {0, 0, 0, 3, 4, 0, 0, 1, 0},          //
            {2, 2, 0, 2, 2, 0, 2, 2, 0},          //
            {0, 0, 0, 0, -1, 0, 7, 7, 0},
        };
        return streams;
    }

    const uint32_t mIndices[3] = {0, 1, 2};
    const Ref<TriangleMesh> mpMesh{new TriangleMesh};
    const GlowingShader mShader;
    VertexRecords mRecords;
};

TEST(MeshPreShader, InterpolatesEveryAttribute) {
    const OneTriangle triangle(1023);
    // The fourth weight is handed through to mBarycentric and must not leak into anything else.
    const HitAttributes hit = triangle.hit({0.5f, 0.25f, 0.25f, 9});
    ExpectNear(hit.mBarycentric, {0.5f, 0.25f, 0.25f, 9});
    // 0.25 * (2, 0, 0) + 0.25 * (0, 1, 0), as the first vertex is the origin.
    ExpectNear(hit.mPosition, {0.5f, 0.25f, 0, 1});
    // The normals are blended by weight and only then normalized: z is -0.5 - 0.75 - 0.25 = -1.5.
    ExpectNear(hit.mNormal, normalize(float4(-0.25f, 0, -1.5f, 0)));
    // The edges alone would give +z. The geometric normal is turned to the side of the vertex
    // normals, which lie on the back.
    ExpectNear(hit.mGeometricNormal, {0, 0, -1, 0});
    ExpectNear(hit.mTangent, {1, 0, 0, 0});
    ExpectNear(hit.mBinormal, {0, 1, 0, 0});
    ExpectNear(hit.mColor0, {0.5f, 0.25f, 0.25f, 1});
    ExpectNear(hit.mColor1, {0.5f, 0, 0, 1});
    ExpectNear(hit.mTexCoords[0], {0.125f, 0.25f, 0, 1});
    ExpectNear(hit.mTexCoords[3], {1.75f, 1.5f, 0, 1});
    // Each scale is the length of the first edge in texture space over its length in space, which
    // is 2 here. Set 1 runs from (0, 0) to (3, 4), so 5 / 2 = 2.5; set 2 has the same coordinates
    // at all vertices and gives 0.
    const float scales[] = {0.25f, 2.5f, 0, 0.5f};
    for (int set = 0; set < 4; ++set)
        EXPECT_NEAR(hit.mTexCoordScales[set], scales[set], 1e-5f) << set;
    EXPECT_EQ(hit.mpGeometry, &triangle.mPlaced);
}

// All layouts that have positions: what a mesh carries is the same whatever else it carries, and
// what it doesn't carry follows from the face.
TEST(MeshPreShader, ReadsEveryLayout) {
    const float4 weights(0.25f, 0.5f, 0.25f, 0);
    const HitAttributes full = OneTriangle(1023).hit(weights);
    // Steps of 2 from 1 keep the position bit set, which leaves the 512 combinations of the other
    // nine streams.
    for (uint32_t layout = 1; layout < 1024; layout += 2) {
        SCOPED_TRACE(layout);
        const HitAttributes hit = OneTriangle(layout).hit(weights);
        const auto has = [layout](uint32_t attribute) { return (layout & attribute) != 0; };
        // Without vertex normals the face's own normal is used, (2, 0, 0) x (0, 1, 0), which
        // points along +z.
        const float4 normal = has(VERTEX_NORMAL) ? full.mNormal : float4(0, 0, 1, 0);
        ExpectNear(hit.mPosition, full.mPosition);
        ExpectNear(hit.mNormal, normal);
        ExpectNear(hit.mGeometricNormal, {0, 0, normal.z < 0 ? -1.0f : 1.0f, 0});
        EXPECT_EQ(hit.mbFlat, !has(VERTEX_NORMAL));
        // A missing tangent is the x axis crossed with the normal: (1, 0, 0) x (x, y, z) = (0, -z,
        // y). It depends on the normal in use, so it changes with the normal stream too.
        ExpectNear(hit.mTangent, has(VERTEX_TANGENT)
                                     ? full.mTangent
                                     : normalize(float4(0, -normal.z, normal.y, 0)));
        ExpectNear(hit.mBinormal, has(VERTEX_BINORMAL) ? full.mBinormal : float4(0, 0, 1, 0));
        // Absent colours and texture coordinates are zero in all four components, while present
        // ones have a w of 1.
        ExpectNear(hit.mColor0, has(VERTEX_COLOR0) ? full.mColor0 : float4(0.0f));
        ExpectNear(hit.mColor1, has(VERTEX_COLOR1) ? full.mColor1 : float4(0.0f));
        for (int set = 0; set < 4; ++set)
            ExpectNear(hit.mTexCoords[set],
                       has(VERTEX_TEXCOORD0 << set) ? full.mTexCoords[set] : float4(0.0f));
    }
}

TEST(MeshPreShader, FlatAndEmptyFacesStayFinite) {
    // A vertical face, whose normal runs along x; one without any area; normals without length.
    const float vertical[] = {0, 0, 0, 0, 1, 0, 0, 0, 1}, empty[9] = {};
    const uint32_t indices[] = {0, 1, 2};
    for (const float* positions : {vertical, empty}) {
        const Ref<TriangleMesh> mesh(new TriangleMesh);
        mesh->setCounts(3, 1);
        mesh->setFaceStream(FACE_INDICES, 3, UINT, indices);
        mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, positions);
        mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, empty);
        mesh->setVertexStream(VERTEX_TEXCOORD0, 3, FLOAT, vertical);
        VertexRecords records;
        records.build(*mesh, Matrix4::identity());
        struct : TransformedGeometry {
        } placed;
        const GlowingShader shader;
        HitAttributes hit;
        CreateMeshPreShader(&shader, *mesh, records, placed)
            ->preShade(0, {1, 0, 0, 0}, float4(0.0f), &hit);
        const bool flat = positions == vertical;
        // Vertex normals of zero length give way to the face normal. With no area either, the
        // normal stays zero instead of becoming NaN.
        ExpectNear(hit.mNormal, {flat ? 1.0f : 0.0f, 0, 0, 0});
        // The x axis crossed with a normal along x is zero, so this face needs another tangent:
        // -z, which is the y axis crossed with the normal.
        ExpectNear(hit.mTangent, {0, 0, flat ? -1.0f : 0.0f, 0});
        // In the face without area the first edge has no length, and dividing by it must not reach
        // the scale.
        EXPECT_EQ(std::isfinite(hit.mTexCoordScales[0]), true);
    }
}

// The mesh light counts its weights from the first vertex on.
TEST(PreShader, AsksTheShaderWhatAFaceEmits) {
    const OneTriangle triangle(VERTEX_POSITION | VERTEX_TEXCOORD0);
    // The two numbers weigh the first and second vertex, which leaves 0.25 for the third. That
    // gives (0.5 * 0.5, 0.25 * 1) = (0.25, 0.25), doubled by the footprint. Taken as weights of
    // the second and third vertex, they would give (0.25, 1).
    ExpectNear(
        GetEmissiveColorAt(*triangle.mpPreShader, 0, {0.25f, 0.5f}, 2, float4(0.0f), AnyContext()),
        {0.5f, 0.5f, 0, 1});

    // A pre-shader without a shader: the query has to answer with black and a trace message
    // instead of calling through null.
    struct : PreShader {
        using PreShader::PreShader;
        void preShade(uint32_t, const float4&, const float4&, HitAttributes*) const override {}
    } bare(nullptr, nullptr);
    const TraceRecorder trace;
    ExpectNear(GetEmissiveColorAt(bare, 0, {0, 0}, 1, float4(0.0f), AnyContext()), float4(0.0f));
    EXPECT_NE(trace.text().find("The face has no shader"), std::string::npos);
}

TEST(MeshPreShader, NeedsAShader) {
    const TraceRecorder trace;
    const Ref<TriangleMesh> mesh(new TriangleMesh);
    const VertexRecords records;
    struct : TransformedGeometry {
    } placed;
    // Creation fails with null and traces the condition that wasn't met, so callers have to check
    // the result.
    EXPECT_EQ(CreateMeshPreShader(nullptr, *mesh, records, placed), nullptr);
    EXPECT_NE(trace.text().find(", [ shader ]"), std::string::npos);
}

} // namespace
