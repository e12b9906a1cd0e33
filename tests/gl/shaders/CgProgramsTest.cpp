// Small programs as people write them, each with the color that Cg gives it.
#include <span>

#include "gl/shaders/QelCgShader.h"
#include "tests/gl/Canvas.h"

namespace {

constexpr auto kVertex = QelCgStage::kVertex, kFragment = QelCgStage::kFragment;

struct Program {
    const char* text;
    float red, green, blue;
};

constexpr const char* kUsualVertexHalf =
    "struct Corner { float4 place : POSITION; float4 color : COLOR0; float4 color1 : COLOR1;\n"
    "                float2 uv : TEXCOORD0; float3 more : TEXCOORD1; };\n"
    "Corner vertexMain(float4 place : POSITION, float2 uv : TEXCOORD0) {\n"
    "    Corner c;\n"
    "    c.place = place; c.uv = uv;\n"
    "    c.color = float4(0.1, 0.2, 0.3, 1); c.color1 = float4(0.4, 0.5, 0.6, 1);\n"
    "    c.more = float3(0.7, 0.8, 0.9);\n"
    "    return c;\n"
    "}\n";

uint32_t MakeImage(GLenum target, const float (&texel)[4]) {
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(target, texture);
    if (target == GL_TEXTURE_3D)
        glTexImage3D(target, 0, GL_RGBA8, 1, 1, 1, 0, GL_RGBA, GL_FLOAT, texel);
    else
        glTexImage2D(target, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_FLOAT, texel);
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glBindTexture(target, 0);
    return texture;
}

class CgPrograms : public testing::Test {
protected:
    void Expect(std::span<const Program> programs) {
        for (const Program& program : programs) {
            SCOPED_TRACE(program.text);
            const std::string text = program.text;
            const bool hasVertexHalf = text.find("vertexMain") != std::string::npos;
            const auto shader = QelCgShader::FromCg((hasVertexHalf ? "" : kUsualVertexHalf) + text,
                                                    "vertexMain", "main");
            EXPECT_TRUE(shader);
            if (!shader) continue;
            Fill(*shader);
            fCanvas.Clear();
            shader->Bind();
            Canvas::DrawSquare();
            shader->Unbind();
            const float4 seen = fCanvas.At(0.5f, 0.5f);
            EXPECT_NEAR(seen.x, program.red, 0.01f);
            EXPECT_NEAR(seen.y, program.green, 0.01f);
            EXPECT_NEAR(seen.z, program.blue, 0.01f);
            EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        }
    }

private:
    // The parameters that programs of the tests have in common.
    void Fill(QelCgShader& shader) const {
        const QelSSEMatrix rows = {
            {{0.1f, 0.2f, 0.3f, 0}, {0.4f, 0.5f, 0.6f, 0}, {0.7f, 0.8f, 0.9f, 0}, {0, 0, 0, 1}}};
        for (const QelCgStage stage : {kVertex, kFragment})
            shader.Set(shader.Find(stage, "columns"), rows);
        shader.SetTexture(shader.Find(kFragment, "image"), fImage);
        shader.SetTexture(shader.Find(kFragment, "texture"), fImage);
        shader.SetTexture(shader.Find(kFragment, "block"), fBlock);
        shader.SetTexture(shader.Find(kFragment, "pixels"), fPixels);
        shader.SetTexture(shader.Find(kFragment, "lights[0].map"), fImage);
        shader.SetTexture(shader.Find(kFragment, "lights[1].map"), fOther);
        shader.Set(shader.Find(kFragment, "lights[0].tint"), 1.0f, 0.0f, 0.0f);
        shader.Set(shader.Find(kFragment, "lights[1].tint"), 0.0f, 1.0f, 1.0f);
        shader.SetTexture(shader.Find(kFragment, "surface.map"), fOther);
    }

    Canvas fCanvas{16};
    const uint32_t fImage = MakeImage(GL_TEXTURE_2D, {0.2f, 0.4f, 0.6f, 1});
    const uint32_t fOther = MakeImage(GL_TEXTURE_2D, {0.9f, 0.8f, 0.7f, 1});
    const uint32_t fBlock = MakeImage(GL_TEXTURE_3D, {0.3f, 0.5f, 0.7f, 1});
    const uint32_t fPixels = MakeImage(GL_TEXTURE_RECTANGLE, {0.5f, 0.1f, 0.9f, 1});
};

} // namespace

TEST_F(CgPrograms, ReadWhatTheVertexHalfPassesOn) {
    constexpr Program kPrograms[] = {
        {"float4 main(float4 c : COLOR) : COLOR { return c; }", 0.1f, 0.2f, 0.3f},
        {"float4 main(float4 c : COLOR1) : COLOR { return c; }", 0.4f, 0.5f, 0.6f},
        {"float4 main(float3 c : COLOR1) : COLOR { return float4(c, 1); }", 0.4f, 0.5f, 0.6f},
        {"float4 main(float4 a : COLOR0, float4 b : COLOR1) : COLOR { return a + b; }", 0.5f, 0.7f,
         0.9f},
        {"float4 main(float4 a : COL0, float4 b : COL1) : COL { return b - a; }", 0.3f, 0.3f, 0.3f},
        {"half4 main(half3 c : TEXCOORD1) : COLOR0 { return half4(c, 1); }", 0.7f, 0.8f, 0.9f},
        {"float4 main(float3 c : TEX1) : COLOR { return c.xyzz; }", 0.7f, 0.8f, 0.9f},
        {"void main(float2 uv : TEXCOORD0, float3 c : TEXCOORD1, out float4 color : COLOR) {\n"
         "    color = float4(c, 1); }",
         0.7f, 0.8f, 0.9f},
        {"void main(in float3 c : texcoord1, out half3 color : color) { color = c; }", 0.7f, 0.8f,
         0.9f},
        {"struct In { float4 place : POSITION; float3 c : TEXCOORD1; };\n"
         "float4 main(In input) : COLOR { return float4(input.c, 1); }",
         0.7f, 0.8f, 0.9f},
        {"float4 main(float4 p : WPOS) : COLOR { return float4(p.xy / 16, 0, 1); }", 0.47f, 0.47f,
         0},
        {"float4 main(float side : FACE) : COLOR { return side > 0 ? 0.5 : 0.25; }", 0.5f, 0.5f,
         0.5f},
        {"void vertexMain(float4 p : ATTR0, out float4 o : HPOS, out float f : FOG) {\n"
         "    o = p; f = 0.4; }\n"
         "float4 main(float f : FOG) : COLOR { return f; }",
         0.4f, 0.4f, 0.4f},
        {"void vertexMain(float4 p : POSITION, float2 uv : ATTR8, out float4 o : POSITION,\n"
         "                out float2 t[2] : TEXCOORD2) { o = p; t[0] = uv; t[1] = uv * 0.5; }\n"
         "float4 main(float2 a : TEXCOORD2, float2 b : TEXCOORD3) : COLOR {\n"
         "    return float4(a, b.x, 1); }",
         0.47f, 0.47f, 0.23f},
        {"struct Out { float4 c : COLOR; float z : DEPTH; };\n"
         "Out main() { Out o; o.c = float4(0.2, 0.3, 0.4, 1); o.z = 0.1; return o; }",
         0.2f, 0.3f, 0.4f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, ComputeAsCgDoes) {
    constexpr Program kPrograms[] = {
        {"float4 main(float3 c : TEXCOORD1) : COLOR {\n"
         "    return float4(fmod(-c.x, 0.5) + 0.5, fmod(c.y, -0.5), fmod(c.z, 0.5), 1); }",
         0.3f, 0.3f, 0.4f},
        {"float4 main(float3 c : TEXCOORD1) : COLOR {\n"
         "    int i = -7 * int(c.x + 0.5); float f = -c.x;\n"
         "    return float4((i % 3 + 2) * 0.3, f % 0.5 + 1, 7 % 4 * 0.1, 1); }",
         0.3f, 0.8f, 0.3f},
        {"float4 main(float3 c : TEXCOORD1) : COLOR { return float4(fmod(-c, float3(0.5)) + 1, 1); "
         "}",
         0.8f, 0.7f, 0.6f},
        {"float4 main() : COLOR { return lit(0.4, 0.5, 2); }", 1, 0.4f, 0.25f},
        {"fixed4 main() : COLOR { fixed4 c = fixed4(0.25x, 0.5x, .75x, 1.0x); return c; }", 0.25f,
         0.5f, 0.75f},
        {"half4 main() : COLOR { return half4(0.25h, 0.5f, 3 * 0.25h, 1); }", 0.25f, 0.5f, 0.75f},
        {"float4 main() : COLOR { float3 c = { 0.2, 0.4, 0.6 }; return c.bgrr; }", 0.6f, 0.4f,
         0.2f},
        {"float4 main() : COLOR { float4 c = 0.5; c.xz = float2(0.1, 0.2); return c; }", 0.1f, 0.5f,
         0.2f},
        {"float4 main() : COLOR { float c[3] = { 0.2, 0.4, 0.6 }; float4 s = 0;\n"
         "    for (int i = 0; i < 3; i++) s += c[i] * 0.5; return s; }",
         0.6f, 0.6f, 0.6f},
        {"float4 main() : COLOR { float i = 0; while (i < 0.45) i += 0.1; do i += 0.1;\n"
         "    while (i < 0.7); return i; }",
         0.7f, 0.7f, 0.7f},
        {"float4 main(float3 c : TEXCOORD1) : COLOR { bool3 b = c > 0.75;\n"
         "    return float4(b.x ? 1 : 0.5, any(b), all(b), 1); }",
         0.5f, 1, 0},
        {"float4 main(float3 c : TEXCOORD1) : COLOR {\n"
         "    return float4(c > float3(0.75) ? float3(0.25) : float3(0.5), 1); }",
         0.5f, 0.25f, 0.25f},
        {"void halve(inout float c) { c *= 0.5; }\n"
         "float4 main() : COLOR { float c = 0.8; halve(c); return c; }",
         0.4f, 0.4f, 0.4f},
        {"float f(float a) { return a; } float f(float2 a) { return a.y; }\n"
         "float4 main() : COLOR { return float4(f(0.3), f(float2(0, 0.6)), saturate(2), 1); }",
         0.3f, 0.6f, 1},
        {"float4 main() : COLOR {\n"
         "    return float4(lerp(0, 1, 0.3), step(0.5, 0.6), smoothstep(0, 1, 0.5), 1); }",
         0.3f, 1, 0.5f},
        {"float4 main() : COLOR { float s, c; sincos(0.5236, s, c);\n"
         "    return float4(s, c, rsqrt(4), 1); }",
         0.5f, 0.866f, 0.5f},
        {"float4 main() : COLOR {\n"
         "    return float4(frac(-0.25), clamp(2, 0, 0.4), abs(-0.2), 1); }",
         0.75f, 0.4f, 0.2f},
        {"float4 main() : COLOR { return float4(round(0.7) * 0.5, trunc(1.9) * 0.3, ceil(0.1) * "
         "0.2, 1); }",
         0.5f, 0.3f, 0.2f},
        {"float4 main() : COLOR { float3 n = normalize(float3(3, 4, 0));\n"
         "    return float4(dot(n, float3(1, 0, 0)), length(n.xy) * 0.5, distance(n, float3(0)) * "
         "0.1, 1); }",
         0.6f, 0.5f, 0.1f},
        {"float4 main() : COLOR {\n"
         "    return float4(reflect(float3(0.5, -0.5, 0), float3(0, 1, 0)), 1); }",
         0.5f, 0.5f, 0},
        {"float4 main() : COLOR { float a = 0.5; a = a > 0.2 && !(a < 0.1) ? pow(a, 2) : 0;\n"
         "    return float4(a, exp2(-1), log2(2) * 0.1, 1); }",
         0.25f, 0.5f, 0.1f},
        {"float4 main(float3 c : TEXCOORD1) : COLOR { float whole, power;\n"
         "    return float4(modf(c.x + 1, whole), trunc(c.y * 3) * 0.2, frexp(c.x * 2, power) * "
         "power, 1); }",
         0.7f, 0.4f, 0.7f},
        {"float4 main(float3 c : TEXCOORD1) : COLOR {\n"
         "    return float4(tanh(c.x), isnan(c.x) ? 1 : 0.5, ldexp(c.y, -1), 1); }",
         0.604f, 0.5f, 0.4f},
        {"uniform float3 tints[2] = { float3(0.1), float3(0.7) };\n"
         "float4 main(float3 c : TEXCOORD1) : COLOR { return float4(tints[c.x + 0.5], 1); }",
         0.7f, 0.7f, 0.7f},
        {"float3 lit(float3 c) { return c * 0.5; }\n"
         "float4 main(float3 c : TEXCOORD1) : COLOR { return float4(lit(c), 1); }",
         0.35f, 0.4f, 0.45f},
        {"float4 main(float2 uv : TEXCOORD0) : COLOR { if (uv.x > 2) discard; return 0.5; }", 0.5f,
         0.5f, 0.5f},
        {"interface Shade { float3 color(); };\n"
         "struct Red : Shade { float k; float3 color() { return float3(k, 0, 0); } };\n"
         "float4 main() : COLOR { Red r; r.k = 0.5; return float4(r.color(), 1); }",
         0.5f, 0, 0},
        {"typedef float3 Color; static const Color kTint = Color(0.1, 0.2, 0.3);\n"
         "const float kHalf = 0.5;\n"
         "float4 main() : COLOR { return float4(kTint * kHalf * 2, 1); }",
         0.1f, 0.2f, 0.3f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, HaveParametersWithInitialValues) {
    constexpr Program kPrograms[] = {
        {"float a = 0.2, b = 0.4;\n" // parameters, with or without the word
         "#define C 0.6\n"
         "#if 1\nuniform float c = C;\n#else\nuniform float c = 1.0;\n#endif\n"
         "float4 main() : COLOR { return float4(a, b, c, 1); }",
         0.2f, 0.4f, 0.6f},
        {"float4 main(uniform float a = .4, uniform float2 b = float2(.1, .2)) : COLOR {\n"
         "    return float4(a, b, 1); }",
         0.4f, 0.1f, 0.2f},
        {"uniform int count = 3; uniform bool isBright = true;\n"
         "float4 main() : COLOR {\n"
         "    float sum = 0; for (int i = 0; i < count; ++i) sum += 0.1;\n"
         "    return float4(sum, isBright ? 0.5 : 0.1, !isBright, 1); }",
         0.3f, 0.5f, 0},
        {"uniform float3 a[2] = { {0.1, 0.2, 0.3}, float3(0.4, 0.5, 0.6) }; uniform int i = 1;\n"
         "float4 main() : COLOR { return float4(a[i], 1); }",
         0.4f, 0.5f, 0.6f},
        {"uniform float a[3] = { 0.1, 0.2, 0.3 };\n"
         "float4 main() : COLOR { return float4(a[0], a[1], a[2], 1); }",
         0.1f, 0.2f, 0.3f},
        {"uniform float3x3 m = { 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9 };\n"
         "float4 main() : COLOR { return float4(mul(m, float3(1, 0, 0)), 1); }",
         0.1f, 0.4f, 0.7f},
        {"uniform float2x3 m = float2x3(0.1, 0.2, 0.3, 0.4, 0.5, 0.6);\n"
         "float4 main() : COLOR { return float4(m[1], 1); }",
         0.4f, 0.5f, 0.6f},
        {"static const float k = 0.5; uniform float3 a = float3(1, 0.5, 0.25) * k + sin(0) - "
         "-0.1;\n"
         "float4 main() : COLOR { return float4(a, 1); }",
         0.6f, 0.35f, 0.225f},
        {"struct Look { float3 tint; float level[2]; };\n"
         "uniform Look look = { {0.1, 0.2, 0.3}, {0.4, 0.5} };\n"
         "float4 main() : COLOR { return float4(look.tint + look.level[0], 1); }",
         0.5f, 0.6f, 0.7f},
        {"uniform float3 tint : DIFFUSE <\n"
         "    string UIName = \"Tint\"; float UIMin = 0.0; float UIMax = 1.0;\n"
         "> = { 0.3, 0.4, 0.5 };\n"
         "float4 main() : COLOR { return float4(tint, 1); }",
         0.3f, 0.4f, 0.5f},
        {"uniform float a = 0.3;\nuniform float a = 0.3;\n" // from a file for each half
         "float4 main() : COLOR { return a; }",
         0.3f, 0.3f, 0.3f},
        {"uniform float4 tint : register(c3) = 0.5;\n"
         "float4 main() : COLOR { return tint; }",
         0.5f, 0.5f, 0.5f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, UseMatrices) {
    constexpr Program kPrograms[] = {
        {"uniform float4x4 columns;\n"
         "float4 main() : COLOR { return mul(columns, float4(1, 0, 0, 0)); }",
         0.1f, 0.2f, 0.3f},
        {"uniform float4x4 columns;\n"
         "float4 main() : COLOR { return mul(float4(1, 0, 0, 0), columns); }",
         0.1f, 0.4f, 0.7f},
        {"uniform float4x4 columns;\n"
         "float4 main() : COLOR { return float4(columns[1].xyz, 1); }",
         0.2f, 0.5f, 0.8f},
        {"uniform float4x4 columns;\n"
         "float4 main() : COLOR { return mul((float3x3)columns, float3(0, 1, 0)).xyzz; }",
         0.4f, 0.5f, 0.6f},
        {"uniform float4x4 columns; float4 main() : COLOR {\n"
         "    return float4(columns._m01_m21, transpose(columns)._12_22.x, 1); }",
         0.4f, 0.6f, 0.2f},
        {"uniform float4x4 columns; float4 main() : COLOR { float4x4 m = columns;\n"
         "    m[0] = float4(0.9, 0, 0, 0); m._m10 = 0.8; return mul(m, float4(1, 0, 0, 0)); }",
         0.9f, 0.8f, 0.3f},
        {"float4 main() : COLOR { float2x2 m = { 0.1, 0.2, 0.3, 0.4 };\n"
         "    return float4(mul(m, float2(1, 1)), determinant(m) + 0.1, 1); }",
         0.3f, 0.7f, 0.08f},
        {"void vertexMain(float4 p : POSITION, out float4 o : POSITION, out float3 c : TEXCOORD0,\n"
         "                uniform float4x4 columns) { o = p; c = columns[0].xyz; }\n"
         "float4 main(float3 c : TEXCOORD0) : COLOR { return float4(c, 1); }",
         0.1f, 0.4f, 0.7f},
        {"void vertexMain(float4 p : POSITION, out float4 o : POSITION,\n"
         "                uniform float4x4 toScreen : state.matrix.mvp) { o = mul(toScreen, p); }\n"
         "float4 main() : COLOR { return float4(glstate.matrix.modelview[0]._m00_m11,\n"
         "    mul(glstate.matrix.projection.inverse, float4(0.5)).z, 1); }",
         1, 1, 0.5f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, ReadImages) {
    constexpr Program kPrograms[] = {
        {"uniform sampler2D image;\n"
         "float4 main(float2 uv : TEXCOORD0) : COLOR { return tex2D(image, uv); }",
         0.2f, 0.4f, 0.6f},
        {"float4 main(float2 uv : TEXCOORD0, uniform sampler2D image) : COLOR {\n"
         "    return tex2D(image, uv).bgra; }",
         0.6f, 0.4f, 0.2f},
        {"uniform sampler2D image : TEXUNIT0;\n"
         "float3 read(sampler2D s, float2 p) { return tex2D(s, p).rgb; }\n"
         "float4 main() : COLOR { return float4(read(image, float2(0.5)), 1); }",
         0.2f, 0.4f, 0.6f},
        {"texture file < string ResourceName = \"a.png\"; >;\n"
         "sampler2D image = sampler_state { Texture = <file>; MinFilter = Linear;\n"
         "                                  WrapS = Repeat; };\n"
         "float4 main() : COLOR { return tex2D(image, float2(0.5)); }\n"
         "technique Simple { pass p0 { FragmentProgram = compile arbfp1 main(); } }\n",
         0.2f, 0.4f, 0.6f},
        {"uniform sampler2D image;\n"
         "float4 main() : COLOR { return tex2Dproj(image, float3(1, 1, 2)); }",
         0.2f, 0.4f, 0.6f},
        {"uniform sampler2D image;\n"
         "float4 main() : COLOR { return tex2Dproj(image, float4(1, 1, 0, 2)) * 0.5 +\n"
         "    0.5 * tex2Dbias(image, float4(0.5, 0.5, 0, 1)); }",
         0.2f, 0.4f, 0.6f},
        {"uniform sampler2D image;\n"
         "float4 main(float2 uv : TEXCOORD0) : COLOR {\n"
         "    return tex2D(image, uv, ddx(uv), ddy(uv)) * 0.5 + 0.5 * tex2Dlod(image, float4(uv, "
         "0, 0)); }",
         0.2f, 0.4f, 0.6f},
        {"uniform samplerRECT pixels;\n"
         "float4 main() : COLOR { return texRECT(pixels, float2(0.5)); }",
         0.5f, 0.1f, 0.9f},
        {"uniform sampler3D block; uniform samplerCUBE around;\n"
         "float4 main() : COLOR { return tex3D(block, float3(0.5)) + 0 * texCUBE(around, "
         "float3(1)); }",
         0.3f, 0.5f, 0.7f},
        {"uniform sampler2D image;\n"
         "half4 main() : COLOR { return half4(h3tex2D(image, float2(0.5)), f1tex2D(image, "
         "float2(0.5))); }",
         0.2f, 0.4f, 0.6f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, MayKeepSamplersInStructs) {
    constexpr const char* kLights =
        "struct Light { float3 tint; sampler2D map; };\nuniform Light lights[2];\n";
    const std::string texts[] = {
        "float4 main(float2 uv : TEXCOORD0) : COLOR { float4 c = 0;\n"
        "    for (int i = 0; i < 2; ++i) c.rgb += lights[i].tint * tex2D(lights[i].map, uv).rgb;\n"
        "    return c; }",
        "float3 shine(Light light, float2 p) { return light.tint * tex2D(light.map, p).rgb; }\n"
        "float4 main(float2 uv : TEXCOORD0) : COLOR {\n"
        "    return float4(shine(lights[0], uv) + shine(lights[1], uv), 1); }",
        "float4 main(float2 uv : TEXCOORD0) : COLOR { float4 c = 0;\n"
        "    for (int i = 0; i < 2; ++i) { Light light = lights[i];\n"
        "        c.rgb += light.tint * tex2D(light.map, uv).rgb; } return c; }",
    };
    for (const std::string& text : texts) {
        const std::string whole = kLights + text;
        const Program program = {whole.c_str(), 0.2f, 0.8f, 0.7f};
        Expect({&program, 1});
    }
    constexpr Program kOne = {
        "struct Surface { sampler2D map; }; uniform Surface surface;\n"
        "float4 main() : COLOR { return tex2D(surface.map, float2(0.5)); }",
        0.9f, 0.8f, 0.7f};
    Expect({&kOne, 1});
}

TEST_F(CgPrograms, MayUseWordsOfOtherLanguagesAsNames) {
    constexpr Program kPrograms[] = {
        {"uniform sampler2D texture;\n"
         "float4 main(float2 point : TEXCOORD0) : COLOR { return tex2D(texture, point); }",
         0.2f, 0.4f, 0.6f},
        {"float4 main() : COLOR { float line = 0.1, linear = 0.2; float3 vector = 0.3;\n"
         "    float2x2 matrix = { 0, 0.1, 0, 0 }; return float4(line, linear, vector.x + "
         "matrix[0].y, 1); }",
         0.1f, 0.2f, 0.4f},
        {"struct Out { float4 color : COLOR; }; struct Look { float filter; float sample; };\n"
         "uniform Look input = { 0.5, 0.25 };\n"
         "Out main() { Out output; output.color = float4(input.filter, input.sample, 0, 1);\n"
         "    return output; }",
         0.5f, 0.25f, 0},
        {"float mix(float a) { return a * 0.5; } float4 main() : COLOR { float vec3 = 0.4, fract = "
         "0.2;\n"
         "    return float4(vec3, fract, mix(0.2), 1); }",
         0.4f, 0.2f, 0.1f},
    };
    Expect(kPrograms);
}
