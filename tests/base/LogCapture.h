#pragma once

#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>

#include "base/QelLog.h"

// An environment variable that has another value for a while.
class TemporaryVariable {
public:
    TemporaryVariable(const char* name, const std::string& value) : fName(name) {
        if (const char* before = getenv(name)) fBefore = before;
        setenv(name, value.c_str(), 1);
    }
    ~TemporaryVariable() {
        if (fBefore)
            setenv(fName, fBefore->c_str(), 1);
        else
            unsetenv(fName);
    }
    TemporaryVariable(const TemporaryVariable&) = delete;
    TemporaryVariable& operator=(const TemporaryVariable&) = delete;

private:
    const char* const fName;
    std::optional<std::string> fBefore;
};

// A home folder of its own, so that logs and dumps of a test go nowhere else.
class TemporaryHome {
public:
    ~TemporaryHome() { std::filesystem::remove_all(fFolder); }

    const std::string& Path() const { return fFolder; }

private:
    static std::string MakeFolder() {
        std::string name = (std::filesystem::temp_directory_path() / "quillmereXXXXXX").string();
        return mkdtemp(name.data());
    }

    const std::string fFolder = MakeFolder();
    const TemporaryVariable fHome{"HOME", fFolder};
    const TemporaryVariable fConfiguration{"XDG_CONFIG_HOME", fFolder + "/.config"};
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
