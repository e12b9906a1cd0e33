// A host that speaks German writes 0,5. Files and logs must not.
#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

#include "base/QelFormat.h"
#include "base/QelXMLValues.h"
#include "platform/cg/QelCgTranslator.h"
#include "tests/base/LogCapture.h"

namespace {

// Makes the locale below the temporary home when the system has none.
bool SetGermanLocale(const TemporaryHome& home) {
    if (std::setlocale(LC_ALL, "de_DE.UTF-8")) return true;
    setenv("LOCPATH", home.Path().c_str(), 1);
    const std::string make =
        "localedef -i de_DE -f UTF-8 '" + home.Path() + "/de_DE.UTF-8' >/dev/null 2>&1";
    return std::system(make.c_str()) == 0 && std::setlocale(LC_ALL, "de_DE.UTF-8");
}

TEST(Locale, LeavesNumbersAlone) {
    const TemporaryHome home;
    if (!SetGermanLocale(home)) GTEST_SKIP() << "no locale with a decimal comma can be made";
    char text[64];
    std::snprintf(text, sizeof text, "%g", 0.5);
    ASSERT_STREQ(text, "0,5");

    const LogCapture log;
    QelLogPrint("%f\n", 0.5);
    QelSprintf64(text, "%g", 0.5);
    TiXmlElement root("root");
    QelXMLWriteFloat(0.5f, "f", &root);
    float value = 0;
    QelXMLReadFloat(&root, "f", &value);
    const QelCgTranslation program =
        QelTranslateCg("uniform float k = 0.5; float4 main() : COLOR { return k; }",
                       QelCgStage::kFragment, "main");
    std::setlocale(LC_ALL, "C");

    EXPECT_EQ(log.Text(), " 0.50000\n");
    EXPECT_STREQ(text, "0.5");
    EXPECT_STREQ(root.FirstChildElement("f")->Attribute("value"), "0.5");
    EXPECT_EQ(value, 0.5f);
    EXPECT_NE(program.glsl.find("5.0"), std::string::npos) << program.glsl;
}

} // namespace
