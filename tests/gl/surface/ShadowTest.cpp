#include <GL/glew.h>

#include <GL/glu.h>

#include "gl/surface/QelCgSurfaceShader.h"
#include "tests/gl/surface/SurfaceStudio.h"

namespace {

constexpr int kPicture = 128;
constexpr int kAtlas = 1024;
constexpr QelVector3 kLamp = {2, 6, 3}, kOrigin = {0, 0, 0}, kEye = {0, 4, 9};
constexpr float kSceneSize = 12;
constexpr float kCubeAngle = 100; // the faces overlap, so that penumbras cross their edges

struct View {
    QelSSEMatrix worldToEye;
    QelSSEMatrix projection;
};

QelSSEMatrix CurrentMatrix(GLenum name) {
    QelSSEMatrix m;
    glGetFloatv(name, m.Data());
    return m;
}

QelSSEMatrix Perspective(float degrees) {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    gluPerspective(degrees, 1, 3, 20);
    return CurrentMatrix(GL_PROJECTION_MATRIX);
}

View LookFrom(const QelVector3& eye, float degrees) {
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    gluLookAt(eye.x, eye.y, eye.z, 0, 0, 0, 0, 1, 0);
    return {CurrentMatrix(GL_MODELVIEW_MATRIX), Perspective(degrees)};
}

// What the lamp's shadow maps show.
std::vector<View> LampViews(const QelLight& lamp) {
    if (lamp.type == kQelLightSpot) return {LookFrom(kLamp, lamp.falloff)};
    if (lamp.type == kQelLightInfinite) {
        View view = LookFrom(kLamp, 90);
        view.projection = QelSSEMatrix::Translation(0, 0, -1) *
                          QelSSEMatrix::Scaling(1 / 8.0f, 1 / 8.0f, -1 / 8.0f);
        return {view};
    }
    std::vector<View> views;
    const float turns[6][3] = {{0, 0, 1},   {180, 0, 1}, {90, 0, 1},
                               {-90, 0, 1}, {90, 1, 0},  {-90, 1, 0}};
    for (const auto& [degrees, x, y] : turns) {
        glMatrixMode(GL_MODELVIEW);
        glLoadIdentity();
        glRotatef(-degrees, x, y, 0);
        glTranslatef(-kLamp.x, -kLamp.y, -kLamp.z);
        views.push_back({CurrentMatrix(GL_MODELVIEW_MATRIX), Perspective(kCubeAngle)});
    }
    return views;
}

void DrawFloor(QelCgSurfaceShader& shader, const View& view) {
    shader.SetTransforms({view.worldToEye, view.projection});
    shader.Bind();
    glBegin(GL_QUADS);
    glNormal3f(0, 1, 0);
    for (const auto& [x, z] : {std::pair(-6, -6), {-6, 6}, {6, 6}, {6, -6}})
        glVertex3f(x, 0, z);
    glEnd();
}

void DrawFloatingBall(QelCgSurfaceShader& shader, const View& view) {
    shader.SetTransforms(
        {view.worldToEye * QelSSEMatrix::Translation(0, 1.4f, 0), view.projection});
    shader.Bind();
    Canvas::DrawSphere();
}

uint32_t AttachAtlas(GLenum attachment, GLenum internalFormat, GLenum format) {
    uint32_t atlas = 0;
    glGenTextures(1, &atlas);
    glBindTexture(GL_TEXTURE_2D, atlas);
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(internalFormat), kAtlas, kAtlas, 0, format,
                 GL_UNSIGNED_BYTE, nullptr);
    glFramebufferTexture2D(GL_FRAMEBUFFER, attachment, GL_TEXTURE_2D, atlas, 0);
    return atlas;
}

std::unique_ptr<QelCgSurfaceShader> MakeCaster(QelSurfaceProgram program) {
    QelShaderKey key;
    key.program = program;
    auto caster = QelCgSurfaceShader::Generate(ServeShaderFile, key);
    caster->SetMaterial(MakeMaterial({0, 0, 0}), {});
    return caster;
}

// What the lamp sees, side by side in one texture for depths and one for tints.
QelGLLightShadowMap DrawShadowMaps(const std::vector<View>& views, float ballOpacity) {
    int canvas = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &canvas);
    QelGLLightShadowMap map;
    uint32_t framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    map.atlas = AttachAtlas(GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT);
    map.tintAtlas = AttachAtlas(GL_COLOR_ATTACHMENT0, GL_RGBA16, GL_RGBA);
    glPushAttrib(GL_VIEWPORT_BIT);
    glDepthRange(0.003, 1); // keeps surfaces from shadowing themselves
    glClearColor(1, 1, 1, 1);
    glClear(GL_DEPTH_BUFFER_BIT | GL_COLOR_BUFFER_BIT);
    glClearColor(0, 0, 0, 0);

    const auto caster = MakeCaster(QelSurfaceProgram::kShadowCaster);
    const auto tint = MakeCaster(QelSurfaceProgram::kShadowTint);
    const int tilesPerRow = views.size() > 1 ? 3 : 1, tile = kAtlas / tilesPerRow;
    for (size_t i = 0; i < views.size(); ++i) {
        const int x = int(i) % tilesPerRow * tile, y = int(i) / tilesPerRow * tile;
        glViewport(x, y, tile - 1, tile - 1);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        caster->SetShadowOpacity(1);
        DrawFloor(*caster, views[i]);
        caster->SetShadowOpacity(ballOpacity);
        DrawFloatingBall(*caster, views[i]);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_FALSE);
        tint->SetShadowOpacity(ballOpacity);
        DrawFloatingBall(*tint, views[i]);
        glDepthMask(GL_TRUE);

        QelGLLightShadowMap::Face& face = map.faces[i];
        face.worldToMap = views[i].projection * views[i].worldToEye;
        face.mapToWorld = Inverse(face.worldToMap).value();
        const float texel = 1.0f / kAtlas, left = x * texel, low = y * texel;
        const float width = (tile - 1) * texel;
        face.mapToAtlas =
            QelSSEMatrix::Translation(left, low, 0) * QelSSEMatrix::Scaling(width, width, 1);
        face.bounds = float4(left, low, left + width, low + width) +
                      float4(texel, texel, -texel, -texel) * 0.5f;
    }
    tint->Unbind();
    glPopAttrib();
    glBindFramebuffer(GL_FRAMEBUFFER, canvas);
    glDeleteFramebuffers(1, &framebuffer);

    map.tileFraction = 1.0f / tilesPerRow;
    map.shownWidth = 16;
    map.width = map.height = kAtlas;
    map.mapCount = uint32_t(views.size());
    map.quality = 3;
    return map;
}

uint32_t MakeNoise() {
    std::vector<uint8_t> texels(256 * 256 * 4);
    uint32_t state = 1;
    for (uint8_t& texel : texels)
        texel = (state = state * 1664525 + 1013904223) >> 24;
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 256, 256, 0, GL_RGBA, GL_UNSIGNED_BYTE, texels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    return texture;
}

QelGLCachedLight MakeLamp(QelLightType type, float softness, float ballOpacity) {
    QelGLCachedLight light = MakeLight(type, kLamp, kOrigin, [&](QelLight& lamp) {
        lamp.falloff = 80;
        lamp.hotspot = 75;
        lamp.isOn = 1;
        lamp.softness = softness;
    });
    light.sceneDiagonal = kSceneSize;
    light.shadowMap = DrawShadowMaps(LampViews(light.light), ballOpacity);
    return light;
}

QelSurfaceView SurfaceView(const View& eye) {
    QelSurfaceView view;
    view.worldToEye = eye.worldToEye;
    view.sceneDiagonal = kSceneSize;
    return view;
}

// The picture where a point of the floor shows.
float4 FloorAt(const Canvas& canvas, const View& view, float x, float z) {
    const float4 clip = view.projection * (view.worldToEye * float4(x, 0, z, 1));
    return canvas.At(clip.x / clip.w / 2 + 0.5f, clip.y / clip.w / 2 + 0.5f);
}

constexpr float kShadowX = -0.61f, kShadowZ = -0.91f; // where the lamp's ray through the ball lands

} // namespace

TEST(Shadows, FallOnTheFloorAsDarkAsTheBallIsDense) {
    Canvas canvas(kPicture);
    const View eye = LookFrom(kEye, 40);
    QelLightingLook look;
    look.shadowNoise = MakeNoise();
    for (const QelLightType type : {kQelLightSpot, kQelLightPoint, kQelLightInfinite})
        for (const float softness : {0.0f, 3.0f}) {
            QelShaderKey key = KeyFor(MakeLight(type, kLamp, kOrigin, [](QelLight&) {}));
            key.lights.shadows = true;
            key.lights.softShadows = softness > 0;
            const auto shader = QelCgSurfaceShader::Generate(ServeShaderFile, key);
            ASSERT_TRUE(shader);
            shader->SetView(SurfaceView(eye));
            shader->SetMaterial(MakeMaterial({0.8f, 0.8f, 0.8f}), {});
            for (const float opacity : {1.0f, 0.5f}) {
                const QelGLCachedLight lamp = MakeLamp(type, softness, opacity);
                shader->SetLights({&lamp, 1}, look);
                canvas.Clear();
                DrawFloor(*shader, eye);
                const float lit = FloorAt(canvas, eye, kShadowX + 2.5f, kShadowZ).x;
                EXPECT_GT(lit, 0.5f);
                EXPECT_NEAR(FloorAt(canvas, eye, kShadowX, kShadowZ).x / lit, 1 - opacity, 0.1f)
                    << "type " << type << ", softness " << softness;
                DrawFloatingBall(*shader, eye);
                shader->Unbind();
                if (HasFailure()) return canvas.Save("FallOnTheFloorAsDarkAsTheBallIsDense.png");
            }
        }
}

TEST(Shadows, AreAllThatACatcherShows) {
    Canvas canvas(kPicture);
    const QelGLCachedLight lamp = MakeLamp(kQelLightSpot, 0, 1);
    QelShaderKey key = KeyFor(lamp);
    key.lights.shadows = true;
    for (const bool useCg : {false, true}) {
        QelShaderSource source = {nullptr, "surface_shader_vertex.glsl", "isc_shader_fragment.glsl",
                                  QelShaderDefines(key)};
        if (useCg)
            source = {"surface_shaders.cg", "vertMain", "shadowCatcherFragMain", source.defines};
        auto program = QelCgShader::Load(ServeShaderFile, source);
        ASSERT_TRUE(program);
        QelCgSurfaceShader catcher(std::move(program), key);
        const View eye = LookFrom(kEye, 40);
        catcher.SetView(SurfaceView(eye));
        QelMaterial ground = MakeMaterial({0, 0, 0.5f});
        ground.transparency = 0.25f;
        catcher.SetMaterial(ground, {});
        catcher.SetLights({&lamp, 1}, {});
        canvas.Clear();
        DrawFloor(catcher, eye);
        catcher.Unbind();
        EXPECT_NEAR(FloorAt(canvas, eye, kShadowX, kShadowZ).w, 0.75f, 0.01f);
        EXPECT_NEAR(FloorAt(canvas, eye, kShadowX, kShadowZ).z, 0.5f, 0.01f);
        EXPECT_EQ(FloorAt(canvas, eye, kShadowX + 2.5f, kShadowZ).w, 0);
    }
}

// A host's own program reads the map of each light by itself.
TEST(Shadows, FallInProgramsThatReadTheMapsOfTheirLights) {
    constexpr const char* kText = R"(
        struct Lamp {
            float3 diffuse;
            float4 shadowFactor;
            sampler2D shadowMap;
            float4x4 worldToShadowMapMatrix;
            float4x4 localShadowBufferToGlobalShadowBufferUVTransformationMatrix;
        };
        uniform Lamp spotLights[NUMBER_OF_ACTIVE_SPOT_LIGHTS];
        uniform float4x4 modelViewProj, modelView, iEyeToWorldMatrix;

        void vertMain(float4 place : POSITION, out float4 clip : POSITION,
                      out float4 eyePlace : TEXCOORD0) {
            clip = mul(modelViewProj, place);
            eyePlace = mul(modelView, place);
        }

        float lightOf(Lamp lamp, float4 place) {
            float4 onMap = mul(lamp.worldToShadowMapMatrix, place);
            float3 p = onMap.xyz / onMap.w * 0.5 + 0.5;
            float2 uv = mul(lamp.localShadowBufferToGlobalShadowBufferUVTransformationMatrix,
                            float4(p.xy, 0, 1)).xy;
            return lamp.shadowFactor.w > 0 && tex2D(lamp.shadowMap, uv).r < p.z ? 0 : 1;
        }

        float4 fragMain(float4 eyePlace : TEXCOORD0) : COLOR {
            float3 color = 0;
            float4 place = mul(iEyeToWorldMatrix, eyePlace);
            for (int i = 0; i < NUMBER_OF_ACTIVE_SPOT_LIGHTS; i++)
                color += spotLights[i].diffuse * lightOf(spotLights[i], place);
            return float4(color, 1);
        })";
    Canvas canvas(kPicture);
    const QelGLCachedLight lamp = MakeLamp(kQelLightSpot, 0, 1);
    const QelShaderKey key = KeyFor(lamp);
    auto program = QelCgShader::FromCg(QelShaderDefines(key) + kText, "vertMain", "fragMain");
    ASSERT_TRUE(program);
    QelCgSurfaceShader shader(std::move(program), key);
    const View eye = LookFrom(kEye, 40);
    shader.SetView(SurfaceView(eye));
    shader.SetLights({&lamp, 1}, {});
    canvas.Clear();
    DrawFloor(shader, eye);
    shader.Unbind();
    EXPECT_NEAR(FloorAt(canvas, eye, kShadowX, kShadowZ).x, 0, 0.01f);
    EXPECT_NEAR(FloorAt(canvas, eye, kShadowX + 2.5f, kShadowZ).y, 0.9f, 0.01f);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}
