// The kinds of programs that cards run, as Cg knows them.
#pragma once

enum class QelCgProfile {
    kUnknown = 6145,
    kVp20 = 6146,
    kFp20 = 6147,
    kVp30 = 6148,
    kFp30 = 6149,
    kArbVp1 = 6150,
    kFp40 = 6151,
    kArbFp1 = 7000,
    kVp40 = 7001,
    kGlslV = 7007,
    kGlslF = 7008,
    kGp4Fp = 7010,
    kGp4Vp = 7011,
    kGp5Fp = 7017,
    kGp5Vp = 7018,
};

struct QelCgProfiles {
    QelCgProfile vertex, fragment;
};

const char* QelGetCgProfileName(QelCgProfile profile);

// The newest ones that the current OpenGL context runs.
QelCgProfiles QelGetLatestCgProfiles();
