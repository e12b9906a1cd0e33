/*
 * The checks throw messages that are whole sentences, and ReportError prints them unchanged, so
 * the texts built here are what the user reads.
 */
#include "host/Arguments.h"

#include <charconv>
#include <cstdio>
#include <filesystem>
#include <new>
#include <stdexcept>

// The whole text must be used up: "12px" stops at the p and is refused. So are an empty text, a
// leading space or plus sign, and a number too large for int.
int ReadNumber(const std::string& text, const char* name, int least, int most) {
    const char* end = text.data() + text.size();
    int number = 0;
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    if (error == std::errc() && stop == end && number >= least && number <= most) return number;
    throw std::runtime_error("'" + text + "' is no " + name + ": that is a number from " +
                             std::to_string(least) + " to " + std::to_string(most));
}

void PreparePictureFile(const std::string& path) {
    const std::filesystem::path file = path;
    // The comparison heeds case, so ".PNG" is refused.
    if (file.extension() != ".png")
        throw std::runtime_error("'" + path + "' can't be written: pictures are .png files");
    std::error_code error;
    if (file.has_parent_path()) std::filesystem::create_directories(file.parent_path(), error);
    if (error)
        throw std::runtime_error("The folder of '" + path + "' can't be made: " + error.message());
}

// Must be called while an exception is being handled, since a bare throw without one ends the
// program.
int ReportError() {
    try {
        throw;
    } catch (const std::bad_alloc&) {
        std::fputs("There isn't enough memory\n", stderr);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
    }
    return 1;
}
