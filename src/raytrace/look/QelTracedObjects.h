// Makes the ray tracer's objects from the engine's memory.
#pragma once

#include "base/QelMemory.h"
#include "zyn/zyn.h"

// Throws qel_exception without memory. The ray tracer's log goes to the engine's from now on.
ZYN::Ref<ZYN::IContext> QelCreateTracerContext();

// The context returns null when it can't make something. Throws qel_exception then.
template <class Object>
ZYN::Ref<Object> QelMade(ZYN::Ref<Object> object,
                         std::source_location where = std::source_location::current()) {
    if (!object) QelThrowMemoryError(where);
    return object;
}
