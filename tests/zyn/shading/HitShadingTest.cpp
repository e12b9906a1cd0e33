// From a hit to a colour: what the shader gets, and what the ray remembers.
#include <gtest/gtest.h>

#include <bit>

#include "ShadingParts.h"
#include "zyn/geometry/Volume.h"
#include "zyn/ray/FaceFlag.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Primitive.h"
#include "zyn/ray/ShadeHit.h"
#include "zyn/shaders/QuillmereFaceIDShader.h"
#include "zyn/shaders/QuillmereUnshadedColorShader.h"

namespace {

using namespace ZYN;

class Smoke : public Volume {
public:
    float4 sample(const float4&) const override { return float4(0.0f); }
    bool isUnlit() const override { return true; }
};

class BarePrimitive : public Primitive {
public:
    float4 getCentre() const override { return {0, 0, 0, 1}; }
    float4 getBoundsMin() const override { return {0, 0, 0, 1}; }
    float4 getBoundsMax() const override { return {0, 0, 0, 1}; }
    void getSlabMin(float*, const float4*) const override {}
    void getSlabMax(float*, const float4*) const override {}
};

class EmptyPreShader : public PreShader {
public:
    EmptyPreShader() : PreShader(nullptr, nullptr) {}
    void preShade(uint32_t, const float4&, const float4&, HitAttributes*) const override {}
};

TEST(HitShading, AFaceWithoutShaderIsOpaqueGreen) {
    const EmptyPreShader withoutShader;
    RenderContext context;
    BarePrimitive primitive;
    for (const PreShader* preShader :
         {static_cast<const PreShader*>(nullptr), static_cast<const PreShader*>(&withoutShader)}) {
        Ray ray;
        primitive.mpPreShader = preShader;
        ShadeHitPrimitive(primitive, ray, context);
        EXPECT_TRUE(ray.mShaded.isOpaque());
        EXPECT_EQ(ray.mShaded.mColor.x, 0);
        EXPECT_EQ(ray.mShaded.mColor.y, 1);
    }
}

TEST(HitShading, RaysNoteTheVolumesThatTheyEnterAndLeave) {
    LitSquare square(new QuillmereUnshadedColorShader);
    RenderContext& context = square.prepare();
    Ray plain = LitSquare::rayFrom(1);
    EXPECT_TRUE(context.traceAndShade(&plain, kNoSky));
    EXPECT_FALSE(plain.mpEntered || plain.mpLeft);
    EXPECT_FLOAT_EQ(plain.mBarycentric.x + plain.mBarycentric.y + plain.mBarycentric.z, 1);

    square.mpMesh->setUserRef(new Smoke);
    square.prepare();
    for (const RAY_KIND kind : {RAY_SEES, RAY_SHADOW})
        for (const float side : {1.0f, -1.0f}) {
            Ray ray = LitSquare::rayFrom(side);
            ray.setKind(kind);
            ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
            EXPECT_EQ(ray.mpEntered != nullptr, kind == RAY_SEES && side > 0);
            EXPECT_EQ(ray.mpLeft != nullptr, kind == RAY_SEES && side < 0);
        }
}

TEST(HitShading, FaceIDsReachTheRayBitByBit) {
    LitSquare square(new QuillmereFaceIDShader);
    // The last one is a signalling NaN as a float, which arithmetic would change.
    for (const uint32_t id : {16u, 0xFF000007u, 0x00800001u}) {
        const uint32_t ids[] = {id, id};
        square.mpMesh->setFaceStream(FACE_ID, 1, UINT, ids);
        square.mpMesh->touch();
        RenderContext& context = square.prepare();
        Ray ray = LitSquare::rayFrom(1);
        ASSERT_TRUE(context.traceAndShade(&ray, kNoSky));
        EXPECT_EQ(std::bit_cast<uint32_t>(ray.mShaded.mColor.x), id | 0xFF000000);
    }
}

TEST(HitShading, UnshadedColorsAreSeenAsTheyAre) {
    const Ref<QuillmereUnshadedColorShader> shader(new QuillmereUnshadedColorShader);
    HitAttributes hit;
    hit.mColor0 = {0.1f, 0.2f, 0.3f, 0.4f};
    RenderContext context;
    shader->setParameter("ConstantColor", 0.2f, 0.4f, 0.6f, 0.5f);
    EXPECT_EQ(shader->shade(Ray(), hit, context).mColor.y, 0.4f);
    EXPECT_EQ(shader->shade(Ray(), hit, context).mOpacity.z, 0.5f);
    shader->setParameter("UseVertexColor", true);
    EXPECT_EQ(shader->shade(Ray(), hit, context).mColor.y, 0.2f);
    EXPECT_EQ(shader->shade(Ray(), hit, context).mOpacity.z, 0.4f);
}

} // namespace
