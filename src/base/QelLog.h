#pragma once

// The engine's log. Until QelLogInit() picks a sink, a message costs one call to an empty function.
//
// Formats support %d, %i, %f, %s, %x and %X, without widths or length modifiers; any other
// conversion ends the message. Messages bring their own line ends.
typedef void (*QelLogFunction)(const char* format, ...) __attribute__((format(printf, 1, 2)));

extern QelLogFunction QelLogPrint;

// A separate log for the multipass graph and the shader layer. Silent until a developer points it
// at QelXMLLogFileSink.
extern QelLogFunction QelXMLLogPrint;

// Reports every failed allocation. Silent by default: callers report the ones that matter.
extern QelLogFunction QelMemoryTracePrint;

enum QelLogMode { kQelLogOff = 0, kQelLogToConsole = 1, kQelLogToFile = 2 };

// Picks the sink. Logging to a file needs a base name; without one nothing changes.
void QelLogInit(int mode, const char* baseName);

// The sinks.
void QelLogNoOp(const char* format, ...) __attribute__((format(printf, 1, 2)));
void QelLogConsoleSink(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Opens and closes the file for each message, so that the last line before a crash is kept. Any
// thread may log; messages don't mix.
void QelLogFileSink(const char* format, ...) __attribute__((format(printf, 1, 2)));

void QelXMLLogFileSink(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Logs go to the Documents folder. The name contains the time of this call, or the next
// number without a file.
void QelLogSetFileName(const char* baseName);
void QelLogSetXMLLogFileName(const char* baseName);
const char* QelLogGetFileName(); // for clients

// Starts every message in the file and names the kind of render it comes from. Only one level is
// remembered: a pop restores the text before the last push.
extern const char* const QelLogPrefix;
void QelLogClearPrefix();
void QelLogPushPrefix(const char* label);
void QelLogPopPrefix(); // for clients

// The log file gets nothing while a guard made with `mute` exists.
class QelLogMuteGuard {
public:
    explicit QelLogMuteGuard(bool mute);
    ~QelLogMuteGuard();
    QelLogMuteGuard(const QelLogMuteGuard&) = delete;
    QelLogMuteGuard& operator=(const QelLogMuteGuard&) = delete;

private:
    const bool fMutes;
};
