/*
 * Feeds the Cg translator texts that it must refuse, and checks that its listing says why. The
 * cases cover syntax, semantics, state names, entry points and the preprocessor, as well as texts
 * that need catching before later stages see them. Each failure has to come back as a result,
 * since a crash would end the whole run.
 */
#include "platform/cg/QelCgTranslator.h"

#include <gtest/gtest.h>

TEST(CgTranslator, TellsWhyATextCanNotBeUsed) {
    // Each text is translated on its own as a fragment program. An empty text counts as one
    // without the entry point.
    const struct {
        const char* text;
        const char* entry;
        const char* reason;
    } cases[] = {
        {"float4 main() : COLOR { return nonsense; }", "main", "nonsense"},
        {"\n\n#define A 1\nfloat4 main()\n : COLOR { return\nnonsense; }", "main", "0:6:"},
        {"float4 main() : COLOR { return 1; }", "other", "Entry point not found"},
        {"float b; uniform float a = b; float4 main() : COLOR { return a; }", "main",
         "initial value of 'a'"},
        {"float4 main(float4 c : WEIGHT) : COLOR { return c; }", "main", "WEIGHT"},
        {"float4 main(float4 c : COLOR) { return c; }", "main", "no semantic"},
        {"float4 main() : COLOR { return glstate.weather; }", "main", "glstate"},
        {"uniform float4 a : state.weather; float4 main() : COLOR { return a; }", "main",
         "state.weather"},
        {"#include \"other.cg\"\nfloat4 main() : COLOR { return 1; }", "main", "include"},
        {"#if 1\nfloat4 main() : COLOR { return 1; }", "main", "endif"},
        {"float4 main(float4 c : COLOR) : COLOR { return c;", "main", "ERROR"},
        {"float4 main(float4 c[:2] : COLOR) : COLOR { return c[0]; }", "main", "size of an array"},
        {"uniform float a\nuniform float b; float4 main() : COLOR { return a; }", "main", "0:2:"},
        {"#line 100\nfloat a\nfloat b; float4 main() : COLOR { return a; }", "main", "0:101:"},
        {"void a; float4 main() : COLOR { return 1; }", "main", "without a type"},
        {"", "main", "Entry point not found"},
        // Texts that the front end or the optimizer would crash on.
        {"float4 main(float c : COLOR) : COLOR { float s; sincos(c, s, 0); return s; }", "main",
         "writes to what is no variable"},
        {"float4 f(float a) { return a; } float4 main() : COLOR { return f(0++); }", "main",
         "0:1:"},
        {"const float k = 3; float4 main() : COLOR { float i = 0; while (i < k ++i); return i; }",
         "main", "0:1:"},
        {"uniform float k; float4 main() : COLOR { return 1 + k++; }", "main", "modify a uniform"},
        {"float4 main() : COLOR { return 1 - typo--; }", "main", "'typo'"},
        {"float4 main(float c : COLOR) : COLOR { return c > 0 ? c : typo; }", "main", "'typo' is"},
        {"float4 main() : COLOR { float3x3 m; m.place = typo; return 1; }", "main", "'typo' is"},
        {"float4 main(float3 c : COLOR) : COLOR { float3 a = abs(c) a[1] = 0; return 1; }", "main",
         "'a' has no ';' before it"},
        {"void f(inout float a) { a += 1; } float4 main(float4 c : COLOR) : COLOR { f(-c.x); "
         "return c; }",
         "main", "writes to what is no variable"},
        {"uniform float2x3 a; uniform float3x2 b;\n"
         "float4 main() : COLOR { return (a * b)[0].xyyy; }",
         "main", "0:2: '*' : the matrices have different sizes"},
        {"float4 main() : COLOR { float1x4 a = 1; return mul(a, float4(1, 2, 3, 4)); }", "main",
         "Missing functionality"},
        {"uniform float k; float4 main() k : COLOR { return k; }", "main", "'k' follows the head"},
        {"float k = 0.; 0 main() : COLOR { return k; }", "main", "'0' is no type"},
    };
    for (const auto& [text, entry, reason] : cases) {
        const QelCgTranslation result = QelTranslateCg(text, QelCgStage::kFragment, entry);
        // A result converts to true only for a usable translation, so this and the listing are
        // checked separately.
        EXPECT_FALSE(result) << text;
        EXPECT_NE(result.listing.find(reason), std::string::npos) << text << "\n" << result.listing;
    }
}
