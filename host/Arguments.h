// What the commands share: they check their arguments before the work begins, and say in one
// sentence what is wrong. All but the last function throw std::runtime_error.
#pragma once

#include <string>

// `name` is what the number stands for.
int ReadNumber(const std::string& text, const char* name, int least, int most);

// The pixels along one side of a picture.
inline int ReadPictureSide(const std::string& text) { return ReadNumber(text, "size", 1, 16384); }

// Accepts names of PNG files, and makes the folder that they name.
void PreparePictureFile(const std::string& path);

// For a handler of everything that main() may throw: tells it, and returns the program's result.
int ReportError();
