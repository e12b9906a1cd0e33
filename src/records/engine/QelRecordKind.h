// Tells the generic list operations of the scene what the records of a list are.
#pragma once

#include <cstdint>

enum class QelRecordKind : uint32_t {
    Mesh = 0,
    AnimationNode = 1,
    Light = 2,
    Camera = 3,
    Material = 4, // materials aren't linked: the list operations refuse them
};
