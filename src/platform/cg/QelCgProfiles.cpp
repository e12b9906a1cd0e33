#include "platform/cg/QelCgProfiles.h"

#include <GL/glew.h>

#include <algorithm>
#include <iterator>

const char* QelGetCgProfileName(QelCgProfile profile) {
    using enum QelCgProfile;
    constexpr struct {
        QelCgProfile profile;
        const char* name;
    } kNames[] = {{kVp20, "vp20"},   {kFp20, "fp20"},   {kVp30, "vp30"},     {kFp30, "fp30"},
                  {kVp40, "vp40"},   {kFp40, "fp40"},   {kArbVp1, "arbvp1"}, {kArbFp1, "arbfp1"},
                  {kGlslV, "glslv"}, {kGlslF, "glslf"}, {kGp4Vp, "gp4vp"},   {kGp4Fp, "gp4fp"},
                  {kGp5Vp, "gp5vp"}, {kGp5Fp, "gp5fp"}};
    const auto* found =
        std::ranges::find(kNames, profile, [](const auto& row) { return row.profile; });
    return found == std::end(kNames) ? "unknown" : found->name;
}

QelCgProfiles QelGetLatestCgProfiles() {
    using enum QelCgProfile;
    const struct {
        bool isThere;
        QelCgProfiles profiles;
    } offers[] = {
        {bool(GLEW_NV_gpu_program5), {kGp5Vp, kGp5Fp}},
        {bool(GLEW_NV_gpu_program4), {kGp4Vp, kGp4Fp}},
        {GLEW_NV_vertex_program3 && GLEW_NV_fragment_program2, {kVp40, kFp40}},
        {bool(GLEW_VERSION_2_0), {kGlslV, kGlslF}},
        {GLEW_ARB_vertex_program && GLEW_ARB_fragment_program, {kArbVp1, kArbFp1}},
        {GLEW_NV_vertex_program2 && GLEW_NV_fragment_program, {kVp30, kFp30}},
        {GLEW_NV_vertex_program && GLEW_NV_register_combiners, {kVp20, kFp20}},
    };
    for (const auto& [isThere, profiles] : offers)
        if (isThere) return profiles;
    return {kUnknown, kUnknown};
}
