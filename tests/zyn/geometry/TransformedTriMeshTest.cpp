/*
 * Checks the triangles that a geometry instance produces when it is placed in the world, and the
 * queries on them. Placing drops faces that can't be hit and packs the rest, so the position of an
 * element and the number of its face differ; most tests compare the two numberings. Each kept
 * element carries its flags and a pre-shader, and emissive faces are handed to a mesh light under
 * the numbers of the mesh. Input that can't be used and a lack of memory have to end in an empty
 * mesh. The last tests query a single face with known normals for distance, solid angle and
 * corrections to smooth shading.
 */
#include "zyn/instances/TransformedTriMesh.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

#include "../CountingAllocator.h"
#include "../LogRecorder.h"
#include "../SceneParts.h"
#include "../TraceRecorder.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/HitAttributes.h"

namespace {

using namespace ZYN;

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

// The mesh as a new instance places it, which has to live as long.
struct Placed {
    // Declared before the mesh, which is made from it; members are destroyed in reverse, so the
    // instance also goes last.
    Ref<GeometryInst> mpInstance;
    Ref<TransformedTriMesh> mpMesh;

    explicit Placed(const Ref<IGeometry>& geometry, const Matrix4& matrix = Matrix4::identity(),
                    const Ref<IShader>& shader = new PlainShader)
        : mpInstance(Place(geometry, shader)),
          mpMesh(mpInstance->createTransformedGeometry(matrix)) {}
    TransformedTriMesh* operator->() const { return mpMesh.get(); }
};

// Lists the original face number of each element, in the order of the elements.
std::vector<uint32_t> FacesOf(const Placed& placed) {
    std::vector<uint32_t> faces;
    for (int i = 0; i < placed->mnElementCount; ++i)
        faces.push_back(placed->getElements()[i].mIndex);
    return faces;
}

// The triangles that lie below a plane far above everything.
uint32_t CountBelow(const Placed& placed) {
    uint32_t below = 0, above = 0;
    placed->countSplitPrimitives(2, kBigValuef, kBigValuef, 0, &below, &above);
    EXPECT_EQ(above, 0u);
    return below;
}

TEST(TransformedTriMesh, LeavesOutFacesThatNoRayCanHit) {
    LogRecorder log(SEVERITY_INFO);
    // Only faces 1 and 4 are sound. Face 0 uses a vertex twice, face 2 has an index beyond the six
    // vertices, face 3 a vertex with NaN and face 5 one too far out at -2e16.
    const Placed placed(new OwnedMesh(
        {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, kNaN, 0, 0, 0, 0, -2e16f},
        {0, 1, 1, /**/ 0, 1, 2, /**/ 0, 2, 9999, /**/ 0, 1, 4, /**/ 2, 1, 3, /**/ 0, 1, 5}));
    EXPECT_EQ(FacesOf(placed), (std::vector<uint32_t>{1, 4}));
    EXPECT_EQ(CountBelow(placed), 2u);
    EXPECT_EQ(log.text(), "Filtered Tris: 4");
    // Element 1 is face 4, since the faces between were removed. Its vertices have to be looked up
    // through the face number, not through the element's position.
    EXPECT_EQ(placed->getElementFace(1), 4);
    EXPECT_EQ(placed->getElements()[1].mpVertices[2], placed->getVertex(placed->getFace(4)[2]));
    // The vertex with NaN belongs to a dropped face only and must not spoil the bounds.
    EXPECT_EQ(placed->mBounds.mvMax.x, 1);
    EXPECT_EQ(placed->getElements()[0].mFlags, kDefaultFaceFlags);
}

TEST(TransformedTriMesh, SliversStay) {
    // The cross product of the edges is 1e-20 long. Its square, 1e-40, is below the smallest
    // normal float, so a test on the squared length could take this face for one without area.
    const Placed placed(new OwnedMesh({0, 0, 0, 1, 0, 0, 0.5f, 1e-20f, 0}, {0, 1, 2}));
    EXPECT_EQ(placed->mnElementCount, 1);
}

TEST(TransformedTriMesh, IsEmptyWithoutAnythingToTrace) {
    TraceRecorder trace;
    const Ref<OwnedMesh> noFaces(new OwnedMesh({0, 0, 0}, {}));
    const Ref<OwnedMesh> noVertices(new OwnedMesh({}, {0, 1, 2}));
    const Ref<OwnedMesh> noArea(new OwnedMesh({0, 0, 0}, {0, 0, 0}));
    const Ref<TriangleMesh> noStreams(new TriangleMesh);
    noStreams->setCounts(3, 1);
    // In turn: no faces, no vertices, only a face without area, counts without any streams, and a
    // good mesh that has no shader.
    for (const Placed& placed :
         {Placed(noFaces), Placed(noVertices), Placed(noArea), Placed(noStreams),
          Placed(MakeSquare(), Matrix4::identity(), nullptr)}) {
        EXPECT_EQ(placed->mnElementCount, 0);
        EXPECT_EQ(CountBelow(placed), 0u);
        EXPECT_TRUE(placed->mBounds.isEmpty());
        // Having no elements, the mesh also has nothing that could report a switched shader.
        EXPECT_FALSE(placed->hasSwitchedSince(LastChangeStamp()));
    }
}

TEST(TransformedTriMesh, FacesBringTheirOwnFlagsAndShaders) {
    const Ref<PlainShader> dark(new PlainShader), glowing(new PlainShader(true));
    IShader* const shaders[] = {dark.get(), glowing.get(), glowing.get(), dark.get()};
    const uint32_t flags[] = {0x108, 0x01, 0x02, 0x04};
    // Face 1 names vertex 0 three times: it has no area, but its shader glows.
    const Ref<OwnedMesh> mesh(
        new OwnedMesh({0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0}, {0, 1, 2, 0, 0, 0, 1, 3, 2, 0, 1, 3}));
    mesh->setFaceStream(FACE_SHADER, 1, POINTER, shaders);
    mesh->setFaceStream(FACE_FLAGS, 1, UINT, flags);

    // The instance has no shader of its own; those of the faces are enough.
    const Placed placed(mesh, Matrix4::identity(), nullptr);
    ASSERT_EQ(FacesOf(placed), (std::vector<uint32_t>{0, 2, 3}));
    const Triangle* elements = placed->getElements();
    // Only the low bits of a face's flags are taken over: 0x108 becomes 0x08.
    EXPECT_EQ(elements[0].mFlags, 0x08u);
    EXPECT_EQ(elements[1].mFlags, 0x02u);
    EXPECT_EQ(elements[0].mpPreShader->mpShader, dark.get());
    EXPECT_EQ(elements[1].mpPreShader->mpShader, glowing.get());
    // Faces with the same shader share one pre-shader.
    EXPECT_EQ(elements[0].mpPreShader, elements[2].mpPreShader);

    // Also the face without area is handed over, and ids still find their triangles.
    const Ref<RecordingMeshLight> light(new RecordingMeshLight);
    placed->addEmissiveTriangles(light.get());
    ASSERT_EQ(light->mEmitters.size(), 2u);
    EXPECT_EQ(light->mEmitters[0].mnFace, 1u);
    EXPECT_EQ(light->mEmitters[1].mpShader, glowing.get());
    // A dark face has no place in the light. Face 2 is emitter 1 because face 1, though never
    // traced, took place 0; leaving it out would shift the numbers.
    EXPECT_EQ(placed->getMeshLightIndex(elements[0].mIndex), -1);
    EXPECT_EQ(placed->getMeshLightIndex(elements[1].mIndex), 1);

    // The stamp is taken before the change: a mesh reports a switch only if one of its shaders
    // changed its emission after the stamp it is asked about.
    const uint32_t before = LastChangeStamp();
    EXPECT_FALSE(placed->hasSwitchedSince(before));
    glowing->setEmissive(false);
    EXPECT_TRUE(placed->hasSwitchedSince(before));
}

TEST(TransformedTriMesh, AbsentFacesStopNoRayAndGiveNoLight) {
    const Ref<PlainShader> glowing(new PlainShader(true));
    const Ref<OwnedMesh> mesh = MakeSquare();
    const uint32_t flags[] = {FACE_ABSENT, FACE_CASTS_SHADOWS};
    mesh->setFaceStream(FACE_FLAGS, 1, UINT, flags);
    const Placed placed(mesh, Matrix4::identity(), glowing);
    // An absent face is left out of the elements and, unlike a face that merely has no area, of
    // the light as well.
    EXPECT_EQ(FacesOf(placed), std::vector<uint32_t>{1});
    const Ref<RecordingMeshLight> light(new RecordingMeshLight);
    placed->addEmissiveTriangles(light.get());
    ASSERT_EQ(light->mEmitters.size(), 1u);
    EXPECT_EQ(light->mEmitters[0].mnFace, 1u);
}

TEST(TransformedTriMesh, AMissingFaceShaderEmptiesTheMesh) {
    TraceRecorder trace;
    const Ref<PlainShader> shader(new PlainShader);
    // One null among the face shaders discards the whole mesh, even though the other face has a
    // shader and so does the instance.
    IShader* const shaders[] = {shader.get(), nullptr};
    const Ref<OwnedMesh> mesh = MakeSquare();
    mesh->setFaceStream(FACE_SHADER, 1, POINTER, shaders);
    EXPECT_EQ(Placed(mesh)->mnElementCount, 0);
}

TEST(TransformedTriMesh, FlattenedObjectsKeepTheirNormals) {
    const std::vector<float> normals = {0, 0, 1, 0, 0, 1, 0, 0, 1};
    const Ref<OwnedMesh> mesh(new OwnedMesh({0, 0, 5, 1, 0, 6, 0, 1, 7}, {0, 1, 2}));
    mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, normals.data());
    // Sets z to 0, so the matrix has no inverse to transform normals with. They still have to come
    // out with unit length along z.
    const Matrix4 flat = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 1}}};
    const Placed placed(mesh, flat);
    ASSERT_EQ(placed->mnElementCount, 1);

    HitAttributes hit;
    placed->getElements()[0].mpPreShader->preShade(0, {0.5f, 0.25f, 0.25f, 0}, float4(0.0f), &hit);
    EXPECT_NEAR(hit.mNormal.z, 1, 1e-5f);
    EXPECT_NEAR(hit.mPosition.x, 0.25f, 1e-5f);
}

TEST(TransformedTriMesh, RunsOutOfMemoryAsAnEmptyMesh) {
    // Mesh and instance are made before the counting allocator, so their blocks aren't among those
    // checked at the end.
    const Ref<OwnedMesh> square = MakeSquare(8);
    const Ref<GeometryInst> instance = Place(square, new PlainShader);
    CountingAllocator memory;
    int complete = 0;
    for (int blocks = 0; blocks < 12; ++blocks) {
        // Lets a growing number of allocations succeed before one is refused, so that the failure
        // moves through the steps of the construction.
        memory.mnRefuseAfter = blocks;
        const Ref<TransformedTriMesh> mesh =
            instance->createTransformedGeometry(Matrix4::identity());
        // Lifted again before the mesh is looked at. The result may be null, incomplete with no
        // elements, or complete with 8 * 8 * 2 = 128 triangles, but never partly filled.
        memory.mnRefuseAfter = -1;
        if (!mesh) continue;
        EXPECT_EQ(mesh->mnElementCount, mesh->isComplete() ? 128 : 0);
        complete += mesh->mnElementCount == 128;
    }
    // At least one attempt had enough blocks and at least one didn't; otherwise the loop would
    // have missed one of the two outcomes.
    EXPECT_GT(complete, 0);
    EXPECT_LT(complete, 12);
    EXPECT_TRUE(memory.mBlocks.empty());
}

// The right triangle with unit legs, with normals as if they came out of `centre`.
class FaceQueries : public testing::Test {
protected:
    // With a sign of 1 the normals spread away from the centre, with -1 they point towards it. The
    // mesh gets a pointer into mNormals, which is a member so that the array outlives this call. A
    // second call refills it, so a test should finish with one face before placing the next.
    Placed PlaceFace(const float4& centre, float sign = 1) {
        const Ref<OwnedMesh> mesh(new OwnedMesh({0, 0, 0, 1, 0, 0, 0, 1, 0}, {0, 1, 2}));
        mNormals.clear();
        for (int i = 0; i < 3; ++i) {
            const float* p = &mesh->mPositions[3 * i];
            const float4 normal = normalize((float4(p[0], p[1], p[2], 0) - centre) * sign);
            mNormals.insert(mNormals.end(), {normal.x, normal.y, normal.z});
        }
        mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, mNormals.data());
        return Placed(mesh);
    }
    std::vector<float> mNormals;
};

TEST_F(FaceQueries, Distance) {
    const Placed face = PlaceFace({0, 0, -1, 0});
    // Inside the outline the distance is the height, the same on both sides. Outside it runs to
    // the nearest edge or vertex: (0.5, -3, 4) is 3 from the lower edge within the plane and 4
    // above it, so 5, and (1, 1, 0) is sqrt(0.5) from the long edge.
    const std::vector<std::pair<float4, float>> cases = {
        {{0.2f, 0.2f, 0, 1}, 0},         {{0.2f, 0.2f, 2, 1}, 2},
        {{0.2f, 0.2f, -2, 1}, 2},        {{2, -1, 0, 1}, std::sqrt(2.0f)}, // past a vertex
        {{0.5f, -3, 0, 1}, 3},           {{0.5f, -3, 4, 1}, 5},
        {{1, 1, 0, 1}, std::sqrt(0.5f)}, {{-3, -4, 0, 1}, 5},
    };
    for (const auto& [point, distance] : cases)
        EXPECT_NEAR(face->getDistance(0, point), distance, 1e-5f) << point.x << " " << point.y;
}

TEST_F(FaceQueries, SolidAngle) {
    const Placed face = PlaceFace({0, 0, -1, 0});
    // From a point on the face it fills half of all directions; from a point in its plane but
    // beside it, none. Far away it is area over squared distance, 0.5 / 1000^2 = 5e-7.
    EXPECT_NEAR(face->getSolidAngle(0, {0.2f, 0.2f, 0, 1}), 2 * M_PI, 1e-5);
    EXPECT_NEAR(face->getSolidAngle(0, {2, 2, 0, 1}), 0, 1e-5);
    EXPECT_NEAR(face->getSolidAngle(0, {0.2f, 0.2f, 1000, 1}), 5e-7, 1e-8);
    // Just above the right-angled corner the face covers a quarter of the half space, 2 * pi / 4.
    EXPECT_NEAR(face->getSolidAngle(0, {0, 0, 1e-4f, 1}), M_PI / 2, 1e-3);
}

TEST_F(FaceQueries, TheSmoothSurfaceLiesAboveAConvexFace) {
    const float third = 1.0f / 3;
    const float4 up(0, 0, 1, 0), middle(third, third, third, 0);
    const Placed convex = PlaceFace({third, third, -1, 0});
    EXPECT_NEAR(convex->getSmoothSurfaceOffset(0, middle, up, false), 0.14f, 0.005f);
    // With the flag set, the convex face gives 0, just as the concave one does below without it.
    EXPECT_EQ(convex->getSmoothSurfaceOffset(0, middle, up, true), 0);
    // The smooth surface passes through the vertices, so the offset vanishes there.
    for (const float4& vertex : {float4(1, 0, 0, 0), float4(0, 1, 0, 0), float4(0, 0, 1, 0)})
        EXPECT_NEAR(convex->getSmoothSurfaceOffset(0, vertex, up, false), 0, 1e-6f);

    const Placed concave = PlaceFace({third, third, 1, 0}, -1);
    EXPECT_EQ(concave->getSmoothSurfaceOffset(0, middle, up, false), 0);
    EXPECT_EQ(Placed(MakeSquare())->getSmoothSurfaceOffset(0, middle, up, false), 0);
}

TEST_F(FaceQueries, ShadingNormalsThatTurnAwayAreCorrected) {
    const float4 weights(0.2f, 0.3f, 0.5f, 0), untouched(7.0f);
    const Placed face = PlaceFace({0, 0, -0.5f, 0});
    // The odd value of 7 shows whether the method wrote anything: while all vertex normals face
    // the direction, the result has to stay as it was.
    float4 normal = untouched;
    face->correctShadingNormal(0, weights, false, {0, 0, 1, 0}, &normal);
    EXPECT_EQ(normal.x, 7);

    // The normal at the second vertex runs along (1, 0, 0.5), so its product with this direction
    // is negative, -1 + 0.05 before normalizing. The other two stay positive.
    const float4 grazing = normalize({-1, 0, 0.1f, 0}); // the second vertex faces away
    face->correctShadingNormal(0, weights, false, grazing, &normal);
    EXPECT_NEAR(length(normal), 1, 1e-5f);
    EXPECT_GT(Dot4(normal, grazing), 0);

    face->correctShadingNormal(0, weights, true, {0, 0, 1, 0}, &normal); // all three do
    // With every vertex normal turned away, the result is at a right angle to the direction.
    EXPECT_NEAR(normal.z, 0, 1e-5f);

    normal = untouched;
    // On the plain square nothing is corrected, even for a direction from behind.
    Placed(MakeSquare())->correctShadingNormal(0, weights, false, {0, 0, -1, 0}, &normal);
    EXPECT_EQ(normal.x, 7);
}

} // namespace
