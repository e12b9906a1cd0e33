#include "platform/QelFolders.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace fs = std::filesystem;

namespace {

std::string EnvironmentText(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

std::string HomeFolder() {
    std::string home = EnvironmentText("HOME");
    if (!home.empty()) return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "";
}

// The value of one line of user-dirs.dirs, such as XDG_DOCUMENTS_DIR="$HOME/Documents": an absolute
// path, or one below $HOME. Empty for any other line.
std::string DocumentsEntry(std::string_view line, const std::string& home) {
    constexpr std::string_view kKey = "XDG_DOCUMENTS_DIR=\"";
    constexpr std::string_view kHome = "$HOME";
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    if (!line.starts_with(kKey)) return {};
    line.remove_prefix(kKey.size());

    std::string folder;
    if (line.starts_with(kHome)) {
        folder = home;
        line.remove_prefix(kHome.size());
    }
    if (!line.starts_with('/')) return {};
    for (size_t i = 0; i < line.size() && line[i] != '"'; ++i) {
        if (line[i] == '\\' && i + 1 < line.size()) ++i;
        folder += line[i];
    }
    return folder;
}

std::string ConfiguredDocumentsFolder(const std::string& home) {
    std::string config = EnvironmentText("XDG_CONFIG_HOME");
    if (config.empty()) config = home + "/.config";
    std::ifstream file(config + "/user-dirs.dirs");
    std::string folder;
    for (std::string line; std::getline(file, line);)
        if (std::string entry = DocumentsEntry(line, home); !entry.empty()) folder = entry;
    return folder;
}

std::string WithSeparator(std::string folder) {
    if (!folder.empty() && folder.back() != '/') folder += '/';
    return folder;
}

} // namespace

std::string QelFindExecutableFolder() {
    static const std::string folder = [] { // several marker files are looked for in every frame
        std::error_code error;
        const fs::path executable = fs::read_symlink("/proc/self/exe", error);
        return error ? "" : WithSeparator(executable.parent_path().string());
    }();
    return folder;
}

std::string QelFindDocumentsFolder() {
    const std::string home = HomeFolder();
    std::string folder = ConfiguredDocumentsFolder(home);
    if (folder.empty()) {
        if (home.empty()) return {};
        folder = home + "/Documents";
    }
    std::error_code error;
    fs::create_directories(folder, error);
    return fs::is_directory(folder, error) ? WithSeparator(folder) : "";
}
