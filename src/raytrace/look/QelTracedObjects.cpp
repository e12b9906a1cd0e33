#include "raytrace/look/QelTracedObjects.h"

#include "base/QelLog.h"
#include "zyn/core/Trace.h"

namespace {

constexpr uint64_t kTextureCacheBudget = uint64_t(1) << 32;

// Render threads call it too, and the ray tracer takes no exceptions from it.
class EngineMemory : public ZYN::IAllocator {
public:
    void* allocate(uint64_t size) override { return QelMemoryAllocTracked(size, false); }
    void deallocate(void* block) override { QelMemoryFree(block); }
};

} // namespace

ZYN::Ref<ZYN::IContext> QelCreateTracerContext() {
    static EngineMemory memory; // for the life of the process: the ray tracer keeps it
    const ZYN::Ref<ZYN::IContext> context(QelMade(ZYN::CreateContext(&memory)));
    context->setTextureCacheBudget(kTextureCacheBudget);
    ZYN::TracePrint = QelLogPrint;
    return context;
}
