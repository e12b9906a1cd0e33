// An OBJ file as tinyobjloader reads it, with what that misses: names with spaces, comments behind
// numbers, lines that go on, polygons of many corners.
#pragma once

#include <tiny_obj_loader.h>

#include <filesystem>
#include <string>
#include <vector>

struct ObjFile {
    static constexpr double kNoColor = -1; // of a material whose text has no colour

    tinyobj::attrib_t attributes;
    std::vector<tinyobj::shape_t> shapes;
    std::vector<tinyobj::material_t> materials;
};

// Throws std::runtime_error when the file can't be read.
ObjFile ReadObjFile(const std::filesystem::path& path);

// Tells the person who made the file, on the standard error output, what they would miss.
void ReportLoss(const std::filesystem::path& path, const std::string& loss);
