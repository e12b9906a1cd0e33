/*
 * Turns a mesh name into a control id, first by a number at its start and then, if that gives no
 * known id, by the words after the prefix.
 */
#include "overlay/controls/QelAxisHandles.h"

#include <iterator>

#include "base/QelAssert.h"
#include "records/controls/QelOnCanvasControlID.h"

namespace {

// The position is the offset from kQelScaleUniformly, so the order must match the ids: "x_rotate"
// at 2 gives kQelScaleUniformly + 2.
constexpr std::string_view kHandles[] = {"uniform_scale", "x_translate", "x_rotate", "x_scale",
                                         "y_translate",   "y_rotate",    "y_scale",  "z_translate",
                                         "z_rotate",      "z_scale"};

// The first number in the first three characters; whatever isn't a digit separates.
uint32_t LeadingNumber(std::string_view name) {
    // "80_" gives 80 and "1a2" gives 1. No digits give 0, which is never a known id.
    uint32_t number = 0;
    bool found = false;
    for (const char c : name.substr(0, 3)) {
        const bool digit = c >= '0' && c <= '9';
        if (!digit && found) break;
        if (!digit) continue;
        number = 10 * number + uint32_t(c - '0');
        found = true;
    }
    return number;
}

} // namespace

QelModelHandle QelGetOnCanvasControlIDFromName(std::string_view name) {
    if (QEL_ASSERT(name.size() >= 3, "Bad Axis Widget Mesh Name")) {
        const uint32_t number = LeadingNumber(name);
        // Numbers outside both ranges fall through to the name test and end as id 0.
        const bool known = (number >= 1 && number <= kQelDrevaneHandle) ||
                           (number >= kQelImageBasedSphere && number <= kQelTranslucentPartLast);
        if (known) return {number, name.find("CLONE") != name.npos};
    }
    constexpr std::string_view kPrefix = "qel_widget_";
    if (!name.starts_with(kPrefix)) return {};
    for (uint32_t i = 0; i < std::size(kHandles); ++i)
        if (name.substr(kPrefix.size()).starts_with(kHandles[i])) return {kQelScaleUniformly + i};
    return {};
}
