#include "scene/print/QelPrintNoise.h"

#include <tinyxml.h>

#include <algorithm>
#include <string>

#include "base/QelAssert.h"
#include "base/QelFiles.h"
#include "base/QelPaths.h"
#include "base/QelXMLParse.h"
#include "records/engine/QelMarkerFiles.h"
#include "records/print/QelPrintMaterial.h"
#include "records/print/QelPrintSettings.h"
#include "scene/print/QelPrintJob.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

const QelPrintMaterial* FindPrimaryMaterial(const QelPrintSettings& settings) {
    if (!settings.materialCount || !settings.Materials) return nullptr;
    const auto isThere = [&](int index) {
        return index >= 0 && uint32_t(index) < settings.materialCount;
    };
    const auto selected = std::ranges::find_if(settings.selectedMaterials, isThere);
    const bool found = selected != std::end(settings.selectedMaterials);
    QEL_ASSERT(found, "Primary material index out of rage of material list array");
    return QelGetListItem(found ? *selected : 0, settings.Materials);
}

} // namespace

QelVolumeNoiseDisplay QelFindPrintNoise(const QelPrintSettings& settings) {
    QelVolumeNoiseDisplay noise = {};
    if (const QelPrintMaterial* material = FindPrimaryMaterial(settings))
        noise = material->PreviewVolumeNoiseDisplay;
    if (!QelMagicFileExists(kNoiseOverrideFile)) return noise;

    const std::string text = QelReadFile(QelHostFolderFilePath(kNoiseOverrideFile)).value_or("");
    TiXmlDocument document;
    if (QelXMLParse(text.c_str(), &document))
        QelReadVolumeNoiseDisplay(document.FirstChildElement("PreviewVolumeNoiseDisplay"), &noise);
    return noise;
}
