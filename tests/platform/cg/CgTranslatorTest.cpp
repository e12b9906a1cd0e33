#include "platform/cg/QelCgTranslator.h"

#include <gtest/gtest.h>

TEST(CgTranslator, TellsWhyATextCanNotBeUsed) {
    const struct {
        const char* text;
        const char* entry;
        const char* reason;
    } cases[] = {
        {"float4 main() : COLOR { return nonsense; }", "main", "nonsense"},
        {"float4 main() : COLOR { return 1; }", "other", "Entry point not found"},
        {"uniform float a = sin(1); float4 main() : COLOR { return a; }", "main",
         "initial value of 'a'"},
        {"float4 main(float4 c : WEIGHT) : COLOR { return c; }", "main", "WEIGHT"},
    };
    for (const auto& [text, entry, reason] : cases) {
        const QelCgTranslation result = QelTranslateCg(text, QelCgStage::kFragment, entry);
        EXPECT_FALSE(result) << text;
        EXPECT_NE(result.listing.find(reason), std::string::npos) << result.listing;
    }
}

TEST(CgTranslator, KeepsInitialValuesOfParameters) {
    const QelCgTranslation result = QelTranslateCg(
        "uniform float strength = .5f; // uniform float other = x;\n\r"
        "uniform float3 tint = float3(1, 0.25, -2e+1);\n\r"
        "uniform float4 grey = 0.5;\n\r"
        "float4 main() : COLOR { return grey + float4(tint, strength); }",
        QelCgStage::kFragment, "main");
    ASSERT_TRUE(result) << result.listing;
    ASSERT_EQ(result.defaults.size(), 3u);
    EXPECT_EQ(result.defaults[0].values, std::vector<float>({0.5f}));
    EXPECT_EQ(result.defaults[1].values, std::vector<float>({1, 0.25f, -20}));
    EXPECT_EQ(result.defaults[2].values, std::vector<float>({0.5f, 0.5f, 0.5f, 0.5f}));
    EXPECT_EQ(result.defaults[1].uniform, QelCgUniformName(QelCgStage::kFragment, "tint"));
}
