// The scenes that quillmere-demo renders with the ray tracer alone.
#pragma once

#include <span>
#include <string>

#include "host/samples/Studio.h"

struct SampleScene {
    const char* name; // of the picture's file
    void (*build)(Studio* studio);
    int passes; // samples for each pixel
};

std::span<const SampleScene> SampleScenes();

// A model from a file, scaled to the size of the sample scenes and put on a floor under two lamps.
// Throws std::runtime_error when the file can't be used.
void BuildModelScene(const std::string& path, Studio* studio);
