// The ray tracer's own clients and the engine's hosts describe a scene in different words. The same
// scene must come out as the same picture.
#include <gtest/gtest.h>

#include <cmath>

#include "host/images/PngFile.h"
#include "host/samples/Studio.h"
#include "scene/material/QelMaterials.h"
#include "tests/raytrace/HostStage.h"

namespace {

constexpr int kWidth = 96, kHeight = 64, kPasses = 32;

class SceneTwice {
public:
    // A material for the surfaces that follow.
    QelMaterial& Use(const QelVector3& color) {
        // The caller may go on changing the material through the returned reference, but must do
        // so before Add, which copies the values into a material for the studio.
        fMaterial = &fStage.AddMaterial(color);
        // Surfaces have no highlights unless a test asks for them.
        fMaterial->specular = {0, 0, 0};
        ++fMaterials;
        return *fMaterial;
    }

    // Needs a material from Use first. The stage ties the map to that material, while the studio's
    // texture waits in fTexture for the next surface.
    void Paint(const HostStage::Painting& painting) {
        fStage.AddMap(fMaterial, QelDiffuseMap, 128, 128, painting);
        // The host's images begin at the top, texture coordinates at the bottom.
        fTexture = fStudio.Paint(128, 128,
                                 ForStudio([=](float u, float v) { return painting(u, 1 - v); }));
    }

    // Both sides get the same function and the same divisions, so their shapes agree. The stage
    // finds the material by its index, the latest being fMaterials - 1; the studio gets a new
    // material for each surface.
    void Add(const Surface& surface, int across, int up) {
        fStage.AddSurface(surface, across, up, fMaterials - 1);
        fStudio.Place(MakeSurface(surface, across, up), MaterialForStudio());
    }
    void AddBall(const QelVector3& centre, float radius) {
        const auto ball = [=](float u, float v) {
            // u runs once around the vertical axis and v from the lower pole to the upper one. At
            // u = 0 and v = 0.5 the point lies straight towards positive z, at the distance of the
            // radius.
            const float around = 2 * float(M_PI) * u, up = float(M_PI) * (v - 0.5f);
            return QelVector3{centre.x + radius * std::cos(up) * std::sin(around),
                              centre.y + radius * std::sin(up),
                              centre.z + radius * std::cos(up) * std::cos(around)};
        };
        Add(ball, 48, 24);
    }
    void AddFloor(float size) {
        // Centred on the origin at height 0. With a size of 8, x runs from -4 to 4 while z runs
        // from 4 to -4.
        const auto floor = [=](float u, float v) {
            return QelVector3{(u - 0.5f) * size, 0, (0.5f - v) * size};
        };
        Add(floor, 1, 1);
    }

    void AddLamp(const QelVector3& place, float radius, float brightness) {
        constexpr float kRadiusPerSoftness = 1 / 50.0f; // in a scene of this size:
        // Softness is relative to the size of the scene, so the box is set to a length of 1 along
        // x to fix the scale. A radius of 0.8 then becomes a softness of 40.
        fStage.state->initialBoundingBox = {0, 1, 0, 0, 0, 0, 0, 0, 0};
        QelLight& lamp = fStage.AddLight(kQelLightPoint, place, {0, 0, 0});
        lamp.intensity = brightness;
        lamp.softness = radius / kRadiusPerSoftness;
        fStudio.AddLamp(place, radius, {brightness, brightness, brightness, 1});
    }
    void AddSky(const HostStage::Painting& painting) {
        fStage.AddSurroundings(256, 128, painting);
        // The surroundings take up a material index in the stage as well. Without this step,
        // surfaces added later would refer to the material before their own.
        ++fMaterials;
        fStage.state->backgroundFromIBL = 1;
        fStudio.AddSurroundings(fStudio.Paint(256, 128, ForStudio(painting)), true);
    }

    // Small fields of the pictures are compared: single pixels have noise.
    void Compare(const std::string& name) {
        constexpr QelVector3 kEye = {0.5f, 2.5f, 8}, kAt = {0, 0.8f, 0};
        constexpr float kFieldOfView = 30;
        fStage.LookFrom(kEye, kAt, kFieldOfView);
        fStudio.LookFrom(kEye, kAt, kFieldOfView);
        // Comes after all surfaces have been placed and before the photograph, so that glowing
        // ones can light the scene.
        fStudio.AddGlowingSurfaces();
        QelRayTracer tracer;
        ASSERT_EQ(fStage.Render(&tracer, kPasses).status, QelRaytraceResult::Done);
        const std::vector<float> studio = fStudio.Photograph(kWidth, kHeight, kPasses);
        // Both pictures are written before the comparison, so they are there to look at when it
        // fails.
        fStage.Save("same-scene-" + name + "-host.png");
        WritePng("same-scene-" + name + "-client.png", kWidth, kHeight, 4, studio.data());

        // Must divide the width and the height. Here it gives 12 by 8 fields of 64 pixels.
        constexpr int kField = 8;
        for (int y = 0; y < kHeight; y += kField) {
            for (int x = 0; x < kWidth; x += kField) {
                // The differences keep their signs, so noise in both directions cancels out, while
                // a field that is brighter as a whole does not.
                float difference[4] = {};
                for (int i = 0; i < kField * kField; ++i) {
                    // Steps through the field row by row: i = 19 is column x + 3 and row y + 2.
                    const int column = x + i % kField, row = y + i / kField;
                    const HostStage::Pixel pixel = fStage.At(column, row);
                    const int host[] = {pixel.red, pixel.green, pixel.blue, pixel.alpha};
                    for (int channel = 0; channel < 4; ++channel)
                        difference[channel] +=
                            float(host[channel]) -
                            255 * std::clamp(studio[4 * (row * kWidth + column) + channel], 0.0f,
                                             1.0f);
                }
                // The mean of a field may be off by 8 of 255 steps in any channel, alpha included.
                for (const float sum : difference)
                    EXPECT_NEAR(sum / (kField * kField), 0, 8) << name << " " << x << " " << y;
            }
        }
    }

private:
    static Painting ForStudio(const HostStage::Painting& painting) {
        // Captures the painting by value, because the returned function may be called after the
        // argument is gone.
        return [painting](float u, float v) {
            const QelVector4 color = painting(u, v);
            return Color{color.x, color.y, color.z, color.w};
        };
    }

    // Translates the current stage material into the studio's parameters. It reads the values at
    // the moment of the call, and it uses up the waiting texture.
    Studio::Material MaterialForStudio() {
        const QelMaterial& from = *fMaterial;
        const auto made = fStudio.MakeMaterial({from.diffuse.x, from.diffuse.y, from.diffuse.z, 1});
        // Gives all four components the same value, for quantities that are one number in the
        // stage's material but a colour in the studio's.
        const auto setAll = [&](const char* name, float value) {
            made->setParameter(name, value, value, value, value);
        };
        setAll("Reflection", from.reflection);
        setAll("Transparency", from.transparency);
        made->setParameter("Specular", from.specular.x, from.specular.y, from.specular.z, 1.0f);
        made->setParameter("Emissive", from.emissive.x, from.emissive.y, from.emissive.z, 1.0f);
        // The two sides measure shininess on different scales; handing the number over as it is
        // would give highlights of different sizes.
        made->setParameter("Shininess", QelShininessToSpecularExponent(from.shininess));
        made->setParameter("IOR", from.ior);
        for (const char* name : {"TrueReflections", "TrueRefractions", "Diffuse Inter-reflection"})
            made->setParameter(name, true);
        if (fTexture) made->setParameter("DiffuseTexture", fTexture);
        // Otherwise the texture would also land on the surfaces of later materials.
        fTexture = nullptr;
        return made;
    }

    Studio fStudio;
    HostStage fStage{kWidth, kHeight};
    QelMaterial* fMaterial = nullptr;
    // How many material indices the stage has given out, the one for the sky included.
    int fMaterials = 0;
    ZYN::Ref<ZYN::ITexture2D> fTexture;
};

// Three scenes, each lit in one way: by a lamp, by the sky and by a glowing surface. Each has its
// own SceneTwice, since lights, surfaces and material indices add up within one.
TEST(SameScene, LookedAtTwice) {
    {
        SceneTwice scene;
        scene.AddLamp({-4, 6, 4}, 0.8f, 0.9f);
        scene.Use({1, 1, 1});
        scene.Paint([](float u, float v) { return QelVector4{u, v, 0.3f, 1}; });
        scene.AddFloor(8);
        scene.Use({0.8f, 0.3f, 0.2f}).specular = {0.5f, 0.5f, 0.5f};
        scene.AddBall({-1.2f, 0.8f, 0}, 0.8f);
        scene.Use({0.1f, 0.1f, 0.1f}).reflection = 0.8f;
        scene.AddBall({0.8f, 1, -1}, 1);
        QelMaterial& glass = scene.Use({0, 0, 0});
        glass.transparency = 1;
        glass.ior = 1.5f;
        scene.AddBall({0.6f, 0.5f, 1.5f}, 0.5f);
        scene.Compare("lamp");
    }
    {
        SceneTwice scene;
        // Red and green follow the cosine and sine of the direction and blue follows the height,
        // so no two directions around look alike. A sky that is turned or mirrored on one side
        // would show up.
        scene.AddSky([](float u, float v) {
            return QelVector4{0.5f + 0.4f * std::cos(2 * float(M_PI) * u),
                              0.5f + 0.4f * std::sin(2 * float(M_PI) * u), 1 - v, 1};
        });
        scene.Use({0.7f, 0.7f, 0.7f});
        scene.AddFloor(5);
        scene.AddBall({-1, 0.9f, 0}, 0.9f);
        scene.Use({0, 0, 0}).reflection = 0.9f;
        scene.AddBall({1, 0.9f, 0}, 0.9f);
        scene.Compare("sky");
    }
    {
        SceneTwice scene;
        scene.Use({0.8f, 0.8f, 0.8f});
        scene.AddFloor(6);
        scene.AddBall({0.5f, 0.8f, 0}, 0.8f);
        // Brighter than 1, as this surface is the sole light of the scene.
        scene.Use({0, 0, 0}).emissive = {3, 2, 1};
        // An upright square at x = -1.8, from 0 to 2 in height and from 1 to -1 in z.
        scene.Add([](float u, float v) { return QelVector3{-1.8f, 2 * v, 1 - 2 * u}; }, 1, 1);
        scene.Compare("glow");
    }
}

} // namespace
