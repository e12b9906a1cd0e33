#include "host/models/PrintedModel.h"

#include <algorithm>
#include <cstring>

#include "host/models/BodySpans.h"
#include "records/QelScene.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrinterCode.h"

namespace {

constexpr float kHeight = 60, kThreadWidth = 0.8f, kLayerHeight = 0.4f; // mm

} // namespace

PrintedModel::PrintedModel(const QelScene& model, const std::vector<QelVector3>& colors)
    : fCode(std::make_unique<QelPrinterCode>()), fColors(colors) {
    const QelBoundingBox9& box = model.globalBoundingBox;
    const QelVector3 size = {box.xMax - box.xMin, box.yMax - box.yMin, box.zMax - box.zMin};
    fMillimetres = kHeight / std::max({size.x, size.y, size.z});
    const float unit = float(fMillimetres);

    QelPrintSettings& made = fCode->fSettings;
    QelInitPrintSettings(&made);
    made.qualityMotion[made.printQuality].ExtrusionWidth = int(1000 * kThreadWidth);
    made.qualityMesh[made.printQuality].LayerThickness = int(1000 * kLayerHeight);

    // The printer's origin is the middle of its platform, its z axis points up, and its y axis away
    // from the viewer.
    const int layers = std::max(int(size.y * unit / kLayerHeight), 1);
    const int rows = std::max(int(size.z * unit / kThreadWidth), 1);
    for (const BodySpan& span : FindBodySpans(model, layers, rows)) {
        const float back = size.z * (0.5f - (float(span.layer) + 0.5f) / float(rows));
        const float up = size.y * (float(span.row) + 0.5f) / float(layers);
        auto thread = std::make_unique<QelPrinterCodeMoveSequenceCommandFDM>(span.material);
        for (const float x : {span.from, span.to})
            thread->AddPoint({(x - box.xCentre) * unit, back * unit, up * unit});
        fCode->AddCommand(std::move(thread));
    }
}

PrintedModel::~PrintedModel() = default;

void PrintedModel::ShowIn(RenderRecord* record) const {
    QelPrintSettings& job = record->printSettings;
    QelInitPrintSettings(&job);
    std::strcpy(job.PreferredFileFormat, "gcode");
    job.PrintVolume = {200, 200, 200};
    job.toolCount = int(std::min(fColors.size(), std::size(job.toolColors)));
    for (int tool = 0; tool < job.toolCount; tool++)
        for (int i = 0; i < 3; i++)
            job.toolColors[tool][i] = uint8_t(255 * std::clamp(fColors[tool][i], 0.0f, 1.0f));
    record->renderState.documentScale.scale = fMillimetres;
    record->renderState.printPreview = &job;
    record->renderState.showToolPath = 1;
    (*record->data)->meshList->printerCode = fCode.get();
}
