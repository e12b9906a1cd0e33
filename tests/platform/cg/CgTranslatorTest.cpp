#include "platform/cg/QelCgTranslator.h"

#include <gtest/gtest.h>

TEST(CgTranslator, TellsWhyATextCanNotBeUsed) {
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
        {"float4 main() : COLOR { return glstate.weather; }", "main", "glstate"},
        {"uniform float4 a : state.weather; float4 main() : COLOR { return a; }", "main",
         "state.weather"},
        {"#include \"other.cg\"\nfloat4 main() : COLOR { return 1; }", "main", "include"},
        {"#if 1\nfloat4 main() : COLOR { return 1; }", "main", "endif"},
        {"float4 main(float4 c : COLOR) : COLOR { return c;", "main", "ERROR"},
        {"float4 main(float4 c[:2] : COLOR) : COLOR { return c[0]; }", "main", "size of an array"},
        {"uniform float a\nuniform float b; float4 main() : COLOR { return a; }", "main", "0:2:"},
        {"void a; float4 main() : COLOR { return 1; }", "main", "without a type"},
        {"", "main", "Entry point not found"},
    };
    for (const auto& [text, entry, reason] : cases) {
        const QelCgTranslation result = QelTranslateCg(text, QelCgStage::kFragment, entry);
        EXPECT_FALSE(result) << text;
        EXPECT_NE(result.listing.find(reason), std::string::npos) << text << "\n" << result.listing;
    }
}
