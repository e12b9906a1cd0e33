// Which control a mesh of a widget's model is, and which of them belong together.
#pragma once

#include <cstdint>
#include <string_view>

// Sets of control ids: bit n stands for id n.
constexpr uint32_t kQelRotationControls = 0x248;
constexpr uint32_t kQelScaleControls = 0x492;
constexpr uint32_t kQelTranslationControls = 0x7FF924;

struct QelModelHandle {
    uint32_t id = 0;      // QelOnCanvasControlID; 0: can't be grabbed
    bool isClone = false; // of another handle: drawn in its place
};

// The name begins with the id in up to three digits, or says what the handle does:
// "qel_widget_x_translate".
QelModelHandle QelGetOnCanvasControlIDFromName(std::string_view name);
