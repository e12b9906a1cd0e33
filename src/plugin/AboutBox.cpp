#include "plugin/AboutBox.h"

#include "base/QelLog.h"
#include "platform/QelDialogs.h"
#include "plugin/PluginResources.h"

static bool PluginAboutDialogProc(QelDialog* dialog, QelDialogMessage message) {
    switch (message) {
        case QelDialogMessage::kInit:
            CenterWindow(dialog);
            return true;
        case QelDialogMessage::kCommand:
        case QelDialogMessage::kMouseDown:
            EndDialog(dialog);
            return true;
        default:
            return false;
    }
}

void DoAbout() {
    try {
        const auto dialog = PIDMWinExpressDialog(GetPluginResources(), kAboutBoxResource);
        if (dialog) QelRunDialog(*dialog, PluginAboutDialogProc);
    } catch (...) {
        QelLogPrint("ERROR: The about box could not be shown.\n"); // the host expects no exception
    }
}
