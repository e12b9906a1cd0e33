// From the client's calls to a picture: one smooth model, placed twice, looks like the two
// ellipsoids that it stands for.
#include <gtest/gtest.h>

#include "../CountingAllocator.h"
#include "../SceneParts.h"
#include "host/images/PngFile.h"
#include "zyn/context/IContext.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/rayquery/TreeWalk.h"
#include "zyn/scene/Scene.h"

namespace {

using namespace ZYN;

constexpr int kWidth = 160, kHeight = 100;

// The unit sphere, whose normals are its positions.
Ref<OwnedMesh> MakeSphere() {
    // Makes 65 rows of 129 vertices and 64 * 128 * 2 = 16384 triangles. The last column repeats
    // the first one's places, so the indices need no wrap-around at the seam.
    constexpr uint32_t kRings = 64, kSides = 128;
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    for (uint32_t ring = 0; ring <= kRings; ++ring)
        for (uint32_t side = 0; side <= kSides; ++side) {
            const float polar = M_PI * ring / kRings, azimuth = 2 * M_PI * side / kSides;
            positions.insert(positions.end(), {std::sin(polar) * std::cos(azimuth), std::cos(polar),
                                               std::sin(polar) * std::sin(azimuth)});
            // The last row and column only close the cells before them and start none of their
            // own.
            if (ring == kRings || side == kSides) continue;
            const uint32_t a = ring * (kSides + 1) + side, b = a + 1, c = a + kSides + 1, d = c + 1;
            // Both triangles wind so that their cross product points outwards. Trace culls back
            // faces, so the other winding would show the far inside of the sphere.
            indices.insert(indices.end(), {a, b, d, a, d, c});
        }
    const Ref<OwnedMesh> sphere(new OwnedMesh(positions, indices));
    // The normals are read from the mesh's own array, since the local `positions` is gone when
    // this returns.
    sphere->setVertexStream(VERTEX_NORMAL, 3, FLOAT, sphere->mPositions.data());
    return sphere;
}

// The huge distance stands for a miss. It loses to a hit when the nearer of two pixels is chosen,
// and two misses compare as equal.
struct Pixel {
    float mfDistance = 1e12f;
    float4 mNormal = float4(0.0f);
};

// The eye is at z = 6 and looks along -z through pixel centres. Both axes are divided by the
// height, which keeps pixels square: x = 0 gives (0.5 - 80) / 100 = -0.795 and y = 0 gives 0.495.
Ray RayThrough(int x, int y) {
    return {
        {0, 0, 6, 1},
        normalize({(x + 0.5f - kWidth / 2) / kHeight, (kHeight / 2 - y - 0.5f) / kHeight, -1, 0})};
}

Pixel Trace(const RayQueryTree& tree, Ray ray) {
    traceTreeClosest<CULL_BACK>(tree, &ray);
    if (!ray.mpHit) return {};
    // The first vertex's weight is what the other two leave of 1.
    const float u = ray.mBarycentric.y, v = ray.mBarycentric.z;
    HitAttributes hit;
    ray.mpHit->mpPreShader->preShade(ray.mpHit->mIndex, {1 - u - v, u, v, 0}, ray.hitPoint(), &hit);
    return {ray.mfTMax, hit.mNormal};
}

// The same from the sphere's equation. `*margin` is how far the ray passes from the outline.
Pixel Solve(const Matrix4& matrix, const Ray& ray, float* margin) {
    const Matrix4 inverse = Inverse(matrix).value();
    const float4 o = TransformPoint(inverse, ray.mOrigin);
    // The direction is not normalized again after the transformation, so that t is still a
    // distance along the world ray and can be compared with mfTMax.
    const float4 d = TransformDirection(inverse, ray.mDirection);
    const float a = Dot3(d, d), b = Dot3(o, d), c = Dot3(o, o) - 1;
    // Divided by a, this is 1 minus the squared distance between the ray's line and the centre, in
    // the sphere's own space. A ray passing at 0.99 gives about 0.0199, which the test skips as
    // too near the outline.
    const float discriminant = b * b - a * c;
    *margin = std::min(*margin, std::fabs(discriminant / a));
    if (discriminant < 0) return {};
    const float t = (-b - std::sqrt(discriminant)) / a;
    float4 normal = o + d * t;
    // The point on the sphere has w = 1; as a direction it must not be moved by the translation.
    normal.w = 0;
    return {t, normalize(TransformDirection(normalMatrix(matrix), normal))};
}

void WritePictures(const std::vector<Pixel>& pixels) {
    std::vector<float> distances, normals;
    for (const Pixel& pixel : pixels) {
        // Near is bright: a distance of 4 gives 0.6, and from 10 on it is black, misses included.
        distances.push_back(std::max(0.0f, 1 - pixel.mfDistance / 10));
        for (int i = 0; i < 3; ++i)
            normals.push_back(0.5f + pixel.mNormal[i] / 2);
    }
    WritePng("PlacedModel-distances.png", kWidth, kHeight, 1, distances.data());
    WritePng("PlacedModel-normals.png", kWidth, kHeight, 3, normals.data());
}

TEST(PlacedModel, LooksLikeTheShapeThatItStandsFor) {
    CountingAllocator memory;
    const Ref<IContext> context = CreateContext(&memory);
    const Ref<IGeometry> sphere = MakeSphere();
    const Ref<IShader> shader(new PlainShader);
    const Ref<IGeometryGroupInst> root = context->createGeometryGroupInst();
    Matrix4 matrices[2];
    for (int i = 0; i < 2; ++i) {
        const Ref<IConstTransformer> place(context->createTransformer("ConstTransformer"));
        place->translate(i ? 1.8f : -1.8f, 0, i ? 0 : -1);
        place->rotate(i ? 30 : -50, 1, 2, 3);
        place->scale(1, i ? 0.4f : 1.5f, 1);
        float rows[16];
        place->getMatrix(rows, true);
        // Solve gets the same matrix that the instance's transformer reports, so both ways of
        // drawing start from one placement.
        matrices[i] = Matrix4::fromArray(rows);

        const Ref<IGeometryInst> instance = context->createGeometryInst();
        instance->setGeometry(sphere);
        instance->setShader(shader);
        instance->setTransformer(place);
        root->addChild(instance);
    }
    const Ref<Scene> scene(context->createScene());
    scene->setRoot(root);
    const RayQueryTree* tree = scene->prepareRayQuery();
    ASSERT_TRUE(tree);

    std::vector<Pixel> pixels;
    int hits = 0, wrong = 0;
    for (int i = 0; i < kWidth * kHeight; ++i) {
        const Ray ray = RayThrough(i % kWidth, i / kWidth);
        pixels.push_back(Trace(*tree, ray));
        // Both calls to Solve lower the same margin, so a pixel near either outline is skipped.
        float margin = 1;
        const Pixel first = Solve(matrices[0], ray, &margin),
                    second = Solve(matrices[1], ray, &margin);
        if (margin < 0.02f) continue; // flat faces make another outline
        const Pixel& expected = first.mfDistance < second.mfDistance ? first : second;
        hits += expected.mfDistance < 1e12f;
        // Asking for "not close" instead of "far" also counts a NaN as wrong.
        wrong += !(std::fabs(pixels[i].mfDistance - expected.mfDistance) < 0.02f &&
                   length(pixels[i].mNormal - expected.mNormal) < 0.01f);
    }
    // Without enough hits, a picture of nothing would pass too.
    EXPECT_GT(hits, 1000);
    EXPECT_EQ(wrong, 0);
    if (HasFailure()) WritePictures(pixels);
}

} // namespace
