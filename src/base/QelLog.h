#pragma once

// The engine's one channel for diagnostics. It leads nowhere until QelLogInit() points it at a
// sink, so a call that nobody reads costs one indirect call to an empty function.
//
// Formats know %d, %i, %f, %s, %x and %X, without widths or length modifiers: any other
// conversion ends the message. Messages carry their own line ends.
typedef void (*QelLogFunction)(const char* format, ...) __attribute__((format(printf, 1, 2)));

extern QelLogFunction QelLogPrint;

// The multipass graph's and the shader layer's own channel. It stays silent.
extern QelLogFunction QelXMLLogPrint;

// Hears of every allocation that fails. It stays silent too: callers report what matters.
extern QelLogFunction QelMemoryTracePrint;

void QelLogNoOp(const char* format, ...) __attribute__((format(printf, 1, 2)));
