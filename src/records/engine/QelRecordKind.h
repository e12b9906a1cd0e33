// Tells the generic list operations which records a list holds.
#pragma once

#include <cstdint>

enum class QelRecordKind : uint32_t {
    Mesh = 0,
    AnimationNode = 1,
    Light = 2,
    Camera = 3,
    Material = 4, // materials aren't linked: the list operations refuse them
};
