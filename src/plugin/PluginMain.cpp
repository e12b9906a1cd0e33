#include "plugin/PluginMain.h"

#include "platform/QelDialogs.h"
#include "plugin/AboutBox.h"
#include "plugin/DispatchSelector.h"
#include "records/QelHostResult.h"
#include "records/QelPluginSelector.h"
#include "records/engine/AboutParamBlock.h"
#include "records/engine/PluginGlobals.h"

void PluginMain(int16_t selector, void* paramBlock, intptr_t* dataSlot, int16_t* result) {
    int16_t unheard = 0;
    if (!result) result = &unheard;
    const auto handle = dataSlot ? reinterpret_cast<PluginGlobals**>(*dataSlot) : nullptr;
    PluginGlobals* globals = handle ? *handle : nullptr;
    if (selector != kSelectorAbout) {
        DispatchSelector(selector, paramBlock, globals, result);
        return;
    }

    const auto about = static_cast<const AboutParamBlock*>(paramBlock);
    void* basicSuite = about ? about->basicSuite : nullptr;
    if (InitializePIExpressDialogs(basicSuite) != 0) {
        *result = kResultDialogInitFailed;
        return;
    }
    // There is no box for a host that keeps globals.
    if (handle)
        DispatchSelector(selector, paramBlock, globals, result);
    else
        DoAbout();
    DeinitializePIExpressDialogs(basicSuite);
}
