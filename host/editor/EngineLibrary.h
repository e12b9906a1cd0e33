#pragma once

#include <string>

#include "plugin/PluginMain.h"

// The engine as a host loads it: a file with one function to call.
class EngineLibrary {
public:
    // Throws std::runtime_error when there is no engine in the file.
    explicit EngineLibrary(const std::string& path = DefaultPath());
    ~EngineLibrary();
    EngineLibrary(const EngineLibrary&) = delete;
    EngineLibrary& operator=(const EngineLibrary&) = delete;

    static std::string DefaultPath(); // beside the running program

    // What the library exports under that name, or null.
    void* Find(const char* symbol) const;

    decltype(&::PluginMain) PluginMain;

private:
    void* fHandle;
};
