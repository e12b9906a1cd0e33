#include "raytrace/scene/QelTracedToolPaths.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <string_view>

#include "base/QelAssert.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/views/QelScenePlacement.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/print/QelPrinterCode.h"

namespace {

constexpr float kSmallestUnit = 1e-12f; // mm

using Color = std::array<float, 3>;

std::vector<Color> FindToolColors(const QelPrintSettings& print) {
    if (print.Multitone) return {{0, 0, 0}, {1, 1, 1}};
    if (print.toolCount <= 1) return {{0.7f, 0.7f, 0.7f}};
    std::vector<Color> colors;
    for (int32_t tool = 0; tool < std::min(print.toolCount, kQelPrintColors); ++tool) {
        const uint8_t* color = print.toolColors[tool];
        colors.push_back({color[0] / 255.0f, color[1] / 255.0f, color[2] / 255.0f});
    }
    return colors;
}

// The printer stands under the scene. Lengths keep their proportions.
QelSSEMatrix FindPrinter(const QelRaytraceRequest& request) {
    const auto print = std::make_unique<QelPrintSettings>(*request.printSettings);
    print->printQuality = 0;
    print->qualityMotion[0].ExtrusionWidth = print->qualityMesh[0].LayerThickness = 1;
    const auto volume = QelComputeBuildVolume(request.renderState, request.scene, *print);
    return volume ? volume->fromPrinter : QelSSEMatrix::Identity();
}

// Adds the threads of a printer code as chains of tubes.
class ThreadDrawer : public QelPrinterCodeTraverser {
public:
    // `toTubes` leads from the printer's space to the collection's.
    ThreadDrawer(const QelSSEMatrix& toTubes, const std::array<int32_t, 3>& kindMaterials,
                 uint32_t visibleKinds, const QelTracedMaterials& materials,
                 ZYN::IPrimitiveCollection* collection)
        : fToTubes(toTubes),
          fKindMaterials(kindMaterials),
          fVisibleKinds(visibleKinds),
          fFirstTool(int32_t(materials.Shaders().size())),
          fTools(int32_t(materials.Tools().size())),
          fCollection(*collection) {}

    void SetRadius(float radius) { fRadius = radius; }

    using QelPrinterCodeTraverser::Visit;
    bool Visit(const QelPrinterCodeMoveSequenceCommandFDM& move) override {
        if (move.fMoveType == kQelPrinterTravelMove) return true;
        const bool isModel = move.fExtrusionKind < 1 || move.fExtrusionKind > 3;
        const int kind = isModel ? 0 : move.fExtrusionKind;
        if (!(fVisibleKinds & (1u << kind))) return true;
        if (isModel) {
            const bool exists = move.fToolID >= 0 && move.fToolID < fTools;
            QEL_ASSERT(exists,
                       "Tool ID is outside of bounds of Shader ID vector, cannot traverse!");
            if (!exists) return false;
        }
        fCollection.setCurrentShaderID(isModel ? fFirstTool + move.fToolID
                                               : fKindMaterials[kind - 1]);
        fCollection.setCylinderPathClosed(false);
        for (const QelVector3& point : move.fPoints)
            AddPoint(point);
        fCollection.addCylinderPath();
        return true;
    }

private:
    void AddPoint(const QelVector3& place) {
        const float4 position = fToTubes * float4(place.x, place.y, place.z, 1);
        ZYN::PathPoint point;
        std::copy_n(&position.x, 3, point.mPosition);
        point.mfRadius = fRadius;
        if (!fCollection.addCylinderPathPoint(point)) QelThrowMemoryError();
    }

    const QelSSEMatrix fToTubes;
    const std::array<int32_t, 3> fKindMaterials;
    const uint32_t fVisibleKinds;
    const int32_t fFirstTool;
    const int32_t fTools;
    ZYN::IPrimitiveCollection& fCollection;
    float fRadius = 0;
};

// One number for all that the threads are drawn from. Editors change codes in place.
class ContentSum : public QelPrinterCodeTraverser {
public:
    using QelPrinterCodeTraverser::Visit;
    bool Visit(const QelPrinterCodeMoveSequenceCommandFDM& move) override {
        for (const int32_t value :
             {int32_t(move.fMoveType), int32_t(move.fExtrusionKind), int32_t(move.fToolID)})
            Add(&value, sizeof value);
        Add(move.fPoints.data(), move.fPoints.size() * sizeof(QelVector3));
        return true;
    }
    size_t Get() const { return fSum; }

private:
    void Add(const void* bytes, size_t count) {
        const std::string_view text(static_cast<const char*>(bytes), count);
        fSum = fSum * 31 + std::hash<std::string_view>()(text);
    }
    size_t fSum = 0;
};

} // namespace

std::vector<QelTracedToolPaths::Print> QelTracedToolPaths::FindPrints(
    const QelRaytraceRequest& request) {
    const double unit = request.renderState.documentScale.scale;
    const bool hasUnit = float(unit) >= kSmallestUnit;
    QEL_ASSERT(hasUnit, "BAD mmPerWorldUnit value", unit);
    if (!hasUnit) return {};

    std::vector<Print> prints;
    for (const QelMesh* mesh = request.scene.meshList; mesh; mesh = mesh->next) {
        const auto* code = static_cast<const QelPrinterCode*>(mesh->printerCode);
        if (!code) continue;
        const QelPrintSettings& made = code->fSettings;
        const bool hasQuality = made.printQuality >= 0 && made.printQuality < kQelPrintQualities;
        QEL_ASSERT(hasQuality, "Invalid 3D Print quality index! ", made.printQuality);
        if (!hasQuality) continue;
        const auto width = uint32_t(made.qualityMotion[made.printQuality].ExtrusionWidth);
        const auto height = uint32_t(made.qualityMesh[made.printQuality].LayerThickness);
        QEL_ASSERT(width && height, "The print has threads without thickness");
        if (!width || !height) continue;
        ContentSum content;
        code->Traverse(content);
        prints.push_back({code, code->fCommands.data(), code->fCommands.size(), content.Get(),
                          float(width / 1000.0 / unit), float(height / 1000.0 / unit)});
    }
    return prints;
}

QelTracedToolPaths::Job QelTracedToolPaths::Describe(const QelRaytraceRequest& request) {
    Job job;
    job.prints = FindPrints(request);
    job.toolColors = FindToolColors(*request.printSettings);
    std::copy_n(request.printSettings->toolMaterialIndices, 3, job.kindMaterials.begin());
    const QelSSEMatrix toScene = FindPrinter(request);
    for (int i = 0; i < 16; ++i)
        job.toScene[i] = toScene.columns[i / 4][i % 4];
    job.upAxis = request.scene.upAxis == kQelYUp ? 1 : 2;
    return job;
}

bool QelTracedToolPaths::HasChanged(const QelRaytraceRequest& request) const {
    return Describe(request) != fJob;
}

void QelTracedToolPaths::Load(const QelRaytraceRequest& request, uint32_t visibleKinds,
                              QelTracedMaterials* materials,
                              const ZYN::Ref<ZYN::ILightCollection>& lights, ZYN::IContext& context,
                              ZYN::IScene* scene) {
    fJob = Describe(request);
    // An empty collection, since the scene would keep the old one if it got none.
    scene->setPrimitiveCollection(QelMade(context.createPrimitiveCollection()));
    std::vector<QelVector3> colors;
    for (const Color& color : fJob.toolColors)
        colors.push_back({color[0], color[1], color[2]});
    materials->CreateTools(colors, context);
    if (fJob.prints.empty()) return;

    const auto collection = QelMade(context.createPrimitiveCollection());
    collection->beginPrimitives();
    int32_t id = 0;
    for (const ZYN::Ref<ZYN::IShader>& shader : materials->Shaders())
        collection->registerShader(id++, shader);
    for (const ZYN::Ref<ZYN::IShader>& shader : materials->Tools())
        collection->registerShader(id++, shader);

    // Tubes are round in the collection's space, which is squashed to the height of a layer. All
    // prints share one space, so the last one's proportions hold; places are stretched beforehand.
    const Print& last = fJob.prints.back();
    collection->setTubeRadii(last.threadWidth, last.layerHeight, fJob.upAxis);
    QelSSEMatrix toTubes;
    for (int i = 0; i < 16; ++i)
        toTubes.columns[i / 4][i % 4] =
            fJob.toScene[i] * (i % 4 == fJob.upAxis ? last.threadWidth / last.layerHeight : 1);
    if (fJob.upAxis == 1) { // the printer's z points up, and its y to the back
        const float4 z = toTubes.columns[1];
        toTubes.columns[1] = -toTubes.columns[2];
        toTubes.columns[2] = z;
    }
    ThreadDrawer drawer(toTubes, fJob.kindMaterials, visibleKinds, *materials, collection.get());
    for (const Print& print : fJob.prints) {
        drawer.SetRadius(print.threadWidth);
        print.code->Traverse(drawer);
    }
    collection->endPrimitives();
    collection->setLightCollection(lights);
    scene->setPrimitiveCollection(collection);
}
