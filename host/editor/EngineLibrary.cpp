/*
 * Loads the engine from a shared library, looks up its entry point and keeps the library open for
 * the object's lifetime.
 */
#include "host/editor/EngineLibrary.h"

#include <dlfcn.h>

#include <filesystem>
#include <stdexcept>

EngineLibrary::EngineLibrary(const std::string& path)
    : fHandle(dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!fHandle) throw std::runtime_error(dlerror());
    PluginMain = reinterpret_cast<decltype(PluginMain)>(Find("PluginMain"));
    if (PluginMain) return;
    // A constructor that throws gets no destructor call, so the handle must be closed here.
    dlclose(fHandle);
    throw std::runtime_error(path + " has no PluginMain");
}

EngineLibrary::~EngineLibrary() { dlclose(fHandle); }

std::string EngineLibrary::DefaultPath() {
    return std::filesystem::read_symlink("/proc/self/exe")
        .replace_filename("Quillmere3DEngine.Z3K");
}

void* EngineLibrary::Find(const char* symbol) const { return dlsym(fHandle, symbol); }
