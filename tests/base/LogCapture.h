#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "base/QelLog.h"

// A home folder of its own, so that logs and dumps of a test go nowhere else.
class TemporaryHome {
public:
    TemporaryHome() {
        std::string name = (std::filesystem::temp_directory_path() / "quillmereXXXXXX").string();
        fFolder = mkdtemp(name.data());
        setenv("HOME", fFolder.c_str(), 1);
        setenv("XDG_CONFIG_HOME", (fFolder + "/.config").c_str(), 1);
    }
    ~TemporaryHome() { std::filesystem::remove_all(fFolder); }

    const std::string& Path() const { return fFolder; }

private:
    std::string fFolder;
};

inline std::string ReadFile(const std::string& path) {
    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// Sends the log to a file while it lives.
class LogCapture {
public:
    LogCapture() { QelLogInit(kQelLogToFile, "capture"); }
    ~LogCapture() { QelLogInit(kQelLogOff, nullptr); }

    // Each message begins with a blank, or with the prefix and a blank.
    std::string Text() const { return ReadFile(QelLogGetFileName()); }
    bool Contains(const char* text) const { return Text().find(text) != std::string::npos; }
    bool IsEmpty() const { return Text().empty(); }

private:
    TemporaryHome fHome;
};
