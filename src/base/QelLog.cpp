#include "base/QelLog.h"

#include <cerrno>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <mutex>

#include "base/QelFormat.h"
#include "base/QelPaths.h"
#include "base/QelText.h"
#include "platform/QelCLocale.h"

constinit QelLogFunction QelLogPrint = QelLogNoOp;
constinit QelLogFunction QelXMLLogPrint = QelLogNoOp;
constinit QelLogFunction QelMemoryTracePrint = QelLogNoOp;

namespace {

constinit char gFileName[2048] = "";
constinit char gXMLFileName[2048] = "";

constinit char gPrefix[255] = "";
constinit size_t gPrefixLength = 0;
constinit size_t gSavedPrefixLength = 0;

constinit int gMuteCount = 0;
constinit std::mutex gFileLock;

enum class Reals { Double, Float };

// Prints the conversion that `flag` names. False when there is no such conversion.
bool PrintValue(std::FILE* out, char flag, va_list* values, Reals reals) {
    switch (flag) {
        case 'd':
        case 'i':
            std::fprintf(out, "%d", va_arg(*values, int));
            return true;
        case 'x':
            std::fprintf(out, "%x", va_arg(*values, unsigned));
            return true;
        case 'X':
            std::fprintf(out, "%X", va_arg(*values, unsigned));
            return true;
        case 'f': {
            const double value = va_arg(*values, double);
            std::fprintf(out, "%.5f", reals == Reals::Float ? static_cast<float>(value) : value);
            return true;
        }
        case 's': {
            const char* text = va_arg(*values, const char*);
            std::fputs(text ? text : "(null)", out);
            return true;
        }
        default:
            std::fprintf(out, "unsupported format flag '%c'\n", flag);
            return false;
    }
}

// Messages throughout the engine rely on this formatter's own rule: a backslash is a line end and
// swallows the next character.
void PrintMessage(std::FILE* out, const char* format, va_list* values, Reals reals) {
    const QelCLocaleScope decimalPoint;
    for (; *format; ++format) {
        if (*format == '%') {
            if (!PrintValue(out, *++format, values, reals)) return;
        } else if (*format == '\\') {
            std::fputc('\n', out);
            if (!*++format) return;
        } else {
            std::fputc(*format, out);
        }
    }
}

void AppendMessage(const char* fileName, const char* prefix, const char* format, va_list* values) {
    std::FILE* file = std::fopen(fileName, "a");
    if (!file) {
        std::printf("Log '%s' cannot be opened\n", fileName);
        return;
    }
    if (format && prefix) std::fprintf(file, "%s ", prefix);
    if (format) PrintMessage(file, format, values, Reals::Double);
    std::fclose(file);
}

// Programs that start in the same second get files of their own.
void MakeFileName(char* name, const char* baseName) {
    constexpr int kNumbers = 10000000, kMostTries = 1000;
    char folder[1024];
    QelGetDocumentsFolder(folder, sizeof folder);
    const int64_t seconds = std::time(nullptr);
    for (int i = 0; i < kMostTries; ++i) {
        const int number = static_cast<int>((seconds + i) % kNumbers);
        QelSprintf2048(name, "%s%s_%d.txt", folder, baseName, number);
        std::FILE* const made = std::fopen(name, "wx");
        if (made) std::fclose(made);
        if (made || errno != EEXIST) return;
    }
}

} // namespace

void QelLogNoOp(const char*, ...) {}

void QelLogConsoleSink(const char* format, ...) {
    if (!format) return;
    va_list values;
    va_start(values, format);
    PrintMessage(stdout, format, &values, Reals::Float);
    va_end(values);
}

void QelLogFileSink(const char* format, ...) {
    if (gMuteCount > 0) return;
    const std::lock_guard lock(gFileLock);
    va_list values;
    va_start(values, format);
    AppendMessage(gFileName, gPrefix, format, &values);
    va_end(values);
}

void QelXMLLogFileSink(const char* format, ...) {
    if (!*gXMLFileName) QelLogSetXMLLogFileName("qelxmllog");
    va_list values;
    va_start(values, format);
    AppendMessage(gXMLFileName, nullptr, format, &values);
    va_end(values);
}

void QelLogInit(int mode, const char* baseName) {
    if (mode == kQelLogToFile) {
        if (!baseName) return;
        QelLogSetFileName(baseName);
    }
    QelLogPrint = mode == kQelLogToFile      ? QelLogFileSink
                  : mode == kQelLogToConsole ? QelLogConsoleSink
                                             : QelLogNoOp;
    // The file gets its name with the first message, so nothing touches the disk while logging is
    // off.
    gXMLFileName[0] = 0;
    QelXMLLogPrint = QelLogNoOp;
}

void QelLogSetFileName(const char* baseName) { MakeFileName(gFileName, baseName); }
void QelLogSetXMLLogFileName(const char* baseName) { MakeFileName(gXMLFileName, baseName); }
const char* QelLogGetFileName() { return gFileName; }

constinit const char* const QelLogPrefix = gPrefix;

void QelLogClearPrefix() {
    gPrefixLength = gSavedPrefixLength = 0;
    gPrefix[0] = 0;
}

void QelLogPushPrefix(const char* label) {
    gSavedPrefixLength = gPrefixLength;
    QelCopyText(gPrefix + gPrefixLength, sizeof gPrefix - gPrefixLength, label);
    gPrefixLength = std::strlen(gPrefix);
}

void QelLogPopPrefix() {
    gPrefixLength = gSavedPrefixLength;
    gPrefix[gPrefixLength] = 0;
}

QelLogMuteGuard::QelLogMuteGuard(bool mute) : fMutes(mute) {
    if (fMutes) ++gMuteCount;
}

QelLogMuteGuard::~QelLogMuteGuard() {
    if (fMutes && gMuteCount > 0) --gMuteCount;
}
