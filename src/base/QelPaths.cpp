#include "base/QelPaths.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <string>

#include "base/QelText.h"
#include "platform/QelFolders.h"

namespace {

struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, FileCloser>;

bool IsSeparator(char c) { return c == '/' || c == '\\'; }

// The last separator, or NULL.
const char* FindSeparator(const char* path) {
    const char* found = nullptr;
    for (; *path; ++path)
        if (IsSeparator(*path)) found = path;
    return found;
}

// Never truncated: a shortened path could name another file.
File OpenInHostFolder(const char* name, const char* mode) {
    if (std::strlen(name) >= kQelPathCapacity) return nullptr;
    return File(std::fopen((QelFindExecutableFolder() + name).c_str(), mode));
}

std::string DocumentsFolder() {
    std::string folder = QelFindDocumentsFolder();
    return folder.empty() ? "/" : folder;
}

} // namespace

const char* QelFindExtension(const char* text) {
    if (!text || !*text) return nullptr;
    const char* period = std::strrchr(text + 1, '.');
    return period ? period : text;
}

const char* QelFindFileName(const char* path) {
    const char* separator = FindSeparator(path);
    return separator ? separator + 1 : path;
}

int QelGetFolderPart(char* destination, const char* path, size_t capacity) {
    const char* separator = FindSeparator(path);
    if (!separator) return -1;
    if (separator > path) QelCopyText(destination, capacity, std::string(path, separator).c_str());
    return 0;
}

void QelAppendBackslash(char* path) {
    const size_t length = std::strlen(path);
    if (length == 0 || !IsSeparator(path[length - 1])) std::strcpy(path + length, "/");
}

void QelGetHostFolder(char* destination, size_t capacity) {
    QelCopyText(destination, capacity, QelFindExecutableFolder().c_str());
}

const char* QelHostFolderFilePath(const char* name) {
    static char path[kQelPathCapacity];
    QelCopyText(path, sizeof path, (QelFindExecutableFolder() + name).c_str());
    return path;
}

void QelGetDocumentsFolder(char* destination, size_t capacity) {
    QelCopyText(destination, capacity, DocumentsFolder().c_str());
}

void QelDocumentsFilePath(char* destination, const char* fileName, size_t capacity) {
    QelCopyText(destination, capacity, (DocumentsFolder() + fileName).c_str());
}

bool QelMagicFileExists(const char* name) { return OpenInHostFolder(name, "r") != nullptr; }

bool QelCreateHostFolderFile(const char* name) { return OpenInHostFolder(name, "w") != nullptr; }

bool QelAppendLineToHostFolderFile(const char* name, const char* line) {
    File file = OpenInHostFolder(name, "a");
    if (!file) return false;
    const bool written = std::fprintf(file.get(), "%s\n", line) >= 0;
    return std::fclose(file.release()) == 0 && written;
}

int QelReadIntFromHostFolderFile(const char* name) {
    const File file = OpenInHostFolder(name, "r");
    if (!file) return -1;
    int value = 0;
    return std::fscanf(file.get(), "%d", &value) == 1 ? value : 0;
}

void QelDeleteFileUTF8(const char* path) {
    std::error_code ignored;
    // std::filesystem::remove would delete an empty folder too.
    if (!std::filesystem::is_directory(path, ignored)) std::filesystem::remove(path, ignored);
}

bool QelRunningMarker(const char* name, int mode) {
    const std::string path = DocumentsFolder() + name + ".running";
    const bool exists = File(std::fopen(path.c_str(), "rb")) != nullptr;
    switch (mode) {
        case kQelMarkerTest:
            return exists;
        case kQelMarkerCreate: {
            const File file(exists ? nullptr : std::fopen(path.c_str(), "wb"));
            return file && std::fputs("Running!\r\n", file.get()) >= 0;
        }
        case kQelMarkerRemove:
            if (exists) QelDeleteFileUTF8(path.c_str());
            return true;
        default:
            return false;
    }
}
