#include "host/models/ObjModel.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <stdexcept>
#include <unordered_map>
#include <vector>

#include "editing/contents/QelSceneLifecycle.h"
#include "editing/operations/QelSceneMaterials.h"
#include "editing/operations/QelScenePreparation.h"
#include "editing/uv/QelUVParameterization.h"
#include "host/models/ObjFile.h"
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
    if (from.diffuse[0] != ObjFile::kNoColor)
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
    const ObjFile file = ReadObjFile(path);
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
    if (lostFaces)
        ReportLoss(path,
                   "faces left out because corners are missing: " + std::to_string(lostFaces));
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
