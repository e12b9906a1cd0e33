#include "gl/shaders/QelChooseCgProfiles.h"
#include "tests/base/LogCapture.h"

TEST(CgProfiles, AreThoseThatEveryCardRunsButTheOldest) {
    using enum QelCgProfile;
    constexpr struct {
        QelCgProfiles latest;
        bool isUsable;
        const char* warning;
    } kCases[] = {
        {{kGp5Vp, kGp5Fp}, true, nullptr},
        {{kGlslV, kGlslF}, true, nullptr},
        {{kVp20, kFp30}, false, nullptr},
        {{kVp30, kFp20}, false, nullptr},
        {{kUnknown, kFp40}, true, "UNKNOWN VERTEX PROFILE DETECTED! [unknown]"},
        {{kVp40, kVp40}, true, "UNKNOWN FRAGMENT PROFILE DETECTED! [vp40]"},
    };
    for (const auto& [latest, isUsable, warning] : kCases) {
        const LogCapture log;
        const auto chosen = QelChooseCgProfiles(latest);
        ASSERT_EQ(chosen.has_value(), isUsable) << QelGetCgProfileName(latest.vertex);
        EXPECT_EQ(chosen.value_or(QelCgProfiles{kArbVp1, kArbFp1}).vertex, kArbVp1);
        EXPECT_TRUE(warning ? log.Contains(warning) : log.IsEmpty()) << log.Text();
    }
}
