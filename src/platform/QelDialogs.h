// Dialogs of a plug-in: what the host's dialog library and the window system offer elsewhere. They
// are built from the layouts among the plug-in's resources and run on the process's terminal.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// One of the pieces of data that a plug-in carries for its host.
struct QelPluginResource {
    const char* type;
    int id;
    std::span<const uint8_t> data;
};

// Stand around every use of the functions below. Starting answers 0 when dialogs can be shown: that
// takes a host with a suite of services, and a terminal.
int InitializePIExpressDialogs(const void* basicSuite);
void DeinitializePIExpressDialogs(const void* basicSuite);

// The dialog as it will be drawn.
using QelDialogTemplate = std::vector<std::string>;

// Builds the dialog of the layout resource with this id. Nothing without one that can be read.
std::optional<QelDialogTemplate> PIDMWinExpressDialog(std::span<const QelPluginResource> resources,
                                                      int id);

enum class QelDialogMessage {
    kInit,      // before it appears
    kCommand,   // the button, or Escape
    kMouseDown, // inside the dialog
    kOther,
};

class QelDialog;
// Answers whether it has dealt with the message.
using QelDialogProc = bool (*)(QelDialog* dialog, QelDialogMessage message);

// Shows the dialog and returns when it has ended, or when there is no more input that could end it.
void QelRunDialog(const QelDialogTemplate& lines, QelDialogProc proc);

// For dialog procedures.
void CenterWindow(QelDialog* dialog);
void EndDialog(QelDialog* dialog);
