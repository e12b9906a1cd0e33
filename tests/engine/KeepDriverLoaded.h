#pragma once

#include <dlfcn.h>
#include <link.h>

#include <string_view>

// Closing a display unloads the driver, which then has lost the heap for its machine code. The leak
// checker would count that as ours, so the driver stays.
inline void KeepDriverLoaded() {
    const auto keep = [](dl_phdr_info* library, size_t, void*) {
        const std::string_view name = library->dlpi_name;
        if (name.ends_with("_dri.so") || name.find("libgallium") != name.npos)
            dlopen(library->dlpi_name, RTLD_LAZY | RTLD_NODELETE);
        return 0;
    };
    dl_iterate_phdr(keep, nullptr);
}
