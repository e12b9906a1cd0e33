#include "gl/surface/QelCgSurfaceShader.h"

#include <algorithm>
#include <cmath>

#include "gl/surface/QelSurfaceShaderTest.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/surface/SurfaceStudio.h"

namespace {

constexpr float kAmbient = 0.1f;

float4 Unit(const float4& v) { return v * (1 / std::sqrt(Dot3(v, v))); }

float SmoothStep(float low, float high, float x) {
    const float t = std::clamp((x - low) / (high - low), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// What the ray tracer makes of a point of the ball.
float4 TracedColor(const float4& point, const QelMaterial& material,
                   const QelGLCachedLight& cached) {
    const QelLight& light = cached.light;
    const float4 place(light.position.x, light.position.y, light.position.z, 0);
    const float4 axis = place - float4(light.target.x, light.target.y, light.target.z, 0);
    const float4 way = light.type == kQelLightInfinite ? axis : place - point;
    const float4 toLight = Unit(way);
    float strength = 1;
    if (light.attenuationOn && light.attenuationOuter > 0)
        strength = 1 - SmoothStep(light.attenuationInner, light.attenuationOuter,
                                  std::sqrt(Dot3(way, way)));
    if (light.type == kQelLightSpot) {
        constexpr float kHalfDegree = float(M_PI) / 360;
        const float cosine = Dot3(Unit(axis), toLight);
        const float outer = std::cos(light.falloff * kHalfDegree);
        const float phase = 2 * outer * std::pow(std::acos(cosine) / outer, light.spotExponent);
        if (light.spotExponentOn)
            strength *= phase < M_PI / 2 ? std::cos(phase) : 0;
        else
            strength *= SmoothStep(outer, std::cos(light.hotspot * kHalfDegree), cosine);
    }
    const float cosine = std::max(Dot3(point, toLight), 0.0f);
    const float4 halfway = Unit(toLight + float4(0, 0, 1, 0));
    const float exponent = QelShininessToSpecularExponent(material.shininess);
    const float highlight =
        cosine > 0 ? std::pow(std::max(Dot3(point, halfway), 0.0f), exponent) : 0;
    float4 color;
    for (int i = 0; i < 3; ++i)
        color[i] = material.diffuse[i] * kAmbient +
                   light.color[i] * strength *
                       (material.diffuse[i] * cosine + material.specular[i] * highlight);
    color.w = 1 - material.transparency;
    return Min(color, float4(1.0f));
}

std::vector<QelGLCachedLight> SomeLights() {
    const QelVector3 place = {-2, 2, 3}, target = {0, 0, 0};
    const auto plain = [](QelLight&) {};
    const auto fading = [](QelLight& light) {
        light.attenuationOn = 1;
        light.attenuationInner = 2.5f;
        light.attenuationOuter = 4.5f;
    };
    const auto narrow = [](QelLight& light) {
        light.hotspot = 10;
        light.falloff = 25;
    };
    const auto withoutRange = [](QelLight& light) { light.attenuationOn = 1; };
    const auto aimedBeside = [](QelLight& light) {
        light.falloff = 160;
        light.spotExponentOn = 1;
        light.spotExponent = 2;
    };
    return {MakeLight(kQelLightInfinite, place, target, plain),
            MakeLight(kQelLightPoint, place, target, plain),
            MakeLight(kQelLightPoint, place, target, fading),
            MakeLight(kQelLightPoint, place, target, withoutRange),
            MakeLight(kQelLightSpot, place, {2.4f, 2.5f, 0}, aimedBeside),
            MakeLight(kQelLightSpot, place, target, narrow)};
}

} // namespace

TEST(SurfaceShader, LightsABallLikeTheRayTracer) {
    Canvas canvas;
    QelMaterial material = MakeMaterial({0.6f, 0.4f, 0.2f});
    material.transparency = 0.25f;
    for (const bool useCg : {false, true})
        for (const QelGLCachedLight& light : SomeLights()) {
            const auto shader = QelCgSurfaceShader::Generate(ServeShaderFile, KeyFor(light), useCg);
            ASSERT_TRUE(shader);
            ShowBall(*shader);
            QelMaterialLook look;
            look.ambientLight = {kAmbient, kAmbient, kAmbient};
            shader->SetMaterial(material, look);
            shader->SetLights({&light, 1}, {});
            DrawBall(canvas, *shader);
            for (float x = -0.8f; x < 0.9f; x += 0.2f)
                for (float y = -0.5f; y < 0.6f; y += 0.25f) {
                    const float4 point(x, y, std::sqrt(1 - x * x - y * y), 0);
                    const float4 wanted = TracedColor(point, material, light);
                    const float4 seen =
                        canvas.At(0.5f + kBallRadius * x / 2, 0.5f + kBallRadius * y / 2);
                    for (int i = 0; i < 4; ++i)
                        EXPECT_NEAR(seen[i], wanted[i], 0.03f)
                            << "light " << light.light.type << " at " << x << ", " << y;
                }
            if (HasFailure()) return canvas.Save("LightsABallLikeTheRayTracer.png");
        }
}

TEST(SurfaceShader, TakesEveryValueInItsLargestVariant) {
    const TemporaryHome home;
    const Canvas canvas;
    const LogCapture log;
    QelShaderKey key;
    key.lightCount = 3;
    key.lights = {1, 1, 1, true, true};
    key.volumeBumpNoise = key.bump2 = true;
    key.maps.fill(true);
    for (const bool useCg : {false, true}) {
        const auto shader = QelCgSurfaceShader::Generate(ServeShaderFile, key, useCg);
        ASSERT_TRUE(shader);
        shader->SetTransforms({});
        shader->SetView({});
        shader->SetMaterial(MakeMaterial({1, 1, 1}), {});
        shader->SetLights(SomeLights(), {});
        shader->SetSky({});
        shader->SetBackdrop({});
        shader->SetMirror({});
        for (int slot = 0; slot < kMax3DMapTypes; ++slot)
            shader->SetMap(static_cast<QelMapType>(slot), kQelGLNoObject, QelSSEMatrix::Identity());
        shader->SetBump(1, 1, 1);
        shader->SetPrintedBump(0.5f, 0.5f, -1, 1);
        shader->SetVolumeNoise(kQelGLNoObject, {});
        shader->SetShadowOpacity(1);
        shader->SetPaintSizes({1, 1}, {1, 1}, 1, 0);
        shader->SetBumpPreview(true, true);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
    }
    EXPECT_EQ(log.Text().find("GL ERROR"), std::string::npos) << log.Text();
}

TEST(SurfaceShader, StartsOnlyWithTheHostsTexts) {
    const Canvas canvas;
    EXPECT_TRUE(QelSurfaceShadersWork(ServeShaderFile, false));
    EXPECT_TRUE(QelSurfaceShadersWork(ServeShaderFile, true));
    EXPECT_FALSE(QelSurfaceShadersWork(nullptr, false));
    const auto withoutFragments = [](const char* name, void* buffer, uint32_t size) {
        const bool served = std::string(name).find("fragment") == std::string::npos;
        return served ? ServeShaderFile(name, buffer, size) : int16_t(-1);
    };
    EXPECT_FALSE(QelSurfaceShadersWork(withoutFragments, false));
}
