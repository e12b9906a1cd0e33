#include "host/models/ObjModel.h"

#include <tiny_obj_loader.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <optional>
#include <set>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "editing/contents/QelSceneLifecycle.h"
#include "editing/operations/QelSceneMaterials.h"
#include "editing/operations/QelScenePreparation.h"
#include "editing/uv/QelUVParameterization.h"
#include "records/engine/QelErrorCode.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

using Point = std::array<double, 3>;

// The file numbers its positions, normals and texture coordinates throughout. This takes over those
// that one mesh uses and numbers them anew, seen from `origin`.
template <class Vector>
class Stream {
public:
    explicit Stream(const std::vector<double>& values, const Point& origin = {})
        : fValues(values), fOrigin(origin) {}

    bool Has(int index) const {
        return index >= 0 && (size_t(index) + 1) * kFloats <= fValues.size();
    }

    // A missing one becomes zero.
    uint32_t Take(int index) {
        const auto [entry, isNew] = fNumbers.try_emplace(index, uint32_t(fElements.size()));
        if (isNew) {
            Vector element = {};
            for (size_t i = 0; Has(index) && i < kFloats; i++)
                element[int(i)] = float(fValues[size_t(index) * kFloats + i] - fOrigin[i]);
            fElements.push_back(element);
        }
        return entry->second;
    }

    const std::vector<Vector>& Elements() const { return fElements; }

private:
    static constexpr size_t kFloats = sizeof(Vector) / sizeof(float);
    const std::vector<double>& fValues;
    const Point fOrigin;
    std::unordered_map<int, uint32_t> fNumbers;
    std::vector<Vector> fElements;
};

class MeshBuilder {
public:
    MeshBuilder(const tinyobj::attrib_t& file, const Point& origin)
        : fPositions(file.vertices, origin), fNormals(file.normals), fTexCoords(file.texcoords) {}

    // False when the face has no three corners, or one that doesn't exist.
    bool AddFace(std::span<const tinyobj::index_t> corners, int material) {
        const auto has = [&](const auto& corner) { return fPositions.Has(corner.vertex_index); };
        if (corners.size() < 3 || !std::ranges::all_of(corners, has)) return false;
        fFaces.push_back({corners, material});
        for (const tinyobj::index_t& corner : corners) {
            fAllHaveNormals &= fNormals.Has(corner.normal_index);
            fSomeHaveTexCoords |= fTexCoords.Has(corner.texcoord_index);
        }
        return true;
    }

    bool IsEmpty() const { return fFaces.empty(); }

    QelMesh* Build(const std::string& name) {
        QelMesh* mesh = QelCreateMesh(name.c_str(), 0, int(fFaces.size()), 0, 0, 0, 0);
        if (!mesh) throw std::bad_alloc();
        for (size_t i = 0; i < fFaces.size(); i++) {
            const auto& [corners, material] = fFaces[i];
            QelMeshFace& face = mesh->face[i];
            face.numPoints = int32_t(corners.size());
            face.flags = kQelFaceShown;
            face.materialID = material;
            using Index = tinyobj::index_t;
            face.points = TakeCorners(corners, &Index::vertex_index, &fPositions);
            if (fAllHaveNormals)
                face.normals = TakeCorners(corners, &Index::normal_index, &fNormals);
            if (fSomeHaveTexCoords)
                face.textures = TakeCorners(corners, &Index::texcoord_index, &fTexCoords);
        }
        HandOver(fPositions, &mesh->vertex, &mesh->vertices);
        HandOver(fNormals, &mesh->normal, &mesh->normals);
        HandOver(fTexCoords, &mesh->texture, &mesh->textures);
        return mesh;
    }

private:
    struct Face {
        std::span<const tinyobj::index_t> corners;
        int material;
    };

    template <class Vector>
    static uint32_t* TakeCorners(std::span<const tinyobj::index_t> corners,
                                 int tinyobj::index_t::*index, Stream<Vector>* stream) {
        auto* indices = QelAllocateArray<uint32_t>(corners.size());
        std::ranges::transform(corners, indices,
                               [&](const auto& corner) { return stream->Take(corner.*index); });
        return indices;
    }

    template <class Vector>
    static void HandOver(const Stream<Vector>& stream, Vector** array, int32_t* count) {
        if (stream.Elements().empty()) return;
        *array = QelAllocateArray<Vector>(stream.Elements().size());
        std::ranges::copy(stream.Elements(), *array);
        *count = int32_t(stream.Elements().size());
    }

    Stream<QelVector3> fPositions;
    Stream<QelVector3> fNormals;
    Stream<QelVector2> fTexCoords;
    std::vector<Face> fFaces;
    bool fAllHaveNormals = true;
    bool fSomeHaveTexCoords = false;
};

struct ObjFile {
    tinyobj::attrib_t attributes;
    std::vector<tinyobj::shape_t> shapes;
    std::vector<tinyobj::material_t> materials;
    std::string warnings;
    int badNumbers = 0; // lines with them
};

// ---- Names with spaces. The reader ends a material's name at the first one.

constexpr char kSpace = '\x1f'; // stands for a space in such a name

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

// ---- Reading

// Some editors begin a text with a mark that it is UTF-8.
void SkipMark(std::istream& file) {
    for (const int byte : {0xEF, 0xBB, 0xBF})
        if (file.peek() == byte) file.get();
    file.clear(); // an empty file has been read to its end
}

constexpr double kNoColor = -1; // of a material whose text has no colour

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
                text << "Kd " << kNoColor << ' ' << kNoColor << ' ' << kNoColor << '\n';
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

// Nothing if the file can't be read.
std::optional<ObjFile> Parse(const std::string& text, const std::string& folder, bool triangulate) {
    ObjFile file;
    std::istringstream stream(text);
    MaterialReader materials(folder);
    std::string errors;
    if (!tinyobj::LoadObj(&file.attributes, &file.shapes, &file.materials, &file.warnings, &errors,
                          &stream, &materials, triangulate, false))
        return std::nullopt;
    std::ranges::replace(file.warnings, kSpace, ' ');
    return file;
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

ObjFile ReadFile(const std::filesystem::path& path) {
    if (!std::filesystem::is_regular_file(path))
        throw std::runtime_error("There is no file " + path.string());
    const auto countsAreWhole = [](const tinyobj::shape_t& shape) {
        const auto& counts = shape.mesh.num_face_vertices;
        return std::accumulate(counts.begin(), counts.end(), size_t(0)) ==
               shape.mesh.indices.size();
    };
    const std::string text = ReadText(path), folder = path.parent_path();
    std::optional<ObjFile> file = Parse(text, folder, false);
    // The reader counts the corners of a polygon in one byte. More than that it must cut up.
    if (file && !std::ranges::all_of(file->shapes, countsAreWhole))
        file = Parse(text, folder, true);
    if (!file) throw std::runtime_error(path.string() + " isn't a readable OBJ model");
    file->badNumbers = CountBadNumbers(text);
    return std::move(*file);
}

// Where the model's coordinates begin. That of a model on a map lies far from its file's origin,
// and floats would be too coarse for its corners there.
Point FindOrigin(const std::vector<double>& positions) {
    constexpr double kFarthest = 10; // times the model's size
    Point least, most;
    least.fill(HUGE_VAL);
    most.fill(-HUGE_VAL);
    for (size_t i = 0; i < positions.size(); i++) {
        least[i % 3] = std::min(least[i % 3], positions[i]);
        most[i % 3] = std::max(most[i % 3], positions[i]);
    }
    Point middle = {};
    double size = 0, distance = 0;
    for (int axis = 0; axis < 3 && !positions.empty(); axis++) {
        middle[axis] = (least[axis] + most[axis]) / 2;
        size = std::max(size, most[axis] - least[axis]);
        distance = std::max(distance, std::abs(middle[axis]));
    }
    return distance > kFarthest * size ? middle : Point{};
}

// What the person who made the file would miss. Without a material file all its materials are
// missing, so its name is enough.
void ReportLosses(const std::string& path, const ObjFile& file, int lostFaces) {
    const auto tell = [&](const std::string& loss) {
        std::fprintf(stderr, "%s: %s\n", path.c_str(), loss.c_str());
    };
    std::set<std::string> files, materials; // the reader warns again and again
    std::istringstream lines(file.warnings);
    for (std::string line; std::getline(lines, line);) {
        const size_t begin = line.find("[ "), end = line.find(" ]");
        if (begin == std::string::npos || end == std::string::npos) continue;
        const std::string name = line.substr(begin + 2, end - begin - 2);
        if (line.starts_with("Material file")) files.insert(name);
        if (line.starts_with("material [")) materials.insert(name);
    }
    for (const std::string& name : files)
        tell("the material file " + name + " is missing");
    if (files.empty())
        for (const std::string& name : materials)
            tell("the material " + name + " is missing");
    if (lostFaces) tell("faces left out because corners are missing: " + std::to_string(lostFaces));
    if (file.badNumbers)
        tell("lines with values that are no numbers, read as 0: " +
             std::to_string(file.badNumbers));
}

// Which of the file's maps goes where.
constexpr struct {
    QelMapType slot;
    std::string tinyobj::material_t::*name;
} kMaps[] = {{QelDiffuseMap, &tinyobj::material_t::diffuse_texname},
             {QelSpecularColorMap, &tinyobj::material_t::specular_texname},
             {QelOpacityMap, &tinyobj::material_t::alpha_texname},
             {QelBumpMap, &tinyobj::material_t::bump_texname},
             {QelNormalMap, &tinyobj::material_t::normal_texname},
             {QelSelfIlluminationMap, &tinyobj::material_t::emissive_texname}};

// The file's illumination models that mirror the scene.
bool IsMirror(int model) { return model == 3 || (model >= 5 && model <= 7); }

void AddMaterial(const tinyobj::material_t& from, QelScene* scene) {
    QelMaterial* material = QelSceneAddMaterial(scene, from.name.c_str());
    if (!material) throw std::bad_alloc();
    const auto color = [](const tinyobj::real_t(&c)[3]) {
        return QelVector3{float(c[0]), float(c[1]), float(c[2])};
    };
    const bool glows = from.emission[0] + from.emission[1] + from.emission[2] > 0;
    if (from.diffuse[0] != kNoColor)
        material->diffuse = color(from.diffuse);
    else if (glows)
        material->diffuse = {0, 0, 0}; // grey would make its glow paler
    material->specular = color(from.specular);
    material->emissive = color(from.emission);
    // The file has the exponent of the highlight, the engine a slider.
    material->shininess =
        float(std::clamp((std::log2(std::max(from.shininess, 1.0)) - 1) / 8, 0.0, 1.0));
    material->transparency = float(1 - from.dissolve);
    material->ior = float(std::clamp(from.ior, 1.0, 3.0));
    if (IsMirror(from.illum))
        material->reflection = float(from.specular[0] + from.specular[1] + from.specular[2]) / 3;
    for (const auto& [slot, name] : kMaps)
        (from.*name).copy(material->maps[slot].map, sizeof material->maps[slot].map - 1);
}

bool HasPlainFaces(const ObjFile& file) {
    return std::ranges::any_of(file.shapes, [](const tinyobj::shape_t& shape) {
        return std::ranges::any_of(shape.mesh.material_ids,
                                   [](int material) { return material < 0; });
    });
}

// The engine's grey, for faces without a material. Returns its index.
int AddPlainMaterial(QelScene* scene) {
    constexpr char kName[] = "no material";
    if (!QelSceneAddMaterial(scene, kName)) throw std::bad_alloc();
    return QelSceneFindMaterialIndexByName(scene, kName);
}

QelMesh* BuildMesh(const tinyobj::attrib_t& file, const Point& origin,
                   const tinyobj::shape_t& shape, std::span<const int> materials, int* lostFaces) {
    MeshBuilder builder(file, origin);
    std::span<const tinyobj::index_t> corners = shape.mesh.indices;
    for (size_t i = 0; i < shape.mesh.num_face_vertices.size(); i++) {
        const size_t count = shape.mesh.num_face_vertices[i];
        const int material = shape.mesh.material_ids[i];
        // The last material is for faces without one.
        const size_t known = std::min(size_t(material), materials.size() - 1);
        if (!builder.AddFace(corners.first(count), materials[known])) ++*lostFaces;
        corners = corners.subspan(count);
    }
    return builder.IsEmpty() ? nullptr : builder.Build(shape.name);
}

} // namespace

void SceneDeleter::operator()(QelScene* scene) const { QelKillScene(scene); }

ScenePtr LoadObjModel(const std::string& path) {
    const ObjFile file = ReadFile(path);
    ScenePtr scene(QelCreateSceneOrThrow());
    std::vector<int> materials; // the scene's, for each of the file and for faces without one
    for (const tinyobj::material_t& material : file.materials) {
        AddMaterial(material, scene.get());
        materials.push_back(QelSceneFindMaterialIndexByName(scene.get(), material.name.c_str()));
    }
    materials.push_back(HasPlainFaces(file) ? AddPlainMaterial(scene.get()) : 0);
    const Point origin = FindOrigin(file.attributes.vertices);
    int lostFaces = 0;
    QelMesh** end = &scene->meshList;
    for (const tinyobj::shape_t& shape : file.shapes) {
        QelMesh* mesh = BuildMesh(file.attributes, origin, shape, materials, &lostFaces);
        if (!mesh) continue;
        QelAppendRecord(end, mesh);
        end = &mesh->next;
    }
    if (!scene->meshList) throw std::runtime_error(path + " isn't an OBJ model with faces");
    ReportLosses(path, file, lostFaces);
    return scene;
}

void PrepareModel(QelScene* scene, bool unroll) {
    constexpr float kChartAngle = 0.7f;
    try {
        QelPrepareScene(scene, {.merge = false});
        if (!unroll) return;
        QelUnrollMeshes(scene, kChartAngle, false, nullptr);
        QelSceneCompleteTextureSpace(scene);
    } catch (const qel_exception& exception) {
        throw std::runtime_error("The engine can't prepare the model: error " +
                                 std::to_string(exception.code));
    }
}
