#pragma once

#include <cstring>
#include <map>
#include <string>

// Files that a host serves by name.
class HostFiles {
public:
    static void Serve(std::map<std::string, std::string> files) { Files() = std::move(files); }

    static int16_t Load(const char* name, void* buffer, uint32_t size) {
        const auto file = Files().find(name);
        if (file == Files().end() || file->second.size() >= size) return -1;
        std::memcpy(buffer, file->second.c_str(), file->second.size() + 1);
        return 0;
    }

private:
    static std::map<std::string, std::string>& Files() {
        static std::map<std::string, std::string> files;
        return files;
    }
};
