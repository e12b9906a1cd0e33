#include "gl/shaders/QelChooseCgProfiles.h"

#include <algorithm>
#include <iterator>

#include "base/QelLog.h"

std::optional<QelCgProfiles> QelChooseCgProfiles(const QelCgProfiles& latest) {
    using enum QelCgProfile;
    constexpr QelCgProfile kVertex[] = {kVp30, kArbVp1, kVp40, kGlslV, kGp4Vp, kGp5Vp};
    constexpr QelCgProfile kFragment[] = {kFp30, kFp40, kArbFp1, kGlslF, kGp4Fp, kGp5Fp};
    if (latest.vertex == kVp20 || latest.fragment == kFp20) return std::nullopt;
    if (std::ranges::find(kVertex, latest.vertex) == std::end(kVertex))
        QelLogPrint("---- CG WARNING!!! UNKNOWN VERTEX PROFILE DETECTED! [%s]\n",
                    QelGetCgProfileName(latest.vertex));
    if (std::ranges::find(kFragment, latest.fragment) == std::end(kFragment))
        QelLogPrint("---- CG WARNING!!! UNKNOWN FRAGMENT PROFILE DETECTED! [%s]\n",
                    QelGetCgProfileName(latest.fragment));
    return QelCgProfiles{kArbVp1, kArbFp1}; // every card since runs them
}
