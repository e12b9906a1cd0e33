// Hosts that serve surface programs of their own. These know only the common names of parameters,
// add up light plainly and compare depths plainly, in GLSL and in Cg.
#include <cmath>
#include <cstring>
#include <string>
#include <vector>

#include "editing/operations/QelGroundPlaneMesh.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"
#include "tests/engine/EngineStage.h"

namespace {

// A program is put together as dialect, macros, kCommon and the entry functions, in this order.
// The dialect holds all that differs between the two languages, so it has to come first: kCommon
// stops with an error when SUN_REACH_UNIT is not defined. In GLSL all lights read one sampler, so
// MAP_OF drops its argument.
constexpr char kGLSLDialect[] = R"(
#define TIMES(m, v) ((m) * (v))
#define MAP_OF(light) gShadowMap
#define SUN_REACH_UNIT 1.0
uniform sampler2D gShadowMap;
)";
// Lets Cg read kCommon, which is written with the type names of GLSL. Matrices are multiplied with
// mul here, hence TIMES. Each light brings its own shadowMap, which SHADOW_MAP puts into the
// structs. The reach in shadowFactor.z is counted in another unit than in GLSL, so a test divides
// by SUN_REACH_UNIT before it compares.
constexpr char kCgDialect[] = R"(
#define vec2 float2
#define vec3 float3
#define vec4 float4
#define mat4 float4x4
#define texture2D tex2D
#define TIMES(m, v) mul(m, v)
#define MAP_OF(light) light.shadowMap
#define SUN_REACH_UNIT 512.0
)";

constexpr char kCommon[] = R"(
#ifndef SUN_REACH_UNIT
#error no dialect
#endif
struct Material { vec4 Kd; float reflectivity; };
uniform Material material;
uniform vec4 environmentColor, unscaledIBLColor, refraction_flag;
uniform mat4 iEyeToWorldMatrix, refractionTransformationMatrix, background_texture_matrix;
uniform mat4 sphericalHarmonicsTransformationMatrix, sphericalHarmonicMatrixRed;
uniform sampler2D background_texture;
uniform vec2 textureSize;
uniform vec4 iGlobalAmbientColor, groundPlaneWorldEquation;
uniform mat4 worldToUV;

struct InfiniteLight {
    vec4 position, diffuse, specular, shadowFactor;
    mat4 worldToShadowMapMatrix, shadowMapToWorldMatrix;
    mat4 localShadowBufferToGlobalShadowBufferUVTransformationMatrix;
    SHADOW_MAP
};
struct PointLight {
    vec4 position, diffuse, shadowFactor;
    mat4 worldToShadowMapMatrix[6];
    mat4 localShadowBufferToGlobalShadowBufferUVTransformationMatrix[6];
    SHADOW_MAP
};
#if NUMBER_OF_ACTIVE_INFINITE_LIGHTS > 0
uniform InfiniteLight infiniteLights[NUMBER_OF_ACTIVE_INFINITE_LIGHTS];
#endif
#if NUMBER_OF_ACTIVE_POINT_LIGHTS > 0
uniform PointLight pointLights[NUMBER_OF_ACTIVE_POINT_LIGHTS];
#endif

vec3 onMap(mat4 toMap, vec3 place) {
    vec4 clip = TIMES(toMap, vec4(place, 1.0));
    return clip.xyz / clip.w * 0.5 + vec3(0.5, 0.5, 0.5);
}

// 0 where something stands before the place.
float openShare(vec4 shadowFactor, float seen, float depth) {
    return shadowFactor.w > 0.0 && seen < depth ? 0.0 : 1.0;
}
vec2 inAtlas(mat4 toAtlas, vec3 place) { return TIMES(toAtlas, vec4(place.xy, 0.0, 1.0)).xy; }

int cubeFace(vec3 way) {
    vec3 size = abs(way);
    if (size.z >= size.x && size.z >= size.y) return way.z < 0.0 ? 0 : 1;
    if (size.x >= size.y) return way.x < 0.0 ? 2 : 3;
    return way.y > 0.0 ? 4 : 5;
}

vec3 lightOf(InfiniteLight light, vec3 place, vec3 normal) {
    vec3 seen = onMap(light.worldToShadowMapMatrix, place);
    vec2 uv = inAtlas(light.localShadowBufferToGlobalShadowBufferUVTransformationMatrix, seen);
    return light.diffuse.rgb * max(dot(normal, normalize(light.position.xyz)), 0.0) *
           openShare(light.shadowFactor, texture2D(MAP_OF(light), uv).r, seen.z);
}

vec3 lightOf(PointLight light, vec3 place, vec3 normal) {
    vec3 way = place - light.position.xyz;
    int face = cubeFace(way);
    vec3 seen = onMap(light.worldToShadowMapMatrix[face], place);
    vec2 uv =
        inAtlas(light.localShadowBufferToGlobalShadowBufferUVTransformationMatrix[face], seen);
    return light.diffuse.rgb * max(dot(normal, normalize(-way)), 0.0) *
           openShare(light.shadowFactor, texture2D(MAP_OF(light), uv).r, seen.z);
}

vec3 lit(vec3 place, vec3 normal, vec3 eyeNormal) {
    vec4 n = vec4(TIMES(sphericalHarmonicsTransformationMatrix, vec4(eyeNormal, 0.0)).xyz, 1.0);
    float sky = max(dot(n, TIMES(sphericalHarmonicMatrixRed, n)), 0.0);
    vec3 light = vec3(sky, sky, sky);
#if NUMBER_OF_ACTIVE_INFINITE_LIGHTS > 0
    for (int i = 0; i < NUMBER_OF_ACTIVE_INFINITE_LIGHTS; ++i)
        light += lightOf(infiniteLights[i], place, normal);
#endif
#if NUMBER_OF_ACTIVE_POINT_LIGHTS > 0
    for (int k = 0; k < NUMBER_OF_ACTIVE_POINT_LIGHTS; ++k)
        light += lightOf(pointLights[k], place, normal);
#endif
    return light * material.Kd.rgb;
}

#if NUMBER_OF_ACTIVE_INFINITE_LIGHTS > 0
float valueOf(InfiniteLight sun, InfiniteLight last) { return VALUE; }
#endif

vec4 shade(vec3 eyePlace, vec3 eyeNormal) {
    vec3 place = TIMES(iEyeToWorldMatrix, vec4(eyePlace, 1.0)).xyz;
    vec3 normal = normalize(TIMES(iEyeToWorldMatrix, vec4(eyeNormal, 0.0)).xyz);
    return vec4(SHOWN, 1.0);
}
)";

// This text is served alone, without dialect and kCommon, so it can't use TIMES. Normals go in
// with w = 0, so that no translation moves them. The names of the varyings must be the same as in
// kGLSLFragment, or the two won't link.
constexpr char kGLSLVertex[] = R"(
uniform mat4 modelViewProj, modelView, modelViewIT;
varying vec3 eyePlace, eyeNormal;
void main() {
    gl_Position = modelViewProj * gl_Vertex;
    eyePlace = (modelView * gl_Vertex).xyz;
    eyeNormal = (modelViewIT * vec4(gl_Normal, 0.0)).xyz;
})";
// Follows kCommon, which defines shade. Normals are normalized again because interpolation between
// vertices shortens them.
constexpr char kGLSLFragment[] = R"(
varying vec3 eyePlace, eyeNormal;
void main() { gl_FragColor = shade(eyePlace, normalize(eyeNormal)); }
)";
// Entries for vertices and fragments share one text. TEXCOORD1 and TEXCOORD2 join what vertMain
// writes to what the others read, so both sides must change together. shadowCasterMain drops a
// fragment where the noise exceeds the opacity: with Kd.a = 0.5 and meshShadowOpacity.x = 1, noise
// of 0.7 leaves a hole and noise of 0.3 throws shadow.
constexpr char kCgEntries[] = R"(
uniform float4x4 modelViewProj, modelView, modelViewIT;
void vertMain(float4 vertex : POSITION, float3 normal : NORMAL, out float4 clip : POSITION,
              out float3 eyePlace : TEXCOORD1, out float3 eyeNormal : TEXCOORD2) {
    clip = mul(modelViewProj, vertex);
    eyePlace = mul(modelView, vertex).xyz;
    eyeNormal = mul(modelViewIT, float4(normal, 0.0)).xyz;
}
float4 fragMain(float3 eyePlace : TEXCOORD1, float3 eyeNormal : TEXCOORD2) : COLOR {
    return shade(eyePlace, normalize(eyeNormal));
}
float4 shadowCatcherFragMain(float3 eyePlace : TEXCOORD1, float3 eyeNormal : TEXCOORD2) : COLOR {
    return shade(eyePlace, normalize(eyeNormal));
}
// Glass throws a shadow with holes.
uniform sampler2D noiseTexture;
uniform float4 meshShadowOpacity;
float4 shadowCasterMain(float3 eyePlace : TEXCOORD1) : COLOR {
    if (tex2D(noiseTexture, eyePlace.xy * 0.1).r > material.Kd.a * meshShadowOpacity.x) discard;
    return float4(0, 0, 0, 1);
}
)";

// Both are global because the engine is handed a plain function, which can carry no state of its
// own. They are read when a text is served, so they must be set before the picture is rendered.
std::string gShown;         // what the programs make of a surface: an expression for its colour
std::string gValue = "0.0"; // and for a number of its lights

// The engine reads all texts anew when it gets another function.
template <int kTurn>
int16_t ServeOwnPrograms(const char* name, void* buffer, uint32_t size) {
    // kTurn is not used in the body. It only makes two functions with different addresses, between
    // which Show can switch.
    const std::string file = name;
    // The expressions become macros, so they may name variables that exist only where kCommon
    // expands them. They must stay on one line. VALUE has to compile in each program with an
    // infinite light, even if a test shows something else, which is why gValue starts as a number.
    const std::string common =
        "\n#define SHOWN " + gShown + "\n#define VALUE " + gValue + "\n" + kCommon;
    // SHADOW_MAP is a member of the light structs in Cg and empty in GLSL, where gShadowMap is
    // declared once by the dialect. Both fragment files of GLSL get the same text. Files with
    // other names, among them those that the GLSL case needs for casting shadows, come from
    // ServeShaderFile.
    std::string text;
    if (file == "surface_shaders.cg")
        text = std::string(kCgDialect) + "#define SHADOW_MAP sampler2D shadowMap;\n" + common +
               kCgEntries;
    else if (file == "surface_shader_fragment.glsl" || file == "isc_shader_fragment.glsl")
        text = std::string(kGLSLDialect) + "#define SHADOW_MAP\n" + common + kGLSLFragment;
    else if (file == "surface_shader_vertex.glsl")
        text = kGLSLVertex;
    else if (file == "shared_glsl_functions.glsl")
        text = "\n";
    else
        return ServeShaderFile(name, buffer, size);
    // The terminating zero needs room too: a text of 10 characters fits into a buffer of 11, not
    // of 10.
    if (text.size() >= size) return -1;
    std::memcpy(buffer, text.c_str(), text.size() + 1);
    return 0;
}

constexpr int kWidth = 96, kHeight = 64;
constexpr float kSoftness = 20, kReflection = 0.3f;
// Three different numbers, so that a test notices channels that were swapped.
constexpr QelVector3 kSkyColor = {0.2f, 0.4f, 0.6f};

// A ball before a wall.
class HostStageWithPrograms : public EngineStage {
public:
    explicit HostStageWithPrograms(bool useCg) : EngineStage(kWidth, kHeight) {
        AddMaterial({1, 1, 1}).reflection = kReflection;
        // The wall lies at z = -2 and reaches from (-6, -6) at u = v = 0 to (6, 6) at u = v = 1.
        AddSurface(
            [](float u, float v) {
                return QelVector3{12 * u - 6, 12 * v - 6, -2};
            },
            1, 1, 1);
        Measure();
        DrawWithGL();
        // Set for Cg only. For GLSL the field keeps what the stage put there.
        constexpr int kCgSurfaces = -2;
        if (useCg) RenderState().surfaceShaderGeneration = kCgSurfaces;
        Settings().render_shadows = 1;
    }

    // Returns the corner of the picture, where the wall is.
    Pixel Show(const std::string& expression) {
        // The expression has to be in place before Render, as the texts are built from it. Turning
        // fTurn changes the address of the provider at each call, first to ServeOwnPrograms<1>,
        // then to <0> and so on; with the same address the engine would go on with the programs of
        // the expression before.
        gShown = expression;
        fTurn = !fTurn;
        RenderState().shaderProviderFunction = fTurn ? ServeOwnPrograms<1> : ServeOwnPrograms<0>;
        EXPECT_EQ(Render(), QEL_ERROR_NONE);
        return At(3, 3);
    }

private:
    bool fTurn = false;
};

} // namespace

TEST(HostPrograms, GetWhatTheNamesOfTheirParametersPromise) {
    // These are the parameters of valueOf in kCommon: the first infinite light and the last one.
    // Once there is a light of the sky, the last is one that must reach the host without colour.
    const std::string sun = "sun.", skysSun = "last.";
    const std::string place = "vec4(0.3, 0.2, 0.5, 1.0)";
    // Left open on purpose: whoever appends a vector closes the parenthesis. The two values that
    // go to the world and back close a second one, for the outer TIMES.
    const std::string toWorld = "TIMES(" + sun + "shadowMapToWorldMatrix, ";
    struct Value {
        std::string name;
        float wanted;
    };
    // Colours arrive multiplied by the intensity: 0.5 * 1.5 = 0.75 for the sun's red, 0.4 * 1.5 =
    // 0.6 for the green of environmentColor, while unscaledIBLColor keeps 0.6 for blue as it was
    // set. The reach of the soft shadow is measured in the world, tan(0.9 * 20°) or about 0.325. A
    // place that goes to the world and back keeps its x, but comes out 0.012 nearer in depth, so
    // that surfaces don't shadow themselves.
    const std::vector<Value> values = {
        {sun + "diffuse.r", 0.5f * 1.5f},
        {sun + "diffuse.b", 0.25f * 1.5f},
        {sun + "diffuse.a", 1},
        {sun + "specular.r", 0.5f * 1.5f},
        {skysSun + "diffuse.g", 0},
        {skysSun + "specular.g", 0},
        {sun + "shadowFactor.x", 0.5f}, // two maps lie side by side
        {sun + "shadowFactor.y", kSoftness / 10},
        {sun + "shadowFactor.z / SUN_REACH_UNIT * length(" + toWorld +
             "vec4(1.0, 0.0, 0.0, 0.0)).xyz)",
         std::tan(0.9f * kSoftness * float(M_PI) / 180)},
        {sun + "shadowFactor.w", 1},
        {"TIMES(" + sun + "worldToShadowMapMatrix, " + toWorld + place + ")).x", 0.3f},
        {"TIMES(" + sun + "worldToShadowMapMatrix, " + toWorld + place + ")).z", 0.5f - 0.012f},
        {"environmentColor.g", 1.5f * kSkyColor.y},
        {"environmentColor.a", 0},
        {"unscaledIBLColor.b", kSkyColor.z},
        {"unscaledIBLColor.a", 1},
        {"material.reflectivity", kReflection},
        {"refraction_flag.x", 0},
        {"refraction_flag.y", -1},
        {"textureSize.x", 16},
        {"textureSize.y", 8},
    };
    for (const bool useCg : {false, true}) {
        HostStageWithPrograms stage(useCg);
        QelLight& light = *stage.scene->lightList;
        light.color = {0.5f, 1, 0.25f};
        light.intensity = 1.5f;
        light.softness = kSoftness;
        (*stage.displayList.materials.begin())->transparency = 0.5f; // throws a tinted shadow
        QelLight& sky = stage.AddLight(kQelLightImageBased, {0, 0, 1}, {0, 0, 0});
        sky.color = kSkyColor;
        sky.intensity = 1.5f;
        // The map goes to the wall, which fills the corner that Show returns. Its 16 by 8 pixels
        // are what textureSize must tell.
        stage.AddMap(stage.displayList.materials.begin()[1], QelDiffuseMap, 16, 8,
                     [](float, float) {
                         return QelVector4{1, 1, 1, 1};
                     });
        // Each value costs a picture, since a program can show a number only as a colour. The
        // wanted number stands in parentheses because it may be negative, as with
        // refraction_flag.y.
        for (const auto& [name, wanted] : values) {
            // One hundredth too much is all white.
            gValue = "0.5 + 50.0 * (" + name + " - (" + std::to_string(wanted) + "))";
            const HostStage::Pixel seen = stage.Show(
                "vec3(1.0, 1.0, 1.0) * valueOf(infiniteLights[0], "
                "infiniteLights[NUMBER_OF_ACTIVE_INFINITE_LIGHTS - 1])");
            // A right value gives 0.5, which is 127.5 of 255. Being wrong by e shifts red by 50 *
            // 255 * e, so two steps allow an error of about 0.00016.
            EXPECT_NEAR(seen.red, 128, 2) << name << " is not " << wanted << ", Cg: " << useCg;
        }
    }
}

// Our own programs shadow the light of the sky by a sun that others must not see.
TEST(HostPrograms, LightAWallAlikeWithShadowsAndWithout) {
    for (const bool useCg : {false, true}) {
        HostStageWithPrograms stage(useCg);
        // Both lights are dim. If their sum reached 255, clipping would hide a difference between
        // the two pictures.
        stage.scene->lightList->intensity = 0.4f;
        stage.AddLight(kQelLightImageBased, {0, 0, 1}, {0, 0, 0}).color = {0.3f, 0.3f, 0.3f};
        stage.Settings().render_shadows = 0;
        const int without = stage.Show("lit(place, normal, eyeNormal)").red;
        stage.Settings().render_shadows = 1;
        const int with = stage.Show("lit(place, normal, eyeNormal)").red;
        stage.Save(useCg ? "wall of a host in Cg.png" : "wall of a host.png");
        EXPECT_GT(without, 80);
        // The corner lies outside the ball's shadow, so shadows may change nothing there. A sun
        // made for the sky's shadow would show up here as extra light if it had a colour.
        EXPECT_EQ(with, without) << useCg;
        // This looks at the second picture, the one with shadows. The whole column must be as
        // bright as the corner was without them.
        for (int y = 0; y < kHeight; ++y)
            EXPECT_EQ(stage.At(1, y).red, without) << "the wall shadows itself at " << y;
    }
}

TEST(HostPrograms, ShowTheShadowsOfLampsInsideTheSceneAndFarAway) {
    // The lamps stand on the right, so the shadow falls on the left of the picture. Seen from the
    // lamp at (2, 0, 2), the wall spreads over several faces of the cube: (0, 0, -2) lies in
    // direction (-2, 0, -4), face 0, and (-6, 0, -2) in direction (-8, 0, -4), face 2.
    const struct {
        QelVector3 lamp;
        int dark; // a column of the picture that lies in the ball's shadow
    } cases[] = {{{2, 0, 2}, 14}, {{14, 0, 10}, 25}};
    for (const auto& [lamp, dark] : cases)
        for (const bool useCg : {false, true}) {
            HostStageWithPrograms stage(useCg);
            stage.scene->lightList->specularOn = 0;
            stage.AddLight(kQelLightPoint, lamp, {0, 0, 0});
            stage.Show("lit(place, normal, eyeNormal)");
            stage.Save("lamp of a host at " + std::to_string(int(lamp.x)) + ".png");
            EXPECT_EQ(stage.At(dark, kHeight / 2).red, 0) << lamp.x << useCg;
            // The 21 columns on the right must be lit from top to bottom, which fails if a face of
            // the cube has the wrong matrix or place in the atlas. ASSERT ends the test at the
            // first dark pixel instead of reporting hundreds.
            for (int x = 75; x < kWidth; ++x)
                for (int y = 0; y < kHeight; ++y)
                    ASSERT_GT(stage.At(x, y).red, 100) << x << ", " << y << ", " << useCg;
        }
}

TEST(HostPrograms, CanLetGlassThrowHalfAShadow) {
    for (const bool useCg : {false, true}) {
        HostStageWithPrograms stage(useCg);
        QelLight& sun = *stage.scene->lightList;
        // The light comes slanting from the right, so that the shadow lies beside the ball, in the
        // left third that countDark looks at.
        const QelVector3 from = {4, 0, 4}, to = {0, 0, 0};
        QelLightSetPositionAndTarget(&sun, &from, &to);
        stage.PlaceLights();
        // Renders anew at each call, so the second count sees the transparency that was set in
        // between.
        const auto countDark = [&] {
            stage.Show("lit(place, normal, eyeNormal)");
            int dark = 0;
            for (int x = 0; x < kWidth / 3; ++x)
                for (int y = 0; y < kHeight; ++y)
                    dark += stage.At(x, y).red < 50;
            return dark;
        };
        const int ofSolid = countDark();
        // Without this, no shadow at all would pass the comparison below, as 0 is half of 0.
        EXPECT_GT(ofSolid, 100);
        (*stage.displayList.materials.begin())->transparency = 0.5f;
        // Holes take away about half of the dark pixels. With 400 for the solid ball, 100 to 300
        // will do, since the noise does not hit exactly half.
        EXPECT_NEAR(countDark(), ofSolid / 2, ofSolid / 4) << useCg;
    }
}

TEST(HostPrograms, KnowTheGroundThatShadowsFallOn) {
    for (const bool useCg : {false, true}) {
        HostStageWithPrograms stage(useCg);
        QelMaterial& ground = stage.AddMaterial({0, 0, 0});
        ground.isGroundPlaneMaterial = 1;
        // The ground's ambient colour is multiplied by that of the scene: 0.2 * 0.5 = 0.1 for red
        // and 0.8 * 0.5 = 0.4 for green.
        ground.ambient = {0.2f, 0.8f, 0.4f};
        ground.reflection = 0.5f;
        stage.scene->ambientColor = {0.5f, 0.5f, 0.5f};
        // The plane is made to the size of the scene's box, which the constructor of the stage has
        // measured already.
        QelMesh* plane = QelCreateGroundPlaneMesh(stage.scene->globalBoundingBox,
                                                  stage.scene->upAxis, 16, 2, true);
        QelAppendRecord(&stage.scene->meshList, plane);
        stage.AddNode(QelDLGeometryNode).mesh = plane;
        stage.RenderState().documentScale.scale = 1;
        // From above, so that the corner shows the ground. The small z keeps the view from being
        // exactly vertical, where an upright axis would give it no sideways direction.
        stage.LookFrom({0, 20, 0.1f}, {0, 0, 0});

        const HostStage::Pixel ambient = stage.Show("iGlobalAmbientColor.rgb");
        EXPECT_NEAR(ambient.red, 0.1f * 255, 1) << useCg;
        EXPECT_NEAR(ambient.green, 0.4f * 255, 1) << useCg;
        const QelBoundingBox9& box = plane->bbox;
        // Runs from 0 at one edge of the plane to 1 at the other. If the box went from -8 to 8, x
        // = 4 would give 12 / 16 = 0.75, and worldToUV must say the same.
        const std::string across = "(place.x - (" + std::to_string(box.xMin) + ")) / " +
                                   std::to_string(box.xMax - box.xMin);
        const std::string error = "TIMES(worldToUV, vec4(place, 1.0)).x - " + across;
        const std::string height = "dot(groundPlaneWorldEquation, vec4(place, 1.0))";
        // One picture tests three things: red the error of u, green the distance from the plane,
        // which is 0 for a place on it, and blue the y of the plane's normal, which must be 1. The
        // factor 50 makes errors of a hundredth fully white or black.
        const HostStage::Pixel seen =
            stage.Show("vec3(0.5 + 50.0 * (" + error + "), 0.5 + 50.0 * " + height +
                       ", groundPlaneWorldEquation.y)");
        EXPECT_NEAR(seen.red, 128, 2) << useCg;
        EXPECT_NEAR(seen.green, 128, 2) << useCg;
        EXPECT_EQ(seen.blue, 255) << useCg;
    }
}

// The ground mirrors what stands on it, so it needs no surroundings.
TEST(HostPrograms, MirrorOnlyWhereThereAreSurroundings) {
    HostStageWithPrograms stage(false);
    const std::string reflectivity =
        "vec3(material.reflectivity, material.reflectivity, material.reflectivity)";
    // The constructor gave the wall a reflection of 0.3, yet the program must get 0 as long as
    // there is nothing to mirror. In the test of all parameters the light of the sky is there, and
    // 0.3 arrives.
    EXPECT_EQ(stage.Show(reflectivity).red, 0);
    QelMaterial& wall = *stage.displayList.materials.begin()[1];
    stage.AddMap(&wall, QelSphereEnvironmentMap, 8, 4, [](float, float) {
        return QelVector4{1, 1, 1, 1};
    });
    EXPECT_NEAR(stage.Show(reflectivity).red, 255 * kReflection, 1);
}

TEST(HostPrograms, GetThePictureBehindTheScene) {
    for (const bool useCg : {false, true})
        for (const bool isAllAround : {false, true}) {
            HostStageWithPrograms stage(useCg);
            QelMaterial& ground = stage.AddMaterial({0, 0, 0});
            // No mesh has this material. It only carries the picture for the background, as its
            // environment map.
            ground.isGroundPlaneMaterial = 1;
            stage.AddMap(&ground, QelSphereEnvironmentMap, 8, 8, [](float, float) {
                return QelVector4{0, 0.6f, 0, 1};
            });
            stage.RenderState().backgroundImageCount = 1;
            // The height stands before the width, as the rectangle is given as top, left, bottom,
            // right.
            stage.RenderState().backgroundRect = {0, 0, kHeight, kWidth};
            stage.RenderState().backgroundMode = isAllAround;
            const HostStage::Pixel seen = stage.Show(
                "vec3(refraction_flag.x, texture2D(background_texture, vec2(0.5, 0.5)).g, "
                "background_texture_matrix[0][0])");
            // refraction_flag.x tells the program whether the picture surrounds the scene. The
            // picture itself, 0.6 * 255 = 153 in green, and the scale in its matrix must be the
            // same in both modes.
            EXPECT_EQ(seen.red, isAllAround ? 255 : 0) << useCg;
            EXPECT_NEAR(seen.green, 153, 1) << useCg;
            EXPECT_EQ(seen.blue, 255) << useCg;
        }
}
