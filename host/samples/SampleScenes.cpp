/*
 * Describes small scenes through calls on a Studio: the builders make materials, place shapes, add
 * light and choose a view, and leave the rendering to the caller. A constant table pairs builders
 * with a picture name and a number of passes, and SampleScenes hands that table out.
 * BuildModelScene stands outside the table because it needs the path of a file. Skies, rooms and
 * floor patterns are functions of u and v that Studio::Paint turns into textures. Where a builder
 * sets a plain background, it does so after the studio light, since both write to the same
 * background slots of the scene.
 */
#include "host/samples/SampleScenes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "math/QelVector.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr Color kWhite = {0.85f, 0.85f, 0.83f, 1};
constexpr float kEndless = 4000; // a floor whose edges nobody sees

// Adds the numbers of the column and the row; odd sums are dark. With 128 fields, u = 0.01 and v =
// 0 give int(1.28) + 0 = 1, a dark field. The casts cut towards zero, so u and v must not be
// negative.
bool IsOnDarkField(float u, float v, int fields) { return (int(u * fields) + int(v * fields)) % 2; }

// Goes from a at t = 0 to b at t = 1, alpha included. It doesn't clamp t, so callers have to keep
// it in that range.
Color Mix(const Color& a, const Color& b, float t) {
    Color mixed;
    for (int i = 0; i < 4; i++)
        mixed[i] = a[i] + (b[i] - a[i]) * t;
    return mixed;
}

// A clear afternoon: the sky above, a low sun, sand below.
Color PaintSky(float u, float v) {
    constexpr Color kZenith = {0.16f, 0.3f, 0.62f, 1}, kHorizon = {0.85f, 0.87f, 0.9f, 1};
    constexpr Color kGround = {0.33f, 0.28f, 0.22f, 1}, kSun = {260, 225, 175, 1};
    constexpr float kSunU = 0.88f, kSunV = 0.3f, kSunSize = 0.025f;
    const float height = 1 - 2 * v; // 1 above, 0 at the horizon
    // The root lets the pale horizon give way quickly: at height 0.25 the colour is already half
    // way to the zenith. Below the horizon the ground colour is reached at height -1/12.
    Color color = height > 0 ? Mix(kHorizon, kZenith, std::sqrt(height))
                             : Mix(kHorizon, kGround, std::min(1.0f, -height * 12));
    // Across the image u spans a full turn but v only half a turn, hence the 2, and rows get
    // shorter away from the horizon by the sine. So the sun is round in the sky, though not in the
    // image.
    const float across = (u - kSunU) * 2 * std::sin(kPi * kSunV);
    const float distance = std::hypot(across, v - kSunV);
    // Full sun up to half of kSunSize, then a linear fall to nothing at kSunSize: at three
    // quarters of it the factor is 2 - 1.5 = 0.5.
    return Mix(color, kSun, std::clamp(2 - 2 * distance / kSunSize, 0.0f, 1.0f));
}

// One strong lamp, and a bright room around the scene that leaves no corner black.
void LightAsInAStudio(Studio* studio) {
    studio->AddLamp({-4, 7, 5}, 0.8f, {0.55f, 0.52f, 0.47f, 1});
    const auto room = studio->Paint(256, 128, [](float, float v) {
        return Mix({0.4f, 0.42f, 0.46f, 1}, {0.12f, 0.11f, 0.1f, 1}, v);
    });
    // Passing false leaves the background that the camera sees as it was. A builder that doesn't
    // call SetBackground keeps the one from Studio's constructor, with alpha 0.
    studio->AddSurroundings(room, false);
}

void BuildKnot(Studio* studio) {
    const auto material = studio->MakeMaterial({0.85f, 0.33f, 0.16f, 1});
    material->setParameter("Specular", 1.0f, 1.0f, 1.0f, 1.0f);
    material->setParameter("Shininess", 60.0f);
    // The lowest point of the knot lies 3.42 * 3 / 6 = 1.71 below its origin, so at 1.72 it hovers
    // just above the floor.
    studio->Place(MakeKnot(3), material, {0, 1.72f, 0}, 20);
    studio->Place(MakeFloor(kEndless), studio->MakeMaterial(kWhite));
    LightAsInAStudio(studio);
    // Has to follow LightAsInAStudio, which would otherwise put the room into two of the three
    // background slots again. The light from the room stays.
    studio->SetBackground({0.75f, 0.8f, 0.86f, 1});
    studio->LookFrom({0, 3.4f, 9}, {0, 1.5f, 0}, 28);
}

void BuildSoftShadows(Studio* studio) {
    constexpr Color kColors[] = {{0.8f, 0.25f, 0.2f, 1},
                                 {0.9f, 0.7f, 0.25f, 1},
                                 {0.3f, 0.6f, 0.35f, 1},
                                 {0.25f, 0.45f, 0.75f, 1},
                                 {0.55f, 0.35f, 0.65f, 1}};
    for (int i = 0; i < 5; i++) {
        // Five places from x = -3 to 3, with boxes from 0.8 to 2.6 high. Boxes stand on their
        // origin, but balls have it in their centre and must be raised by their radius.
        const float x = 1.5f * (i - 2), height = 0.8f + 0.45f * i;
        studio->Place(MakeBox({0.6f, height, 0.6f}), studio->MakeMaterial(kColors[i]), {x, 0, 0},
                      15.0f * i);
        studio->Place(MakeBall(0.35f), studio->MakeMaterial(kWhite), {x, 0.35f, 1.5f});
    }
    studio->Place(MakeFloor(kEndless), studio->MakeMaterial(kWhite));
    LightAsInAStudio(studio);
    // A second lamp from behind on the left, weaker and larger than the first, gives the objects
    // another, softer shadow.
    studio->AddLamp({-5, 5, -2}, 1.0f, {0.25f, 0.24f, 0.22f, 1});
    studio->LookFrom({1, 5, 10}, {0, 0.7f, 0}, 30);
}

void BuildGlassBall(Studio* studio) {
    // Black diffuse, so that the ball shows only highlights and what it reflects and lets through.
    const auto glass = studio->MakeMaterial({0, 0, 0, 1});
    glass->setParameter("Transparency", 0.97f, 0.98f, 0.97f, 1.0f);
    glass->setParameter("TrueRefractions", true);
    glass->setParameter("TrueReflections", true);
    glass->setParameter("Reflection", 1.0f, 1.0f, 1.0f, 1.0f);
    glass->setParameter("IOR", 1.5f);
    glass->setParameter("Specular", 1.0f, 1.0f, 1.0f, 1.0f);
    glass->setParameter("Shininess", 120.0f);
    studio->Place(MakeBall(1.2f), glass, {0, 1.25f, 0});

    const auto red = studio->MakeMaterial({0.8f, 0.12f, 0.1f, 1});
    studio->Place(MakeBall(0.5f), red, {-2.2f, 0.5f, -1.8f});
    const auto blue = studio->MakeMaterial({0.1f, 0.25f, 0.7f, 1});
    studio->Place(MakeBox({0.9f, 0.9f, 0.9f}), blue, {2.2f, 0, -2}, 30);

    const auto checker = studio->MakeMaterial(kWhite);
    // The floor is 128 wide and has 128 fields, so a field is one unit wide. It gets 4096 / 128 =
    // 32 texels, and its edges fall between texels.
    checker->setParameter("DiffuseTexture", studio->Paint(4096, 4096, [](float u, float v) {
        return IsOnDarkField(u, v, 128) ? Color{0.07f, 0.08f, 0.1f, 1}
                                        : Color{0.9f, 0.88f, 0.84f, 1};
    }));
    studio->Place(MakeFloor(128), checker);
    LightAsInAStudio(studio);
    studio->SetBackground({0.55f, 0.7f, 0.9f, 1});
    studio->LookFrom({0.6f, 2.6f, 7.5f}, {0, 1.0f, 0}, 30);
}

void BuildUnderTheSky(Studio* studio) {
    const auto sky = studio->Paint(2048, 1024, PaintSky);
    const auto gold = studio->MakeMaterial({0.25f, 0.17f, 0.05f, 1});
    gold->setParameter("Reflection", 0.9f, 0.68f, 0.3f, 1.0f);
    const auto chalk = studio->MakeMaterial(kWhite);
    const auto lacquer = studio->MakeMaterial({0.5f, 0.04f, 0.05f, 1});
    lacquer->setParameter("Reflection", 0.12f, 0.12f, 0.12f, 1.0f);
    const Studio::Material materials[] = {chalk, lacquer, gold};
    for (int i = 0; i < 3; i++) {
        // One sky serves the reflections, the light and the background, so they agree. Chalk gets
        // it too, but its Reflection stays at the zeros from MakeMaterial.
        studio->SetReflectedSurroundings(materials[i], sky);
        materials[i]->setParameter("TrueReflections", true);
        studio->Place(MakeBall(0.95f), materials[i], {2.1f * (i - 1), 0.95f, 0});
    }
    studio->Place(MakeFloor(kEndless), studio->MakeMaterial({0.6f, 0.56f, 0.5f, 1}));
    studio->AddSurroundings(sky, true);
    studio->LookFrom({0, 2.2f, 10}, {0, 0.95f, 0}, 27);
}

void BuildGlowingRoom(Studio* studio) {
    constexpr float kWidth = 5, kHeight = 4, kDepth = 6;
    const auto makeWall = [&](const Color& color) {
        const auto wall = studio->MakeMaterial(color);
        wall->setParameter("Diffuse Inter-reflection", true);
        return wall;
    };
    const auto white = makeWall(kWhite);
    // One cell is enough for a flat wall. The order in which u and v run decides which side is the
    // front, as MakeSurface takes the normal from their cross product.
    const auto place = [&](const Studio::Material& material, const Surface& surface) {
        studio->Place(MakeSurface(surface, 1, 1), material);
    };
    const float x = kWidth / 2, z = kDepth / 2;
    // Here u runs towards -x, unlike in the ceiling below. With v towards +z this turns the
    // floor's front up and the ceiling's down, both into the room. The side walls run u in
    // opposite directions along z for the same reason. There is no wall at +z, where the camera
    // looks in.
    place(white, [&](float u, float v) { return QelVector3{x - kWidth * u, 0, kDepth * v - z}; });
    place(white, [&](float u, float v) {
        return QelVector3{kWidth * u - x, kHeight, kDepth * v - z};
    });
    place(white, [&](float u, float v) { return QelVector3{kWidth * u - x, kHeight * v, -z}; });
    place(makeWall({0.75f, 0.16f, 0.12f, 1}), [&](float u, float v) {
        return QelVector3{-x, kHeight * v, z - kDepth * u};
    });
    place(makeWall({0.15f, 0.5f, 0.2f, 1}), [&](float u, float v) {
        return QelVector3{x, kHeight * v, kDepth * u - z};
    });

    const auto panel = studio->MakeMaterial({0, 0, 0, 1});
    panel->setParameter("Emissive", 9.0f, 8.2f, 7.0f, 1.0f);
    // Runs like the ceiling and so faces down. It hangs 0.02 lower because two surfaces at the
    // same height would compete for the same rays.
    place(panel, [&](float u, float v) {
        return QelVector3{1.8f * (u - 0.5f), kHeight - 0.02f, 1.8f * (v - 0.5f)};
    });
    studio->Place(MakeBox({1.2f, 2.2f, 1.2f}), white, {-0.9f, 0, -0.9f}, 20);
    studio->Place(MakeBall(0.7f), white, {1, 0.7f, 0.6f});
    studio->AddGlowingSurfaces();
    // The panel's own light isn't thrown back by the walls. This is.
    studio->AddLamp({0, kHeight - 0.8f, 0}, 0.6f, {0.45f, 0.41f, 0.35f, 1});
    studio->LookFrom({0, 2, 9.5f}, {0, 2, 0}, 34);
}

void BuildShadowCatcher(Studio* studio) {
    const auto material = studio->MakeMaterial({0.2f, 0.45f, 0.75f, 1});
    material->setParameter("Specular", 0.6f, 0.6f, 0.6f, 1.0f);
    material->setParameter("Shininess", 50.0f);
    studio->Place(MakeKnot(2.6f), material, {0, 1.5f, 0}, -25);
    // No SetBackground follows, so the camera's background keeps alpha 0 around the knot and its
    // shadow.
    studio->PlaceShadowCatcher(MakeFloor(kEndless), studio->MakeMaterial({0, 0, 0, 1}));
    LightAsInAStudio(studio);
    studio->LookFrom({0, 4.5f, 8.5f}, {0, 1.1f, 0}, 28);
}

constexpr SampleScene kScenes[] = {
    {"model", BuildKnot, 64},
    {"soft-shadows", BuildSoftShadows, 64},
    {"glass-ball", BuildGlassBall, 64},
    {"under-the-sky", BuildUnderTheSky, 128},
    {"glowing-panel", BuildGlowingRoom, 128},
    {"shadow-catcher", BuildShadowCatcher, 64},
};

} // namespace

// The table has static storage, so the span stays valid for the whole run.
std::span<const SampleScene> SampleScenes() { return kScenes; }

void BuildModelScene(const std::string& path, Studio* studio) {
    Shape model = LoadShape(path, 3);
    // Starting from 0 is enough because LoadShape puts the model on height 0. This has to come
    // before the shape is moved into Place.
    float height = 0;
    for (const QelVector3& p : model.positions)
        height = std::max(height, p.y);

    const auto material = studio->MakeMaterial({0.85f, 0.8f, 0.74f, 1});
    material->setParameter("Specular", 0.35f, 0.35f, 0.35f, 1.0f);
    material->setParameter("Shininess", 40.0f);
    studio->Place(std::move(model), material);
    studio->Place(MakeFloor(kEndless), studio->MakeMaterial(kWhite));
    LightAsInAStudio(studio);
    studio->SetBackground({0.75f, 0.8f, 0.86f, 1});
    // The camera aims at half the height, from 2 above it: a model 3 high is seen from height 3.5.
    const float middle = height / 2;
    studio->LookFrom({2, middle + 2, 9}, {0, middle, 0}, 28);
}
