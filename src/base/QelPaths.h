// Paths, the two folders that the engine knows, and small files in them. Paths are UTF-8. New ones
// use "/"; given ones may also use "\", since the host stores paths from other systems.
//
// For the host's calling thread only: some results lie in buffers that the next call reuses. What
// the library doesn't call is for clients.
#pragma once

#include <cstddef>

constexpr size_t kQelPathCapacity = 260; // with the terminator

// The last "." after the first character, or the start of a text without one. Null for an empty
// text.
const char* QelFindExtension(const char* text);

// The part after the last separator.
const char* QelFindFileName(const char* path);

// Copies the part before the last separator and returns 0. Returns -1 without a separator, and 0 if
// it is the first character; neither changes the destination.
int QelGetFolderPart(char* destination, const char* path, size_t capacity);

// Appends a separator unless the path ends in one. The buffer must have room.
void QelAppendBackslash(char* path);

// Asked before files are written to a folder. The engine's own folders always exist.
inline bool QelPrepareFolder(const char*) { return true; }

// The folder of the host's executable, with a trailing separator. Empty when it can't be found.
void QelGetHostFolder(char* destination, size_t capacity = kQelPathCapacity);

// The path of a file in that folder, in a buffer that the next call overwrites.
const char* QelHostFolderFilePath(const char* name);

// The user's folder for documents, with a trailing separator; nothing but the separator when there
// is none. Logs and dumps go there.
void QelGetDocumentsFolder(char* destination, size_t capacity);
void QelDocumentsFilePath(char* destination, const char* fileName, size_t capacity);

// Whether the host's folder has a readable file of that name (see records/engine/QelMarkerFiles.h).
// Safe in static initialisers.
bool QelMagicFileExists(const char* name);

// Files in the host's folder. A name that makes the path too long fails.
bool QelCreateHostFolderFile(const char* name); // empties it when it exists
bool QelAppendLineToHostFolderFile(const char* name, const char* line);
int QelReadIntFromHostFolderFile(const char* name); // 0 without a number, -1 without the file

// Failures are ignored.
void QelDeleteFileUTF8(const char* path);

// A file that marks a job as running, so that the next start sees a crash.
enum QelRunningMarkerMode { kQelMarkerRemove = -1, kQelMarkerTest = 0, kQelMarkerCreate = 1 };

// Test: whether the marker exists. Create: false when it exists or can't be made. Remove: true,
// also when there was none.
bool QelRunningMarker(const char* name, int mode);
