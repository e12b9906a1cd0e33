#include "plugin/DispatchSelector.h"

#include <atomic>
#include <cstddef>
#include <cstring>
#include <new>

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "plugin/SelectorHandlers.h"
#include "records/PluginParamBlock.h"
#include "records/QelHostResult.h"
#include "records/QelPluginSelector.h"
#include "records/RenderRecord.h"
#include "records/engine/PluginGlobals.h"
#include "records/engine/QelErrorCode.h"

namespace {

struct SelectorHandler {
    QelPluginSelector selector;
    void (*run)(QelErrorCode* error, RenderRecord* record);
};

// What a selector without a handler asks for is done once the record is open.
constexpr SelectorHandler kHandlers[] = {
    {kSelectorPrepareRenderer, DoPrepareU3DRenderer},
    {kSelectorRender, DoRender},
    {kSelectorDestroyEngine, DoDestroyEngine},
    {kSelectorRenderStateChanged, DoRenderStateChanged},
    {kSelectorPrepareScene, DoPrepareScene},
    {kSelectorUpdateTexture, DoUpdateTexture},
    {kSelectorReleaseResources, DoReleaseResources},
    {kSelectorRebindRecord, DoRebindRecord},
    {kSelectorBeginRender, DoBeginRenderSelector},
    {kSelectorEndRender, DoEndRender},
    {kSelectorSetStatusFlag, DoSetStatusFlag},
};

RenderRecord* GetRenderRecord(const void* paramBlock) {
    RenderRecord* record = nullptr;
    if (paramBlock) // the host doesn't align it
        std::memcpy(&record,
                    static_cast<const char*>(paramBlock) + offsetof(PluginParamBlock, renderRecord),
                    sizeof record);
    return record;
}

// Whether the host lets us work on its record. From then on memory goes through its hooks.
bool OpenRecord(RenderRecord* record, int16_t selector) {
    if (selector == kSelectorStampVersion) record->interfaceVersion = kQelRenderRecordVersion;
    if (record->interfaceVersion != kQelRenderRecordVersion) return false;
    QelMemorySetHooks(record->allocateFunction, record->freeFunction);
    return true;
}

QelErrorCode RunHandler(int16_t selector, RenderRecord* record) {
    QelErrorCode error = QEL_ERROR_NONE;
    try {
        for (const SelectorHandler& handler : kHandlers)
            if (handler.selector == selector) handler.run(&error, record);
    } catch (const qel_exception& exception) {
        error = exception.code;
    } catch (const std::bad_alloc&) {
        error = QEL_ERROR_MEMORY;
    } catch (...) {
        error = QEL_ERROR_RENDER_ABORTED;
    }
    return error;
}

// Set during a call. The host's callbacks may not start another: the scene is in use. Those for
// textures come on the ray tracer's threads, so it holds for all.
std::atomic<bool> isWorking = false;

QelHostResult GetHostResult(QelErrorCode error) {
    switch (error) {
        case QEL_ERROR_NONE:
            return kResultNoError;
        case QEL_ERROR_MEMORY:
            return kResultOutOfMemory;
        case QEL_ERROR_BAD_DATA:
            return kResultBadSceneData;
        default:
            return kResultFailure;
    }
}

} // namespace

void DispatchSelector(int16_t selector, void* paramBlock, PluginGlobals* globals, int16_t* result) {
    if (isWorking.exchange(true)) {
        *result = kResultFailure;
        return;
    }
    const struct Done {
        ~Done() { isWorking = false; }
    } done;
    RenderRecord* record = selector == kSelectorAbout ? nullptr : GetRenderRecord(paramBlock);
    if (selector == kSelectorRender && record) QEL_ASSERT(record->data, "There is no scene");
    if (globals) *globals = {paramBlock, kResultNoError};
    if (record && !OpenRecord(record, selector)) return;

    *result = GetHostResult(RunHandler(selector, record));
    if (globals) globals->result = *result;
}
