#pragma once

// The engine's one channel for diagnostics. It leads nowhere until QelLogInit() points it at a
// sink, so a call that nobody reads costs one indirect call to an empty function.
//
// Formats know %d, %i, %f, %s, %x and %X, without widths or length modifiers: any other
// conversion ends the message. Messages carry their own line ends.
typedef void (*QelLogFunction)(const char* format, ...) __attribute__((format(printf, 1, 2)));

extern QelLogFunction QelLogPrint;

// The multipass graph's and the shader layer's own channel. It stays silent unless a developer
// points it at QelXMLLogFileSink.
extern QelLogFunction QelXMLLogPrint;

// Hears of every allocation that fails. It stays silent too: callers report what matters.
extern QelLogFunction QelMemoryTracePrint;

enum QelLogMode { kQelLogOff = 0, kQelLogToConsole = 1, kQelLogToFile = 2 };

// Points the channel at a sink. Logging to a file needs a base name for it, and changes nothing
// without one.
void QelLogInit(int mode, const char* baseName);

// The sinks.
void QelLogNoOp(const char* format, ...) __attribute__((format(printf, 1, 2)));
void QelLogConsoleSink(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Opens and closes the file for every message, so that the last line before a crash is kept. Any
// thread may log; messages don't mix.
void QelLogFileSink(const char* format, ...) __attribute__((format(printf, 1, 2)));

void QelXMLLogFileSink(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Logs lie in the Documents folder. The name is chosen by the time of the call and then stays.
void QelLogSetFileName(const char* baseName);
void QelLogSetXMLLogFileName(const char* baseName);
const char* QelLogGetFileName();

// Stands before every message in the file and tells which kind of render it comes from. Only one
// level is remembered: a pop goes back to the text before the last push.
extern const char* const QelLogPrefix;
void QelLogClearPrefix();
void QelLogPushPrefix(const char* label);
void QelLogPopPrefix();

// While one lives that was made with `mute`, nothing is written to the file.
class QelLogMuteGuard {
public:
    explicit QelLogMuteGuard(bool mute);
    ~QelLogMuteGuard();
    QelLogMuteGuard(const QelLogMuteGuard&) = delete;
    QelLogMuteGuard& operator=(const QelLogMuteGuard&) = delete;

private:
    const bool fMutes;
};
