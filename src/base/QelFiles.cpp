#include "base/QelFiles.h"

#include <fstream>
#include <sstream>
#include <utility>

std::optional<std::string> QelReadFile(const char* path) {
    if (!path) return std::nullopt;
    std::stringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    if (content.view().empty()) return std::nullopt;
    return std::move(content).str();
}

bool QelWriteFile(const char* path, std::string_view content) {
    if (!path) return false;
    std::ofstream file(path, std::ios::binary);
    file << content;
    file.close(); // a full disk may only show here
    return !file.fail();
}
