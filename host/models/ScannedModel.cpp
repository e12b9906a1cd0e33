#include "host/models/ScannedModel.h"

#include <algorithm>
#include <new>

#include "editing/contents/QelSceneLifecycle.h"
#include "editing/operations/QelSceneMaterials.h"
#include "host/models/BodySpans.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelMaterial.h"
#include "scene/lists/QelRecordList.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

constexpr int kVoxels = 128; // along each side

std::vector<Image> ScanSlices(const QelScene& model, const std::vector<QelVector3>& colors) {
    const Image empty = {kVoxels, kVoxels, std::vector<std::array<uint8_t, 4>>(kVoxels * kVoxels)};
    std::vector<Image> slices(kVoxels, empty);
    const QelBoundingBox9& box = model.globalBoundingBox;
    const auto voxelAt = [&](float x) {
        const float part = (x - box.xMin) / (box.xMax - box.xMin);
        return std::clamp(int(part * kVoxels + 0.5f), 0, kVoxels);
    };
    for (const BodySpan& span : FindBodySpans(model, kVoxels, kVoxels)) {
        const QelVector3& color = colors[size_t(span.material)];
        const auto byte = [](float value) { return uint8_t(std::clamp(value, 0.f, 1.f) * 255); };
        auto* row = &slices[size_t(span.layer)].pixels[size_t(kVoxels - 1 - span.row) * kVoxels];
        std::fill(row + voxelAt(span.from), row + voxelAt(span.to),
                  std::array<uint8_t, 4>{byte(color.x), byte(color.y), byte(color.z), 255});
    }
    return slices;
}

} // namespace

ScannedModel::ScannedModel(const QelScene& model, const std::vector<QelVector3>& colors)
    : fScene(QelCreateSceneOrThrow()), fSceneAddress(fScene.get()) {
    QelMesh* volume = QelCreateMesh("scan", 0, kVoxels, 0, 0, 0, 0);
    if (!volume) throw std::bad_alloc();
    QelAppendRecord(&fScene->meshList, volume);
    volume->isVolume = 1;
    volume->untransformedBBox = volume->bbox = fScene->globalBoundingBox = model.globalBoundingBox;

    // One face for each slice, from the back to the front, with the slice as its texture.
    QelSceneEnsureMaterial(fScene.get());
    QelMeshFace* face = volume->face;
    int slice = 0;
    for (Image& image : ScanSlices(model, colors)) {
        const std::string name = "slice " + std::to_string(++slice);
        QelMaterial* material = QelSceneAddMaterial(fScene.get(), name.c_str());
        if (!material) throw std::bad_alloc();
        QelTextureMatProp& map = material->maps[QelDiffuseMap];
        name.copy(map.map, sizeof map.map - 1);
        name.copy(map.textureName, sizeof map.textureName - 1);
        map.textureID = fSlices.Add(std::move(image));
        face->flags = kQelNewFaceFlags;
        face++->materialID = slice; // the first material is the scene's own
    }

    QelDLNode &root = fNodes[0], &node = fNodes[1];
    root.nodetype = QelDLGroupNode;
    root.firstChild = &node;
    node.nodetype = QelDLGeometryNode;
    node.mesh = volume;
    root.matrix = node.matrix = kQelIdentity;
    fDisplayList.rootNode = &root;
    fDisplayList.materials = fScene->matPropList;
}

void ScannedModel::ShowIn(RenderRecord* record) {
    record->data = &fSceneAddress;
    record->displayList = &fDisplayList;
    fSlices.Serve(&record->renderState);
}
