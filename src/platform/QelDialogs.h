// Dialogs of a plug-in, built from the layouts in its resources. They run on the process's
// terminal.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// A resource that a plug-in carries for its host.
struct QelPluginResource {
    const char* type;
    int id;
    std::span<const uint8_t> data;
};

// Call these around every use of the functions below. Starting returns 0 if dialogs can be shown:
// that takes a host with a suite of services, and a terminal.
int InitializePIExpressDialogs(const void* basicSuite);
void DeinitializePIExpressDialogs(const void* basicSuite);

// The dialog as it will be drawn.
using QelDialogTemplate = std::vector<std::string>;

// Builds the dialog from the layout resource with this id. None if it is missing or unreadable.
std::optional<QelDialogTemplate> PIDMWinExpressDialog(std::span<const QelPluginResource> resources,
                                                      int id);

enum class QelDialogMessage {
    kInit,      // before it appears
    kCommand,   // the button, or Escape
    kMouseDown, // inside the dialog
    kOther,
};

class QelDialog;
// Returns whether it has handled the message.
using QelDialogProc = bool (*)(QelDialog* dialog, QelDialogMessage message);

// Shows the dialog. Returns when it has ended, or when no more input can come.
void QelRunDialog(const QelDialogTemplate& lines, QelDialogProc proc);

// For dialog procedures.
void CenterWindow(QelDialog* dialog);
void EndDialog(QelDialog* dialog);
