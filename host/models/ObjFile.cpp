#include "host/models/ObjFile.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <numeric>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string_view>

namespace {

// The reader ends a material's name at the first space. This stands for one in such a name.
constexpr char kSpace = '\x1f';

std::string WithoutSpaces(std::string name) {
    std::ranges::replace(name, ' ', kSpace);
    return name;
}

// What stands on the line after its first word, if that is the keyword.
std::string ValueOf(const std::string& line, std::string_view keyword) {
    const size_t start = line.find_first_not_of(" \t"), end = line.find_first_of(" \t", start);
    if (end == std::string::npos || line.substr(start, end - start) != keyword) return {};
    const size_t value = line.find_first_not_of(" \t", end);
    return value == std::string::npos
               ? std::string()
               : line.substr(value, line.find_last_not_of(" \t\r") + 1 - value);
}

// Some editors begin a text with a mark that it is UTF-8.
void SkipMark(std::istream& file) {
    for (const int byte : {0xEF, 0xBB, 0xBF})
        if (file.peek() == byte) file.get();
    file.clear(); // an empty file has been read to its end
}

class MaterialReader : public tinyobj::MaterialReader {
public:
    explicit MaterialReader(std::filesystem::path folder) : fFolder(std::move(folder)) {}

    bool operator()(const std::string& name, std::vector<tinyobj::material_t>* materials,
                    std::map<std::string, int>* numbers, std::string* warnings,
                    std::string* errors) override {
        std::ifstream file(fFolder / name);
        if (!file || !std::filesystem::is_regular_file(fFolder / name)) {
            *warnings += "Material file [ " + name + " ] not found\n";
            return false;
        }
        SkipMark(file);
        std::stringstream text;
        for (std::string line; std::getline(file, line);) {
            const std::string material = ValueOf(line, "newmtl");
            text << (material.empty() ? line : "newmtl " + material) << '\n';
            if (!material.empty())
                text << "Kd " << ObjFile::kNoColor << ' ' << ObjFile::kNoColor << ' '
                     << ObjFile::kNoColor << '\n';
        }
        tinyobj::LoadMtl(numbers, materials, &text, warnings, errors);
        for (const auto& [spaced, number] : std::map(*numbers))
            numbers->try_emplace(WithoutSpaces(spaced), number);
        return true;
    }

private:
    const std::filesystem::path fFolder;
};

// Names may have a # in them, but behind numbers it begins a comment.
void DropComment(std::string* line) {
    const size_t start = line->find_first_not_of(" \t");
    if (start != std::string::npos &&
        std::string_view("vflp").find((*line)[start]) != std::string_view::npos)
        line->erase(std::min(line->find('#'), line->size()));
}

// The next line, with those that a backslash at its end joins to it.
bool GetWholeLine(std::istream& file, std::string* line) {
    if (!std::getline(file, *line)) return false;
    for (std::string next;; *line += next) {
        DropComment(line);
        line->erase(line->find_last_not_of(" \t\r") + 1);
        if (!line->ends_with('\\') || line->starts_with('#')) return true;
        line->back() = ' ';
        if (!std::getline(file, next)) return true;
    }
}

// The file's text, with the names in it marked in the ways that the reader understands.
std::string ReadText(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    SkipMark(file);
    std::string text;
    for (std::string line; GetWholeLine(file, &line); text += line + '\n') {
        if (const std::string name = ValueOf(line, "usemtl"); !name.empty())
            line = "usemtl " + WithoutSpaces(name);
        const std::string name = ValueOf(line, "mtllib");
        if (name.empty() || !std::filesystem::is_regular_file(path.parent_path() / name)) continue;
        line = "mtllib ";
        for (const char character : name)
            line += character == ' ' ? "\\ " : std::string(1, character);
    }
    return text;
}

// The reader takes what is no number for 0, and says nothing.
int CountBadNumbers(const std::string& text) {
    std::istringstream lines(text);
    int count = 0;
    for (std::string line; std::getline(lines, line);) {
        const size_t values = line.find_first_of(" \t");
        if (line.starts_with('v') && values <= 2)
            count += line.find_first_not_of("0123456789+-.eE \t\r", values) != std::string::npos;
    }
    return count;
}

// Without a material file all its materials are missing, so its name is enough.
void ReportMissingMaterials(const std::filesystem::path& path, std::string warnings) {
    std::ranges::replace(warnings, kSpace, ' ');
    std::set<std::string> files, materials; // the reader warns again and again
    std::istringstream lines(warnings);
    for (std::string line; std::getline(lines, line);) {
        const size_t begin = line.find("[ "), end = line.find(" ]");
        if (begin == std::string::npos || end == std::string::npos) continue;
        const std::string name = line.substr(begin + 2, end - begin - 2);
        if (line.starts_with("Material file")) files.insert(name);
        if (line.starts_with("material [")) materials.insert(name);
    }
    for (const std::string& name : files)
        ReportLoss(path, "the material file " + name + " is missing");
    if (files.empty())
        for (const std::string& name : materials)
            ReportLoss(path, "the material " + name + " is missing");
}

// The reader counts the corners of a polygon in one byte.
bool CountsAreWhole(const tinyobj::shape_t& shape) {
    const auto& counts = shape.mesh.num_face_vertices;
    return std::accumulate(counts.begin(), counts.end(), size_t(0)) == shape.mesh.indices.size();
}

} // namespace

ObjFile ReadObjFile(const std::filesystem::path& path) {
    if (!std::filesystem::is_regular_file(path))
        throw std::runtime_error("There is no file " + path.string());
    const std::string text = ReadText(path);
    std::string warnings, errors;
    const auto parse = [&](bool triangulate) {
        ObjFile file;
        std::istringstream stream(text);
        MaterialReader materials(path.parent_path());
        if (!tinyobj::LoadObj(&file.attributes, &file.shapes, &file.materials, &warnings, &errors,
                              &stream, &materials, triangulate, false))
            throw std::runtime_error(path.string() + " isn't a readable OBJ model");
        return file;
    };
    ObjFile file = parse(false);
    if (!std::ranges::all_of(file.shapes, CountsAreWhole)) file = parse(true);
    ReportMissingMaterials(path, warnings);
    if (const int count = CountBadNumbers(text))
        ReportLoss(path,
                   "lines with values that are no numbers, read as 0: " + std::to_string(count));
    return file;
}

void ReportLoss(const std::filesystem::path& path, const std::string& loss) {
    std::fprintf(stderr, "%s: %s\n", path.c_str(), loss.c_str());
}
