/*
 * Registers a printer with the global log and joins the texts of matching entries without a
 * separator.
 */
#pragma once

#include <string>

#include "zyn/log/ILog.h"

// Collects the entries of one severity that reach the library's log during its lifetime.
class LogRecorder {
public:
    explicit LogRecorder(ZYN::LOG_ENTRY_SEVERITY severity) : mpPrinter(new Printer(severity)) {
        ZYN::GlobalLog()->addPrinter(mpPrinter);
    }
    // Removes every printer, not just this one, so two recorders must not be alive together.
    ~LogRecorder() { ZYN::GlobalLog()->removeAllPrinters(); }

    const std::string& text() const { return mpPrinter->mText; }

private:
    struct Printer : ZYN::ILogPrinter {
        explicit Printer(ZYN::LOG_ENTRY_SEVERITY severity) : mnSeverity(severity) {}
        void print(ZYN::LOG_ENTRY_SEVERITY severity, const char* text) override {
            // Compares for equality, so more severe entries are left out too.
            if (severity == mnSeverity) mText += text;
        }
        void flush() override {}

        const ZYN::LOG_ENTRY_SEVERITY mnSeverity;
        std::string mText;
    };
    const ZYN::Ref<Printer> mpPrinter;
};
