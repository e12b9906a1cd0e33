// The shader texts that the editor serves to the engine by name.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

// The text with everything that it includes. Nothing when there is no such file.
std::optional<std::string> ReadShaderFile(const std::string& name);

// The same in the form that the engine calls: writes the text with its terminator. Returns 0, or
// another number when there is no such text or no room for it.
int16_t ServeShaderFile(const char* name, void* buffer, uint32_t size);
