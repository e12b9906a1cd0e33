// What a person can switch on while they work with a model, and how the record says so.
#pragma once

#include <span>
#include <string_view>

#include "records/RenderRecord.h"

// What the editor shows: the model itself, or what it has made of it.
enum class LookScene { kModel, kScan, kPrint };

// Who draws it: OpenGL while a person works, the ray tracer when the picture is to be finished.
enum class LookMaker { kOpenGL, kRayTracer, kBoth };

struct Look {
    const char* name;
    const char* shows;
    LookMaker maker;
    void (*switchOn)(RenderRecord&); // on a record that is filled in for the plain picture
    LookScene scene = LookScene::kModel;
    const char* traced = "the same, ray traced"; // what the second picture shows, with kBoth
};

std::span<const Look> Looks();
const Look* FindLook(std::string_view name); // null: there is no such look
