// Whole files at once. Paths are UTF-8.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Nothing for a file that is empty or can't be read.
std::optional<std::string> QelReadFile(const char* path);

// Replaces what was there. False unless every byte was written.
bool QelWriteFile(const char* path, std::string_view content);
