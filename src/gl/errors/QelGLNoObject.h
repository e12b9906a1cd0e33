#pragma once

#include <cstdint>

// Stands for "not created" where a name of an OpenGL object is kept. Never to be bound: OpenGL
// would make an object of it.
constexpr uint32_t kQelGLNoObject = 0xBAAD;
