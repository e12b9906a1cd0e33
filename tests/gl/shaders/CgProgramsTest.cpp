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
        {"uniform float k = 0.4; static float total = 0.1;\n"
         "void grow() { total = total * 2 + 0.1; }\n"
         "float4 main() : COLOR { grow(); grow(); float s = 0;\n"
         "    for (int i = 0; i < 3; i++) s = s * 0.5 + k; return float4(s, total, 0, 1); }",
         0.7f, 0.7f, 0},
        {"typedef float3 Color; static const Color kTint = Color(0.1, 0.2, 0.3);\n"
         "const float kHalf = 0.5;\n"
         "float4 main() : COLOR { return float4(kTint * kHalf * 2, 1); }",
         0.1f, 0.2f, 0.3f},
        {"float twice(float a) { return a * 2; }\n"
         "static const float kTwo = twice(0.1), kRest = fmod(0.7, 0.4);\n"
         "float4 main() : COLOR { return float4(kTwo, kRest, 0, 1); }",
         0.2f, 0.3f, 0},
        {"float twice(float a) { return a * 2; }\n"
         "float4 main() : COLOR { static float two = twice(0.1), rest = fmod(0.7, 0.4);\n"
         "    static const float2x2 m = twice(0.2); return float4(two, rest, m[0].x, 1); }",
         0.2f, 0.3f, 0.4f},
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
        {"float4 main() : COLOR { float2x2 a = { 0.1, 0.2, 0.3, 0.4 }, b = { 1, 2, 3, 0 };\n"
         "    float2x2 c = a*b, d = a; d *= b; return float4(c[0].y, d[1].x, mul(b, a)[0].y, 1); }",
         0.4f, 0.9f, 1},
        {"static const float2x2 a = { 0.1, 0.2, 0.3, 0.4 };\n"
         "float4 main() : COLOR { const float2x2 b = { 1, 2, 3, 0 };\n"
         "    return float4((a * b)[0].y, (a * b)[1].x, mul(b, a)[0].y, 1); }",
         0.4f, 0.9f, 1},
        {"uniform float4x4 columns; float4x4 square(float4x4 m) { return m * m; }\n"
         "float4 main() : COLOR { return float4(mul(columns, columns)._m01, square(columns)._m00,\n"
         "    mul(transpose(columns)*columns, float4(1, 0, 0, 0)).y, 1); }",
         0.66f, 0.01f, 0.08f},
        {"void vertexMain(float4 p : POSITION, out float4 o : POSITION, out float3 c : TEXCOORD0,\n"
         "                uniform float4x4 columns) { o = p; c = columns[0].xyz; }\n"
         "float4 main(float3 c : TEXCOORD0) : COLOR { return float4(c, 1); }",
         0.1f, 0.4f, 0.7f},
        {"void vertexMain(float4 p : POSITION, out float4 o : POSITION,\n"
         "                uniform float4x4 toScreen : state.matrix.mvp) { o = mul(toScreen, p); }\n"
         "float4 main() : COLOR { return float4(glstate.matrix.modelview[0]._m00_m11,\n"
         "    mul(glstate.matrix.projection.inverse, float4(0.5)).z, 1); }",
         1, 1, 0.5f},
        {"uniform float2x2 m = mul(float2x2(1, 2, 3, 4), float2x2(0.1, 0.2, 0.3, 0));\n"
         "float3 unused(float1x3 a, float3x3 b) { return mul(a, b)[0]; }\n"
         "float4 main() : COLOR { return float4(mul(m, 0.5)[0], mul(0.5, m)[1].y, 1); }",
         0.35f, 0.1f, 0.3f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, MayDefineProductsOfMatricesThemselves) {
    constexpr Program kPrograms[] = {
        {"typedef float2x2 Turn; Turn mul(Turn a, half2x2 b) { return a + b; }\n"
         "float4 main() : COLOR { float2x2 a = { 0.1, 0.2, 0.3, 0.4 }; float3x3 b = 0.3;\n"
         "    return float4(mul(a, a)[0], mul(b, b)[0][0], 1); }",
         0.2f, 0.4f, 0.27f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, TakeArraysOfAnyLength) {
    constexpr Program kPrograms[] = {
        {"float sum(float a[]) { float s = 0; for (int i = 0; i < a.length; ++i) s += a[i];\n"
         "    return s; }\n"
         "float last(float a[]) { return a[2]; }\n"
         "float both(float a[], float b[]) { return sum(a) + sum(b); }\n"
         "float4 main() : COLOR { float two[2] = { 0.1, 0.2 }, three[3] = { 0.1, 0.1, 0.4 };\n"
         "    return float4(sum(two), last(three), both(three, two), 1); }",
         0.3f, 0.4f, 0.9f},
        {"static const int kCount = 2;\n"
         "float sum(float a[]) { float s = 0; for (int i = 0; i < a.length; ++i) s += a[i];\n"
         "    return s; }\n"
         "float4 main() : COLOR { float named[kCount] = { 0.1, 0.2 }, more[(kCount + 1)];\n"
         "    more[0] = more[1] = more[2] = 0.2; float open[] = { 0.1, 0.1, 0.1, abs(0.1) };\n"
         "    return float4(sum(named), sum(more), sum(open), 1); }",
         0.3f, 0.6f, 0.4f},
        {"struct Ray { float length; }; uniform float pair[2] = { 0.1, 0.3 }, ray[3];\n"
         "float4 main() : COLOR { float w[4]; float s = 0; Ray ray; ray.length = 0.2;\n"
         "    for (int i = 0; i < pair.length; ++i) s += pair[i];\n"
         "    return float4(s, w.length * 0.1, ray.length, 1); }",
         0.4f, 0.4f, 0.2f},
        {"static const int kCount = 4 - 1;\n"
         "float sum(float a[]) { float s = 0; for (int i = 5; i > 0; s += a[i]) --i; return s; }\n"
         "float4 main() : COLOR { float w[2 * kCount - 1], v[(kCount + 0x1) / 2];\n"
         "    w[0] = w[1] = w[2] = w[3] = w[4] = 0.1; return float4(sum(w), v.length * 0.1, 0, 1); "
         "}",
         0.5f, 0.2f, 0},
        {"uniform float w[5] = { 1, 0, 0, 0, 0 }; float few(float w[2]) { return w.length; }\n"
         "float some() { const int n = 3; if (w[0] > 0) { float w[n]; w[0] = 1; } return w.length; "
         "}\n"
         "float more() { const int n = 4; float w[n]; return w.length; }\n"
         "float4 main() : COLOR { float w[2] = { 0, 0 };\n"
         "    return float4(few(w), some(), more(), 10) * 0.1; }",
         0.2f, 0.5f, 0.4f},
        {"uniform float a[1], b[2], c[3], d[4], e[5], f[6], g[7], h[8], i[9], j[10], k[11];\n"
         "float sum(float x[], float y[], float z[]) { return x.length + y.length + z.length; }\n"
         "float4 main() : COLOR {\n"
         "    return (sum(a, b, c) + sum(d, e, f) + sum(g, h, i) + sum(i, j, k)) * 0.01; }",
         0.75f, 0.75f, 0.75f},
        {"uniform float rows[2][3] = { { 0.1, 0.2, 0.3 }, { 0.1, 0.1, 0.1 } };\n"
         "float sum(float a[]) { float s = 0; for (int i = 0; i < a.length; ++i) s += a[i];\n"
         "    return s; }\n"
         "float4 main() : COLOR { return float4(sum(rows[0]), sum(rows[1]), 0, 1); }",
         0.6f, 0.3f, 0},
        {"uniform float pair[2] = { 0.1, 0.3 };\n"
         "float4 main() : COLOR { float a[] = pair; return float4(a[0], a[1], 0, 1); }",
         0.1f, 0.3f, 0},
        {"struct Light { float level; } first, lights[4];\n"
         "float count(Light a[]) { return a[0].level + a.length; }\n"
         "float4 main() : COLOR { return float4(count(lights), lights.length, 0, 10) * 0.1; }",
         0.4f, 0.4f, 0},
        {"uniform float3 tints[] = { {0.1, 0.2, 0.3}, {0.1, 0.1, 0.1}, }; uniform float mix[3];\n"
         "float4 main() : COLOR { float a[2], b[4]; float3 s = 0;\n"
         "    for (int i = 0; i < tints.length; ++i) s += tints[i];\n"
         "    return float4(s.x * tints.length, b.length * 0.1, mix.length * 0.1, 1); }",
         0.4f, 0.4f, 0.3f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, ReadTheElementThatAnIndexNamesNow) {
    constexpr Program kPrograms[] = {
        {"uniform float w[4] = { 0.1, 0.2, 0.3, 0.4 }; static const float kSteps = 3;\n"
         "float pick(float a[], const float more, int n = 2) { return a[n] + more; }\n"
         "float4 main() : COLOR {\n"
         "    return float4(pick(w, 0, 0), pick(w, 0.2), w[kSteps / 2 * 2], 1); }",
         0.1f, 0.5f, 0.4f},
        {"static const int i = 1; uniform float w[2] = { 0.1, 0.3 };\n"
         "float sum(float a[]) { float s = 0;\n"
         "    for (int i = 0; i < 2; ++i) if (a[i] > 1) s = 1; else s += a[i]; return s; }\n"
         "float4 main() : COLOR { return sum(w); }",
         0.4f, 0.4f, 0.4f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, PassValuesWithoutSemantics) {
    constexpr Program kPrograms[] = {
        {R"(struct Point { float4 place : POSITION; float3 tint; float2 uv[2]; float k; };
Point vertexMain(float4 place : POSITION) { Point p; p.place = place; p.tint = float3(0.1, 0.2, 0.3);
    p.uv[0] = 0; p.uv[1] = float2(0.4, 0.5); p.k = 2; return p; }
float4 main(Point p) : COLOR { return float4(p.tint * p.k, 1) + float4(p.uv[1], 0, 0); })",
         0.6f, 0.9f, 0.6f},
        {R"(void vertexMain(float4 place : POSITION, out float4 o : POSITION, out float3 tint,
    out half k) { o = place; tint = float3(0.1, 0.2, 0.3); k = place.x + 2; }
float4 main(float2 uv : TEXCOORD0, half k, float3 tint) : COLOR { return float4(tint * k, 1); })",
         0.194f, 0.387f, 0.581f},
        {R"(struct Inner { float a, b; }; struct Outer { Inner inner[2]; };
void vertexMain(inout float4 place : POSITION, out Outer o) {
    for (int i = 0; i < 2; ++i) { o.inner[i].a = 0.1 + i * 0.2; o.inner[i].b = 0.2 + i * 0.2; } }
float4 main(Outer read) : COLOR {
    return float4(read.inner[0].a, read.inner[1].a, read.inner[1].b, 1); })",
         0.1f, 0.3f, 0.4f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, PassMatrices) {
    constexpr Program kPrograms[] = {
        {R"(void vertexMain(inout float4 place : POSITION, out float3x3 turn : TEXCOORD1) {
    turn = float3x3(0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9); }
float4 main(float3x3 turn : TEXCOORD1) : COLOR { return float4(mul(turn, float3(1, 0, 0)), 1); })",
         0.1f, 0.4f, 0.7f},
        {R"(void vertexMain(inout float4 place : POSITION, out float2x3 turn : TEXCOORD1) {
    turn = float2x3(0.1, 0.2, 0.3, 0.4, 0.5, 0.6); }
float4 main(float3 row : TEXCOORD2) : COLOR { return float4(row, 1); })",
         0.4f, 0.5f, 0.6f},
        {R"(struct Point { float4 place : POSITION; float3x2 turns[2]; };
Point vertexMain(float4 place : POSITION) { Point p; p.place = place;
    p.turns[0] = 0; p.turns[1] = float3x2(0.1, 0.2, 0.3, 0.4, 0.5, 0.6); return p; }
float4 main(Point p) : COLOR { return float4(p.turns[1][2], p.turns[1]._m01 + p.turns[0]._m00, 1); })",
         0.5f, 0.6f, 0.2f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, WriteSeveralElementsOfAMatrix) {
    constexpr Program kPrograms[] = {
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3x3 m = 0; m._m00_m11 = c.xy;
    m._13_31 = 0.3; return float4(m[0][0], m[1].y, m[0].z * m[2].x * 10, 1); })",
         0.7f, 0.8f, 0.9f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float4x4 m = 0.1; m._m00_m11_m22 += c - 0.5;
    m._m00_m11 *= 2; if (all(m._m00_m11 == m._m00_m11)) m._m33_m32_m31_m30 = float4(0, 0, 0, 1);
    return float4(m._m00_m11_m22 * m._m30, 1); })",
         0.6f, 0.8f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float2x2 m[2]; float2 k = m[1]._m01_m10 = c.yx;
    for (m[0]._11_22 = 0.2, m[0]._12_21 = (0.1, 0.4); k.x < 0; k.x++); return float4(k, m[0][0]); })",
         0.8f, 0.7f, 0.2f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, InvertMatrices) {
    constexpr Program kPrograms[] = {
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float2x2 m = { 4, 7, 2, 6 };
    float2x2 n = inverse(m * (c.x / 0.7)); return float4(n[0].x, -n[0].y, -n[1].x + n[1].y, 1); })",
         0.6f, 0.7f, 0.6f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    float3x3 n = inverse(float3x3(1, 2, 3, 0, 1, 4, 5, 6, 0) * (c.x / 0.7));
    return float4(-n[0].x / 100, n[0].y / 100, n[1].z / 10 + n[2].x / 10, 1); })",
         0.24f, 0.18f, 0},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    float4x4 m = { 2, 0.5, c.x, 1, 0, 3, 1, c.y, 1, c.z, 4, 0, 0.5, 1, 0, 2 };
    float4 back = mul(inverse(m), mul(m, float4(0.2, 0.4, 0.6, 0.8)));
    float4 turned = mul(mul(float4(0.2, 0.4, 0.6, 0.8), m), inverse(m));
    return float4(back.xy, turned.zw); })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    float4x4 n = inverse(float4x4(2, 0, 0, -1, 0, 4, 0, -2, 0, 0, 5, c.x, 0, 0, 0, 1));
    return float4(n._m00_m11_m22, 1) + float4(0, 0, n._m23 + n._m03, 0); })",
         0.5f, 0.25f, 0.56f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, WorkOnBits) {
    constexpr Program kPrograms[] = {
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = c.x * 10 + 0.5;
    return float4((n & 3) | (n << 2 & 4), ~n + 10, (n ^ 5) + (-n >> 1), 10) / 10; })",
         0.7f, 0.2f, 0},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = c.x * 10 + 0.5;
    return float4(bitCount(n), findMSB(n), findLSB(n * 4), 10) / 10; })",
         0.3f, 0.2f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = c.x * 1000 + 0.5; // 1010111100
    return float4(bitfieldExtract(n, 3, 4), bitfieldExtract(n, 2, 3) + 5,
                  bitfieldInsert(n, 2, 3, 9) - 12, 10) / 10; })",
         0.7f, 0.4f, 0.8f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = c.x * 10 + 0.5;
    return float4(bitfieldReverse(n << 29) + 1, intBitsToFloat(floatToIntBits(c.y) - (1 << 23)),
                  floatToRawIntBits(c.x * 0 + 1) >> 23, 127) / float4(10, 1, 127, 127); })",
         0.8f, 0.4f, 1},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float both = pack_2half(half2(c.xy));
    half2 two = unpack_2half(both); return float4(two, both == c.x, 1); })",
         0.7f, 0.8f, 0},
        {R"(uniform samplerRECT pixels; uniform sampler2D image;
float4 main(float2 uv : TEXCOORD0) : COLOR { int n = uv.x * 16; float3 c = tex2D(image, uv).rgb;
    return float4(n & 1 ? texRECT(pixels, float2(0.5)).rgb : c, 1) * (n >> 2 ? 0.5 : 1); })",
         0.25f, 0.05f, 0.45f},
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
        {"const sampler2D image; static const samplerRECT pixels;\n"
         "float4 main() : COLOR { return tex2D(image, float2(0.5)) + 0 * texRECT(pixels, "
         "float2(0.5)); }",
         0.2f, 0.4f, 0.6f},
        {"typedef sampler2D Image; static const Image image; const float4x4 columns;\n"
         "float4 main() : COLOR { return tex2D(image, float2(0.5)) + columns[0].x; }",
         0.3f, 0.5f, 0.7f},
        {"struct Surface { sampler2D map; }; const Surface surface;\n"
         "float4 main() : COLOR { return tex2D(surface.map, float2(0.5)); }",
         0.9f, 0.8f, 0.7f},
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
        "struct Light { float3 tint; float level[2]; sampler2D map; };\nuniform Light lights[2];\n";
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
        "uniform float w[2] = { 1, 1 };\n"
        "float4 main(float2 uv : TEXCOORD0) : COLOR { float3 c = 0;\n"
        "    for (int i = 0; i < 2; ++i) c += float3(lights[i].tint * w[i]) *\n"
        "        max(tex2D(lights[i].map, uv).rgb, lights[i].level[1]); return float4(c, 1); }",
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
        {"uniform float textureSize = 0.1, mix = 0.2, fract = 0.3;\n"
         "float4 main() : COLOR { return float4(textureSize, mix, fract, 1); }",
         0.1f, 0.2f, 0.3f},
        {"float mix(float a) { return a * 0.5; } float4 main() : COLOR { float vec3 = 0.4, fract = "
         "0.2;\n"
         "    return float4(vec3, fract, mix(0.2), 1); }",
         0.4f, 0.2f, 0.1f},
    };
    Expect(kPrograms);
}

TEST_F(CgPrograms, AreWrittenInManyWays) {
    constexpr Program kPrograms[] = {
        {R"(/* a */ float4 /* b */ main(/* none */ void) // c {
    : /* d */ COLOR /* e */ { // f }
    return /* g */ float4(0.2, /* 0.9, */ 0.4, 0.6, 1); /* } */ })",
         0.2f, 0.4f, 0.6f},
        {R"(#define SCALE(a, b) ((a) * \
    (b))
#define COUNT 3
#ifdef COUNT
static float w[COUNT] = { 0.1, 0.2, 0.3 };
#endif
float4 main() : COLOR { float s = 0; for (int i = 0; i < COUNT; i++) s += SCALE(w[i], 0.5 + 0.5);
    return s; })",
         0.6f, 0.6f, 0.6f},
        {R"(float4 main() : COLOR { float s = 0;
    for (int i = 0, j = 4; i < j; i++, j--) s += 0.2; return float4(s, 1. * .5f, 1e-1, 1);
    })",
         0.4f, 0.5f, 0.1f},
        {R"(float4 main() : COLOR { float s = 0;
    for (int i = 0; i < 10; i++) { if (i == 1) continue; if (i > 4) break; s += 0.1; }
    return s; })",
         0.4f, 0.4f, 0.4f},
        {R"(typedef struct { float3 tint; float k; } Look;
float4 main() : COLOR { Look l; l.tint = float3(0.2, 0.4, 0.6); l.k = 0.5;
    return float4(l.tint * l.k, 1); })",
         0.1f, 0.2f, 0.3f},
        {R"(struct Inner { float3 tint; }; struct Outer { Inner inner[2]; float k; };
void fill(out Outer o, in float k) { o.inner[0].tint = k; o.inner[1].tint = float3(k, 0.5, 0.6);
    o.k = 1; }
float4 main() : COLOR { Outer o; fill(o, 0.3); return float4(o.inner[1].tint * o.k, 1);
    })",
         0.3f, 0.5f, 0.6f},
        {R"(float3 shade(float3 c, float k);
float4 main(float4 c : COLOR0) : COLOR { return float4(shade(c.rgb, 2), 1); }
float3 shade(float3 c, float k) { return c * k; })",
         0.2f, 0.4f, 0.6f},
        {R"(void split(float3 c, out float a, out float2 b) { a = c.x; b = c.yz; }
float4 main(float3 c : TEXCOORD1) : COLOR { float4 r = 1; split(c, r.z, r.xy); return r;
    })",
         0.8f, 0.9f, 0.7f},
        {R"(float4 main(float4 c : COLOR1) : COLOR { float3 a = c; a[1] = 0.1; a.z -= .1; a.x++;
    a.x--; return float4(a, 1); })",
         0.4f, 0.1f, 0.5f},
        {R"(float4 main(float4 c : COLOR1) : COLOR { float k = 0.5;
    return float4(k.xxx * (float3)c + (0.1).xxx, (half)1); })",
         0.3f, 0.35f, 0.4f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    return float4((c.x > 0.5) * 0.5, (c.x < 0.5) + 0.25, 5 / 2 * 0.1, 1); })",
         0.5f, 0.25f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    return float4(max(c.x, 0), min(c, 0.5).y, pow(c, 2).z, 1); })",
         0.7f, 0.5f, 0.81f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    return float4(lerp(c, 0, 0.5).x, clamp(c, 0, 0.75).yx * 0.5, 1); })",
         0.35f, 0.375f, 0.35f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { half1 h = c.x; fixed3 f = (fixed3)c;
    float1 g = 0.2;
    return half4(h, f.g, g, 1.0h); })",
         0.7f, 0.8f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float k;
    if (c.x > 0.8) k = 0.1; else if (c.x > 0.6) { k = 0.2; } else k = 0.3;
    return c.y > 0.9 ? 1 : c.y > 0.7 ? k : 0; })",
         0.2f, 0.2f, 0.2f},
        {R"(float4 main() : COLOR { const float3 t[2] = { { 0.1, 0.2, 0.3 }, { 0.4, 0.5, 0.6 } };
    return float4(t[0] + t[1].zyx, 1); })",
         0.7f, 0.7f, 0.7f},
        {R"(float4 main() : COLOR { float3 t = float3(1, 0, 0), b = float3(0, 0, 1),
    n = float3(0, 1, 0);
    return float4(mul(float3x3(t, b, n), float3(0.2, 0.4, 0.6)), 1); })",
         0.2f, 0.6f, 0.4f},
        {R"(float4 main() : COLOR { float2x2 a = float2x2(0.1, 0.2, 0.3, 0.4), b = float2x2(0, 1,
    1, 0);
    float2x2 c = mul(a, b); return float4(c[0], c[1][0], 1); })",
         0.2f, 0.1f, 0.4f},
        {R"(float4 main() : COLOR { float2x2 a = float2x2(0.1, 0.2, 0.3, 0.4);
    float2x2 c = a * 2 + a; return float4(c[0].y, c._m10, c._11, 1); })",
         0.6f, 0.9f, 0.3f},
        {R"(float4 main() : COLOR { half2x3 m = half2x3(0.1, 0.2, 0.3, 0.4, 0.5, 0.6);
    return float4(mul(m, half3(1, 0, 1)), mul(float2(0, 1), m).y, 1); })",
         0.4f, 1.0f, 0.5f},
        {R"(float4 main() : COLOR { return float4(cross(float3(0, 1, 0), float3(0.5, 0,
    0)) + 0.5, 1); })",
         0.5f, 0.5f, 0},
        {R"(float mad(float a, float b, float c) { return a * b + c; } float rcp(float a) {
    return 1 / a; }
float mod(float a, float b) { return a - b * floor(a / b); }
float4 main() : COLOR { return float4(mad(0.5, 0.5, 0.1), rcp(4), mod(-0.2, 0.5), 1);
    })",
         0.35f, 0.25f, 0.3f},
        {R"(float noise(float2 p) { return frac(p.x + p.y); } float luminance(float3 c) {
    return dot(c, float3(0.3, 0.59, 0.11)); }
float4 main() : COLOR { return float4(noise(float2(0.7, 0.5)), luminance(0.5), 0, 1);
    })",
         0.2f, 0.5f, 0},
        {R"(float4 main() : COLOR { float distance = 0.2, dot = 0.3, flat = 0.4;
    return float4(distance, dot, flat, 1); })",
         0.2f, 0.3f, 0.4f},
        {R"(float4 main() : COLOR { float smooth = 0.1, triangle = 0.2, buffer = 0.1,
    active = 0.1, layout = 0.1, attribute = 0.1;
    return float4(smooth + triangle, buffer + active, layout + attribute, 1);
    })",
         0.3f, 0.2f, 0.2f},
        {R"(float4 main() : COLOR { float varying = 0.1, precise = 0.2, shared = 0.1,
    common = 0.1, patch = 0.1, uint = 0.1;
    return float4(varying + precise, shared + common, patch + uint, 1); })",
         0.3f, 0.2f, 0.2f},
        {R"(float4 main() : COLOR { float pass = 0.1, technique = 0.2, highp = 0.1, mod = 0.1,
    centroid = 0.1, subroutine = 0.1;
    return float4(pass + technique, highp + mod, centroid + subroutine, 1); })",
         0.3f, 0.2f, 0.2f},
        {R"(struct V { float4 position : POSITION; float3 more : TEXCOORD1; }; struct F {
    half4 color : COLOR; };
void main(in V IN, out F OUT) { OUT.color.rgb = IN.more; OUT.color.a = 1; })",
         0.7f, 0.8f, 0.9f},
        {R"(struct A { float4 p : POSITION; }; struct B { float4 p : POSITION; float4 c : COLOR;
    };
B vertexMain(A IN, uniform float k = 0.5) { B OUT = (B)0; OUT.p = IN.p;
    OUT.c = float4(k, k * 0.5, 0, 1); return OUT; }
float4 main(B IN) : COLOR { return IN.c; })",
         0.5f, 0.25f, 0},
        {R"(uniform sampler2D image : register(s0) = sampler_state {
    minFilter = LinearMipMapLinear; magFilter = Linear; };
float4 main(float2 uv : TEXCOORD0) : COLOR { float3 n = tex2D(image, uv).xyz * 2 - 0.4;
    return float4(n * 0.5, 1); })",
         0, 0.2f, 0.4f},
        {R"(uniform sampler2D image;
float4 main(float2 uv : TEXCOORD0) : COLOR { float3 c = tex2D(image, uv); half3 s = 0;
    for (int x = -1; x <= 1; x++) for (int y = -1; y <= 1;
    y++) s += tex2D(image, uv + float2(x, y) / 16).rgb;
    return float4(s / 9 * 0.5 + c * 0.5, 1); })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 main(float2 uv : TEXCOORD0) : COLOR { return float4(0.3, 0.4, 0.5, 1); }
technique T0 < string Script = "Pass=p0;"; > { pass p0 < string S = "a}"; > {
    DepthTestEnable = true; FragmentProgram = compile latest main(); } }
technique { pass { FragmentProgram = compile fp40 main(); } })",
         0.3f, 0.4f, 0.5f},
        {R"(float sum(float a[3]) { return a[0] + a[1] + a[2]; } void set(out float a[3]) {
    for (int i = 0; i < 3; i++) a[i] = 0.1 * i; }
float4 main() : COLOR { float a[3]; set(a); return sum(a); })",
         0.3f, 0.3f, 0.3f},
        {R"(uniform float2 a[2][2] = { { {0.1, 0.2}, {0.3, 0.4} }, { {0.5, 0.6}, {0.7, 0.8} } };
float4 main() : COLOR { return float4(a[1][0], a[0][1].x, 1); })",
         0.5f, 0.6f, 0.3f},
        {R"(static float total = 0; void add(float k) { total += k; }
float4 main() : COLOR { add(0.1); add(0.3); return total; })",
         0.4f, 0.4f, 0.4f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int3 i = int3(c * 10 + 0.5);
    int n = i.x % 4; i.y /= 3; i.z %= 4;
    return float4(n, i.y, i.z, 10) * 0.1; })",
         0.3f, 0.2f, 0.1f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float a = 5.7; a %= 1;
    return float4(a, 1 - c.x % 0.5, (c.x + c.y) % 1, 1); })",
         0.7f, 0.8f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    float2 a = fmod(c.xy * 3, 1), b = fmod(c.x, 0.4); return float4(a, b.y, 1);
    })",
         0.1f, 0.4f, 0.3f},
        {R"(float4 main(float4 c : COLOR) : COLOR { bool on = c.r; bool2 b = bool2(true, false);
    return on && b.x || b.y ? float4(0.5) : float4(0); })",
         0.5f, 0.5f, 0.5f},
        {R"(float4 main(float4 c : COLOR) : COLOR {
    float3 r = refract(float3(0, 0, -1), float3(0, 0, 1), 0.8);
    return float4(-r.z * 0.5, atan2(1, 1), degrees(radians(0.3)), 1); })",
         0.5f, 0.785f, 0.3f},
        {R"(float4 main(float4 c : COLOR) : COLOR { float a, b; a = b = 0.3; { float a = 0.9;
    b += a * 0; } return float4(a, b, (a, b), 1); })",
         0.3f, 0.3f, 0.3f},
        {R"(float4 main() : COLOR { float cast = 0.1, external = 0.2, highp = 0.1,
    noinline = 0.1, superp = 0.1, gl = 0.1;
    return float4(cast + external, highp + noinline, superp + gl, 1); })",
         0.3f, 0.2f, 0.2f},
        {R"(uniform float time = 0.1, scale = 0.2;
    uniform float3 color = float3(0.1, 0.2, 0.3), normal, light;
float4 main(uniform float3 tint = { 0.1, 0.1, 0.1 }) : COLOR { float3 color2 = color + tint;
    return float4(color2 + time + normal * light, 1); })",
         0.3f, 0.4f, 0.5f},
        {R"(uniform sampler2D image;
float4 main(float2 uv : TEXCOORD0) : COLOR { sampler2D s = image; return tex2D(s, uv);
    })",
         0.2f, 0.4f, 0.6f},
        {R"(uniform sampler2D image; struct Look { float2 uv; float k; };
float4 get(uniform sampler2D s, Look l) { return tex2D(s, l.uv) * l.k; }
float4 main(float2 uv : TEXCOORD0) : COLOR { Look l = { uv, 0.5 }; return get(image, l);
    })",
         0.1f, 0.2f, 0.3f},
        {R"(uniform sampler2D image[2]; float4 main(float2 uv : TEXCOORD0) : COLOR {
    return tex2D(image[0], uv) * 0 + 0.5; })",
         0.5f, 0.5f, 0.5f},
        {R"(uniform sampler image; float4 main(float2 uv : TEXCOORD0) : COLOR {
    return tex2D(image, uv); })",
         0.2f, 0.4f, 0.6f},
        {R"(texture2D file; sampler2D image = sampler_state { texture = (file); AddressU = Wrap;
    MipFilter = None; };
float4 main(float2 uv : TEXCOORD0) : COLOR0 { return tex2D(image, uv); })",
         0.2f, 0.4f, 0.6f},
        {R"(uniform sampler2D image; float4 main(float4 uv : TEXCOORD0) : COLOR {
    return tex2D(image, uv.xy) + tex2D(image, float3(uv.xy, 0.5)) * 0; })",
         0.2f, 0.4f, 0.6f},
        {R"(uniform sampler1D ramp; float4 main(float2 uv : TEXCOORD0) : COLOR {
    return tex1D(ramp, uv.x) * 0 + 0.5; })",
         0.5f, 0.5f, 0.5f},
        {R"(uniform sampler2D image; float4 main(float2 uv : TEXCOORD0) : COLOR {
    return tex2Dbias(image, float4(uv, 0, 0)) * 0.5 + 0.5 * tex2Dlod(image, float4(0.5));
    })",
         0.2f, 0.4f, 0.6f},
        {R"(uniform samplerRECT pixels; float3 at(samplerRECT s, float2 p) {
    return texRECT(s, p).rgb; }
float4 main(float2 p : WPOS) : COLOR { return float4(at(pixels, p * 0 + 0.5), 1);
    })",
         0.5f, 0.1f, 0.9f},
        {R"(struct Light { float3 dir; float3 tint; }; uniform Light sun = {
    {0, 0, 1}, {0.5, 0.4, 0.3} };
float3 diffuse(Light l, float3 n) { return max(0, dot(n, l.dir)) * l.tint; }
float4 main() : COLOR { return float4(diffuse(sun, float3(0, 0, 1)), 1); })",
         0.5f, 0.4f, 0.3f},
        {R"(struct A { float x, y; float3 c; float f() { return x + y; } };
float4 main() : COLOR { A a; a.x = 0.1; a.y = 0.2; a.c = 0.5; A b = a; b.x = 0.3;
    return float4(a.f(), b.f(), b.c.x, 1); })",
         0.3f, 0.5f, 0.5f},
        {R"(void vertexMain(inout float4 p : POSITION, out float3 n : TEXCOORD0,
    out half4 c : COLOR1) { n = 0.2; c = 0.3; }
float4 main(float3 n : TEXCOORD0, half4 c : COLOR1) : COLOR { return float4(n + c.rgb, 1);
    })",
         0.5f, 0.5f, 0.5f},
        {R"(void vertexMain(float4 position : POSITION, float3 normal : NORMAL,
    float4 color : COLOR, float2 uv : TEXCOORD0,
  out float4 oPosition : POSITION, out float4 oColor : COLOR) {
    oPosition = float4(position.xyz, 1); oColor = float4(uv * 0 + 0.3, 0.2, 1); }
void main(float4 color : COLOR, out float4 oColor : COLOR) { oColor = color;
    })",
         0.3f, 0.3f, 0.2f},
        {R"(void vertexMain(float4 p : POSITION, out float4 o : POSITION, out float s : PSIZE,
    out float4 c : COLOR0, out float4 b : BCOL0) { o = p; s = 2; c = 0.3; b = 0.3; }
float4 main(float4 c : COLOR0) : COLOR { return c; })",
         0.3f, 0.3f, 0.3f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 d = c; d.xy = d.yx; d.zyx.x = 0.5;
    return d.xyzz; })",
         0.8f, 0.7f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 d = c.zzz - c;
    float e = dot(c.xy, float2(1, -1)); return float4(d.xy, -e, 1); })",
         0.2f, 0.1f, 0.1f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int a = 7, b = 2; float f = a / b;
    int i = 2.7; return float4(f, i, -7 / 2 + 5, 10) / 10; })",
         0.3f, 0.2f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = 0; for (int i = 0; i < 8;
    i++) if (i % 2 == 0) n++; return n * 0.1; })",
         0.4f, 0.4f, 0.4f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 r = c; if (all(c > 0.5)) r = 0.2;
    if (any(c < 0)) { r = 1; } if (!any(c == 2)) r.y = 0.3; return r.xyzz; })",
         0.2f, 0.3f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 r = c > 0.75 ? 0.2 : c;
    return float4(r, 1); })",
         0.7f, 0.2f, 0.2f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { clip(c.x - 0.1); clip(c);
    return float4(sign(-c.x) + 1.5, exp(0) * 0.5, log10(10) * 0.3, 1); })",
         0.5f, 0.5f, 0.3f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    float3 n = faceforward(float3(0, 0, 0.5), float3(0, 0, 1), float3(0, 0, 1));
    return float4(-n.zz, fwidth(c.x) + 0.1, 1); })",
         0.5f, 0.5f, 0.1f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float4x4 m = {
    {0.1, 0.2, 0.3, 0}, {0.4, 0.5, 0.6, 0}, {0, 0, 0, 0}, {0, 0, 0, 1} };
    float3x4 n = (float3x4)m; return float4(mul(n, float4(1, 0, 0, 0)).xy, mul(float3(1, 0, 0),
    (float3x3)m).y, 1); })",
         0.1f, 0.4f, 0.2f},
        {R"(float4 main() : COLOR { float3x3 m = 0; m[0][1] = 0.3; m[2].x = 0.4; m._m11 = 0.5;
    m[1].z += 0.1; return float4(m[0].y, m[2][0], m[1].y + m[1].z, 1); })",
         0.3f, 0.4f, 0.6f},
        {R"(uniform float4x4 bones[2] = { float4x4(0.1,0,0,0, 0,0.2,0,0, 0,0,0.3,0, 0,0,0,1),
    float4x4(0.4,0,0,0, 0,0.5,0,0, 0,0,0.6,0, 0,0,0,1) };
float4 main() : COLOR { return mul(bones[1], float4(1)); })",
         0.4f, 0.5f, 0.6f},
        {R"(uniform float3x3 m = float3x3(0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9);
float4 main() : COLOR { return float4(mul(transpose(m), float3(1, 0, 0)) + m._m00_m00_m00, 1);
    })",
         0.2f, 0.3f, 0.4f},
        {R"(uniform float4x4 columns; float4 main() : COLOR { float4x4 m = mul(columns, columns);
    float4 v = columns[0]; return float4(v.xyz + m[3].xyz, 1); })",
         0.1f, 0.4f, 0.7f},
        {R"(#define PI 3.14159265
#define SQ(x) ((x)*(x))
#if defined(PI) && !defined(NOTHING)
float f(float x) { return SQ(x) + sin(PI) ; }
#elif 1
#error no
#endif
#undef PI
#pragma something
float4 main() : COLOR { return f(0.5); })",
         0.25f, 0.25f, 0.25f},
        {R"(#define TAP(dx, dy) tex2D(image, uv + float2(dx, dy) * 0.01).rgb
uniform sampler2D image;
float4 main(float2 uv : TEXCOORD0) : COLOR { float3 c = TAP(-1, 0) + TAP(1, 0);
    return float4(c / 2.0f, 1); })",
         0.2f, 0.4f, 0.6f},
        {R"(#ifdef CG
float4 main() : COLOR { return 0.2; }
#else
float4 main() : COLOR { return 0.2; }
#endif)",
         0.2f, 0.2f, 0.2f},
        {R"(const float weights[3] = { 0.1, 0.2, 0.3 }; const float2 at[] = {
    float2(0.1, 0.2), float2(0.3, 0.4) };
float4 main() : COLOR { float s = 0; for (int i = 0; i < 3; i++) s += weights[i];
    return float4(s, at[1], 1); })",
         0.6f, 0.3f, 0.4f},
        {R"(inline float f(const float a, const in float b) { return a - b; }
    static inline half g(half a) { return a; }
float4 main() : COLOR { return float4(f(0.5, 0.2), g(0.2), 0, 1); })",
         0.3f, 0.2f, 0},
        {R"(float f(float a, float b = 0.2) { return a + b; } float4 main() : COLOR {
    return float4(f(0.1), f(0.1, 0.1), 0, 1); })",
         0.3f, 0.2f, 0},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 a = { c.x, c.yz }; float4 b = {
    a.xy, 0.5, 1 }; return b; })",
         0.7f, 0.8f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { half3 h = half3(c); h = h * 2.0h - 1.0h;
    fixed f = h.x; return fixed4(f, h.g, h.b, 1); })",
         0.4f, 0.6f, 0.8f},
        {R"(float point(float3 point) { return point.x; } float3 line(float3 c) { return c; }
    float4 main(float3 texture : TEXCOORD1) : COLOR {
    return float4(point(texture), line(texture).yz, 1); })",
         0.7f, 0.8f, 0.9f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float2 s; sincos(0, s.x, s.y);
    float3 q = c; q.x = saturate(q.x * 2) - 0.5; return float4(s.yx * 0.5, q.x, 1);
    })",
         0.5f, 0, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1, float4 w : WPOS, uniform float k = 0.5) : COLOR {
    return float4(c * k, w.x > 0); })",
         0.35f, 0.4f, 0.45f},
        {R"(float4 main(varying float3 c : TEXCOORD1) : COLOR { return float4(c, 1).xyzw;
    };)",
         0.7f, 0.8f, 0.9f},
        {R"(struct Out { float4 color : COLOR0; }; Out main(float3 c : TEXCOORD1) { Out o = {
    float4(c, 1) }; return o; })",
         0.7f, 0.8f, 0.9f},
        {R"(struct A { float4 p : POSITION; float4 c[2] : TEXCOORD2; };
A vertexMain(float4 p : POSITION) { A a; a.p = p; a.c[0] = 0.2; a.c[1] = 0.4; return a; }
float4 main(A a) : COLOR { return a.c[0] + a.c[1]; })",
         0.6f, 0.6f, 0.6f},
        {R"(struct A { float4 c[2] : COLOR0; }; float4 main(A a) : COLOR { return a.c[1];
    })",
         0.4f, 0.5f, 0.6f},
        {"\xEF\xBB\xBF"
         R"(void vertexMain(float4 p : POSITION, out float4 o : POSITION) { o = p;
    } float4 main() : COLOR { return 0.5; })",
         0.5f, 0.5f, 0.5f},
        {"// gr\xC3\xBC\xC3\x9F /* \xFC\n"
         R"(float4 main() : COLOR { /* // */ return 0.5; /* é */ })",
         0.5f, 0.5f, 0.5f},
        {"#line 3\r\nfloat4 main() : COLOR\r\n{\r\n\treturn 0.5; // a \\\r\n}\r\n}", 0.5f, 0.5f,
         0.5f},
        {R"(float4 main() : COLOR { float lit = 0.1, trunc = 0.2, Texture = 0.3;
    return float4(lit, trunc, Texture, 1); })",
         0.1f, 0.2f, 0.3f},
        {R"(float3 reflect(float3 a, float3 b) { return 0.1; } float saturate(float a) {
    return 0.2; } float fmod(float a, float b) { return 0.3; }
float4 main() : COLOR { return float4(reflect(float3(1), float3(1)).x, saturate(0.9), fmod(1.0,
    2.0), 1); })",
         0.1f, 0.2f, 0.3f},
        {R"(struct A { float3 c; } a = { {0.1, 0.2, 0.3} }; float4 v; float4 main() : COLOR {
    return float4(a.c, 1) + v; })",
         0.1f, 0.2f, 0.3f},
        {R"(uniform bool on[2] = { true, false }; uniform half4x4 m = {
    0.1,0,0,0, 0,0.2,0,0, 0,0,0.3,0, 0,0,0,1 };
float4 main() : COLOR { if (on[1]) return 0; return on[0] ? mul(m, half4(1)) : 0;
    })",
         0.1f, 0.2f, 0.3f},
        {R"(float4 main() : COLOR { float4 c = 0, d; for (half i = 0; i < 3; i += 1) { d = 0.1;
    c += d; } if (c.x > 2) ; return c; })",
         0.3f, 0.3f, 0.3f},
        {R"(struct A { float4 p : POSITION; float4 q : TEXCOORD0; float3 n : TEXCOORD1; };
A vertexMain(float4 p : POSITION, uniform float4x4 modelViewProj : state.matrix.mvp) { A a;
    a.p = mul(modelViewProj, p); a.q = p; a.n = normalize(float3(0, 0, 2)); return a; }
float4 main(A a, uniform float3 eye = float3(0, 0, 1), uniform float shine = 2) : COLOR {
    float3 h = normalize(eye + float3(0, 0, 1));
    float4 l = lit(dot(a.n, eye), dot(a.n, h) * 0.5, shine); return float4(l.y * 0.5, l.z, 0, 1);
    })",
         0.5f, 0.25f, 0},
        {R"(float4 main(float4 p : WPOS, float2 uv : TEXCOORD0) : COLOR {
    float2 cell = floor(p.xy / 4); bool odd = fmod(cell.x + cell.y, 2) == 1;
    float3 c = odd ? float3(1, 0, 0) : float3(0, 0, 0.5); return float4(c, 1); })",
         0, 0, 0.5f},
        {R"(float3 hsv(float h, float s, float v) {
    float3 k = abs(frac(h + float3(1, 2.0/3, 1.0/3)) * 6 - 3);
    return v * lerp(float3(1), saturate(k - 1), s); }
float4 main() : COLOR { return float4(hsv(1.0 / 3, 0.5, 0.8), 1); })",
         0.4f, 0.8f, 0.4f},
        {R"(float4 main() : COLOR { float3 c = 0.5; c = c.x < 0.1 ? 0 : c;
    c.rgb = pow(c.rgb, 1 / 2.0); return float4(c, 1) * float4(1, 0.5, 0, 1);
    })",
         0.707f, 0.354f, 0},
        {R"(float4 main(float4 c : COLOR) : COLOR {
    float4x4 m = float4x4(1,0,0,0, 0,1,0,0, 0,0,1,0, 0.1,0.2,0.3,1); return mul(c, m);
    })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 main(float4 c : COLOR) : COLOR {
    float4x4 m = float4x4(1,0,0,0.1, 0,1,0,0.2, 0,0,1,0.3, 0,0,0,1); m = transpose(m);
    float3x3 r = (float3x3)m; return float4(m[3].xyz + mul(r, c.rgb), determinant(r));
    })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 f(float4 c) { return c; } half4 f(half4 c, half k) { return c * k; }
float4 main(float4 c : COLOR) : COLOR { return f(f(c), 2); })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 main(float4 c : COLOR) : COLOR {
    return (c.x > 0.05) ? float4(0.1, 0.2, 0.3, 1) : c.bgra; })",
         0.1f, 0.2f, 0.3f},
        {R"(float4 main(in float4 c : COLOR, out float z : DEPTH) : COLOR { z = 0.3; return c;
    })",
         0.1f, 0.2f, 0.3f},
        {R"(void main(in float4 c : COLOR, out float4 a : COLOR0, out float4 b : COLOR1) { a = c;
    b = 1; })",
         0.1f, 0.2f, 0.3f},
        {R"(float4 main(float2 t : TEXCOORD0, float4 c : COLOR) : COLOR { float3x3 k = {
    0, 1, 0, 1, 4, 1, 0, 1, 0 }; float s = 0; for (int i = 0; i < 3; i++) for (int j = 0; j < 3;
    j++) s += k[i][j]; return c * (s / 8); })",
         0.1f, 0.2f, 0.3f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { discard c.x > 2;
    if (c.x > 0) discard (c.x > 3); else discard; return 0.5; })",
         0.5f, 0.5f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR {
    return float4(any(c.x > 0) ? 0.5 : 0, all(c.x > 2) ? 0 : 0.3, !any(c.x), 1);
    })",
         0.5f, 0.3f, 0},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { double d = 0.5; double3 e = c;
    return float4(d, e.yz, 1); })",
         0.5f, 0.8f, 0.9f},
        {R"(float4 main() : COLOR { float Texture2D = 0.1, Buffer = 0.2, lineadj = 0.3,
    dword = 0.4, snorm = 0.1; return float4(Texture2D + Buffer, lineadj, dword + snorm, 1);
    })",
         0.3f, 0.3f, 0.5f},
        {R"(struct A { float3 c : TEXCOORD1; }; struct B { A a; float4 d : COLOR; };
    float4 main(B b) : COLOR { return float4(b.a.c, 1); })",
         0.7f, 0.8f, 0.9f},
        {R"(struct L { float3 c; float k; }; float4 main(uniform L l = {
    {0.1, 0.2, 0.3}, 2 }, uniform float w[2] = { 0.1, 0.2 }) : COLOR {
    return float4(l.c * l.k + w[0], 1); })",
         0.3f, 0.5f, 0.7f},
        {R"(float4 main() : COLOR { static const float k[2] = { 0.1, 0.2 }; const int n = 2;
    float s = 0; for (int i = 0; i < n; ++i) s += k[i]; return s; })",
         0.3f, 0.3f, 0.3f},
        {R"(struct R { float3 o, d; }; R get(float k) { R r; r.o = k; r.d = k * 2; return r; }
    float4 main() : COLOR { R r[2] = { get(0.1), get(0.2) };
    return float4(get(0.1).d.xy, r[1].d.z, 1); })",
         0.2f, 0.2f, 0.4f},
        {R"(float4 main() : COLOR { return float4(0.5.xxx, 1); })", 0.5f, 0.5f, 0.5f},
        {R"(float4 main() : COLOR { return float4(0xFF / 255.0f, 5e-1f, 1.e-1, 1);
    })",
         1, 0.5f, 0.1f},
        {R"(#define NAME(a) k##a
#define texture2D(s, p) tex2D(s, p)
#define vec3 float3
uniform sampler2D image; float4 main(float2 uv : TEXCOORD0) : COLOR { float kOne = 1;
    vec3 c = texture2D(image, uv).rgb * NAME(One); return float4(c, 1); })",
         0.2f, 0.4f, 0.6f},
        {R"(float3 mix(float3 a, float3 b) { return a + b; } float4 texture2D(float2 p) {
    return 0.1; } float3 vec3(float a) { return a; } float4 main() : COLOR {
    return float4(mix(0.1, 0.2) + texture2D(float2(0)).xyz + vec3(0.1), 1); })",
         0.5f, 0.5f, 0.5f},
        {R"(float f(float x) { for (int i = 0; i < 5; i++) { if (x > 0.35) return x; x += 0.1; }
    return 0; } float4 main() : COLOR { return f(0.1); })",
         0.4f, 0.4f, 0.4f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float cbuffer = 0.5, groupshared = 0.1;
    unsigned int n = c.x * 10 + 0.5;
    switch (n) { case 7: return cbuffer; default: return groupshared; } })",
         0.5f, 0.5f, 0.5f},
        {R"(float next() { static float n = 0; n += 0.1; return n; }
float4 main(float3 c : TEXCOORD1) : COLOR { static float a = c.x, b[2] = { c.y, 0 };
    return float4(a, b[0], next() + next(), 1); })",
         0.7f, 0.8f, 0.3f},
        {R"(float4 main() : COLOR { int i = 0; while (true) { if (++i >= 3) break; }
    return i * 0.1; })",
         0.3f, 0.3f, 0.3f},
        {R"(uniform float4x4 columns; float4 main() : COLOR { float4x4 m = columns * 0.5;
    m += columns; m = -m; float3 s = 0; for (int i = 0; i < 3; i++) s[i] = -m[i][0];
    return float4(s, 1); })",
         0.15f, 0.3f, 0.45f},
        {R"(uniform float3x4 m = { 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 0, 0, 0 };
    float4 main() : COLOR { return float4(mul(m, float4(0, 1, 0, 0)), 1); })",
         0.2f, 0.6f, 0},
        {R"(uniform float4x3 m = { 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 0, 0, 0 };
    float4 main() : COLOR { return float4(mul(float4(0, 1, 0, 0), m), 1); })",
         0.4f, 0.5f, 0.6f},
        {R"(float4 main(float2 uv) : COLOR { return float4(0.5); })", 0.5f, 0.5f, 0.5f},
        {R"(float4 main(float2, float2 : TEXCOORD0, float3 c : TEXCOORD1) : COLOR {
    return float4(c, 1); })",
         0.7f, 0.8f, 0.9f},
        {R"(typedef half3 color3; typedef float scalar; color3 f(color3 c, scalar k) {
    return c * k; } float4 main(float3 c : TEXCOORD1) : COLOR { return half4(f(c, 0.5), 1);
    })",
         0.35f, 0.4f, 0.45f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = 1, m[2][2] = { { 1, 2 }, { 3, 4 } };
    if (c.x > 1) ++n; else --n; int i = m[1][n++]-- + 1; float2x2 k[1][2]; k[0][1] = 0.3;
    return float4(i - m[1][0], n, k[0][1]._m00_m11.y * 10, 10) * 0.1; })",
         0.2f, 0.1f, 0.3f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 a = c; a++; a -= 1;
    a *= float3(1, 0.5, 0); a /= 2; return float4(a, 1); })",
         0.35f, 0.2f, 0},
        {R"(struct F { half4 c : COLOR; }; void shade(inout F f, half k) { f.c.rgb *= k;
    f.c.a = 1; } F main(half4 c : COLOR1) { F f; f.c = c; shade(f, 0.5); return f;
    })",
         0.2f, 0.25f, 0.3f},
        {R"(float4 blur(sampler2D s, float2 p, float2 d) { const float w[3] = {
    0.25, 0.5, 0.25 }; float4 c = 0; for (int i = -1; i <= 1;
    i++) c += w[i + 1] * tex2D(s, p + i * d); return c; }
uniform sampler2D image; uniform float2 step = float2(0.1, 0);
    float4 main(float2 uv : TEXCOORD0) : COLOR { return blur(image, uv, step);
    })",
         0.2f, 0.4f, 0.6f},
        {R"(uniform sampler2D image; uniform sampler2D texture;
    float4 main(float2 uv : TEXCOORD0) : COLOR {
    float4 a = tex2D(image, uv), b = tex2D(texture, uv); return a.a > 0.5 ? a * b : b;
    })",
         0.04f, 0.16f, 0.36f},
        {R"(uniform sampler2D image; float4 main(float2 uv : TEXCOORD0) : COLOR {
    float h = tex2D(image, uv); return float4(h, tex2D(image, uv).y, tex2D(image, uv)[2], 1);
    })",
         0.2f, 0.4f, 0.6f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { int n = int(c.x * 10 + 0.5);
    float f = n / 2.0; bool b = n == 7; int m = b; return float4(f, m, (float)n / 14, 10) * 0.1;
    })",
         0.35f, 0.1f, 0.05f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float a = -5; int b = -5, d = 3;
    return float4(fmod(a, 3) + 2.5, (b % d) + 2.5, b / d + 1.5, 1); })",
         0.5f, 0.5f, 0.5f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float a = 1;
    return float4(1 - fmod(a + 0.5, 1) * 0.5, 2 * (c.x % 0.5), 0.5 / (c.y % 0.5 + 0.2), 1);
    })",
         0.75f, 0.4f, 1},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 v = c;
    float3 w = v.zyx * v - (v + v) * 0.1; return float4(w, any(w) && true);
    })",
         0.49f, 0.48f, 0.45f},
        {R"(float4 main(float3 c : TEXCOORD1) : COLOR { float3 r; r.x = max(max(c.x, c.y), c.z);
    r.y = min(c.x, min(c.y, c.z)); r.z = floor(c.z * 4) / 4; return r.xyzz;
    })",
         0.9f, 0.7f, 0.75f},
        {R"(uniform float gain = 2, bias = -0.5; float4 main(float3 c : TEXCOORD1) : COLOR {
    return float4(c * gain + bias * 2, 1); })",
         0.4f, 0.6f, 0.8f},
        {R"(uniform float a = 1 / 2.0, b = 1 / 2; uniform float4 t = { 1, 0, 0.5, 1 } ;
    float4 main() : COLOR { return float4(a, b, t.z, 1); })",
         0.5f, 0, 0.5f},
        {R"(uniform float3 a = 0.5; uniform float3 b = { 1, 0, 0 }; uniform int3 i = { 1, 2, 3 };
    float4 main() : COLOR { return float4(a * b + i * 0.1, 1); })",
         0.6f, 0.2f, 0.3f},
    };
    Expect(kPrograms);
}

TEST(CgHalves, PassWholeNumbersToEveryPixel) {
    const Canvas canvas(64);
    const auto shader = QelCgShader::FromCg(
        R"(void vertexMain(float4 place : POSITION, float2 uv : TEXCOORD0, out float4 o : POSITION,
    out int few, out int many : TEXCOORD1) {
    o = place * (1 + uv.x * 3 + uv.y); few = place.z - 7; many = place.z + 123456; }
float4 main(int few, int many : TEXCOORD1, int2 pixel : WPOS) : COLOR {
    return float4(few == -7, many == 123456, pixel.x / 255.0, 1); })",
        "vertexMain", "main");
    ASSERT_TRUE(shader);
    shader->Bind();
    Canvas::DrawSquare();
    shader->Unbind();
    for (int i = 0; i < 64; ++i) {
        const float4 seen = canvas.At(i / 63.0f, 0.3f);
        EXPECT_EQ(seen.x + seen.y, 2) << i;
        EXPECT_NEAR(seen.z * 255, i, 0.1f);
    }
}
