// How a printer slices a model: the settings of each quality, and the supports.
#include <cstring>

#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

using Mesh = QelPrintQualityMesh;
using Motion = QelPrintQualityMotion;
using Supports = QelPrintSupports;

void ReadFillPattern(const TiXmlElement& quality, const char*, Mesh* mesh) {
    QelReadLatticeFillPattern(quality, mesh);
}

constexpr QelPrintField<Mesh> kMeshFields[] = {
    QEL_PRINT_PLAIN(Mesh, MeshRepairResolution),
    QEL_PRINT_PLAIN(Mesh, MinMeshRepairResolution),
    QEL_PRINT_PLAIN(Mesh, ExtraShells),
    {"ExtraPerimeters", QelPrintFieldReader<&Mesh::ExtraShells>::Plain}, // another name for it
    QEL_PRINT_PLAIN(Mesh, ExtraSolidFillLayers),
    QEL_PRINT_MICRONS(Mesh, LayerThickness),
    QEL_PRINT_PLAIN(Mesh, OutlineOverlap),
    QEL_PRINT_PLAIN(Mesh, SolidFillOverlap),
    QEL_PRINT_PLAIN(Mesh, SolidFillOutlineOverlap),
    QEL_PRINT_PLAIN(Mesh, ThinComponentOutlineOverlap),
    QEL_PRINT_PLAIN(Mesh, LatticeFillRatio),
    {"LatticeFillPattern", ReadFillPattern},
    QEL_PRINT_PLAIN(Mesh, PrintThinComponentsWithOneLine),
};

// A count without a fan number, or with an invalid one, applies to all fans.
void ReadFanDelays(const TiXmlElement& quality, const char* name, Motion* motion) {
    for (const TiXmlElement* delay = quality.FirstChildElement(name); delay;
         delay = delay->NextSiblingElement(name)) {
        int layers = 0;
        if (delay->QueryIntAttribute("value", &layers) == TIXML_NO_ATTRIBUTE) continue;
        int fan = -1;
        delay->QueryIntAttribute("fanId", &fan);
        const bool oneFan = fan >= 0 && fan < kQelPrintFans;
        for (int i = 0; i < kQelPrintFans; ++i) {
            if (!oneFan || i == fan) motion->FanDisabledForFirstLayers[i] = layers;
        }
    }
}

constexpr QelPrintField<Motion> kMotionFields[] = {
    QEL_PRINT_MICRONS(Motion, MaxHorizontalTraversalFeedrate),
    QEL_PRINT_PLAIN(Motion, HorizontalTraversalAccelerationTime),
    QEL_PRINT_MICRONS(Motion, StartHorizontalTraversalFeedrate),
    QEL_PRINT_MICRONS(Motion, MaxVerticalTraversalFeedrate),
    QEL_PRINT_MICRONS(Motion, OutlineFeedrate),
    QEL_PRINT_MICRONS(Motion, SolidFillFeedrate),
    QEL_PRINT_MICRONS(Motion, LatticeFillFeedrate),
    QEL_PRINT_MICRONS(Motion, MinHorizontalFeedrate),
    QEL_PRINT_MICRONS(Motion, RetractionFeedrate),
    QEL_PRINT_MICRONS(Motion, TraversalZOffset),
    QEL_PRINT_MICRONS(Motion, RetractionLength),
    QEL_PRINT_MICRONS(Motion, ExtraPostRetractionExtrudedLength),
    QEL_PRINT_MICRONS(Motion, ExtraAfterRetractionMoveLength),
    QEL_PRINT_MICRONS(Motion, ExtruderStartupLength),
    QEL_PRINT_MICRONS(Motion, ExtruderStartupFeedrate),
    QEL_PRINT_MICRONS(Motion, ExtruderMaxStartupExtraFilament),
    QEL_PRINT_PLAIN(Motion, ExtruderStartupExtraFilamentTimeConst),
    QEL_PRINT_PLAIN(Motion, FirstLayerRelativeSpeed),
    QEL_PRINT_PLAIN(Motion, FirstLayerRelativeExtrusion),
    {"FanDisabledForFirstLayers", ReadFanDelays},
    QEL_PRINT_PLAIN(Motion, NozzleRelZOffset),
    QEL_PRINT_MICRONS(Motion, MaxLengthForNonretractedTraversalBetweenSupports),
    QEL_PRINT_PLAIN(Motion, RaftLayers),
    QEL_PRINT_PLAIN(Motion, RaftFill),
    QEL_PRINT_PLAIN(Motion, BuildCleaningTower),
    QEL_PRINT_PLAIN(Motion, StartSlice),
    QEL_PRINT_PLAIN(Motion, EndSlice),
};

// Values that are derived from others unless the best quality gives them.
void ReadDependentFields(const TiXmlElement& element, bool isBest, int32_t nozzleThickness,
                         Motion* motion) {
    struct Length {
        const char* name;
        int32_t* field;
        const int32_t* fallback;
    };
    const Length lengths[] = {
        {"ExtrusionWidth", &motion->ExtrusionWidth, &nozzleThickness},
        {"InteriorOutlineFeedrate", &motion->InteriorOutlineFeedrate, &motion->OutlineFeedrate},
        {"RaftFeedrate", &motion->RaftFeedrate, &motion->OutlineFeedrate},
        {"RaftFirstLayerFeedrate", &motion->RaftFirstLayerFeedrate, &motion->RaftFeedrate},
    };
    for (const Length& length : lengths) {
        if (!QelXMLReadMicrons(&element, length.name, length.field) && isBest)
            *length.field = *length.fallback;
    }
    if (!QelXMLReadFloat(&element, "RaftFirstLayerFill", &motion->RaftFirstLayerFill) && isBest)
        motion->RaftFirstLayerFill = motion->RaftFill;
}

constexpr QelPrintField<QelPrintSlopeData> kSlopeFields[] = {
    QEL_PRINT_PLAIN(QelPrintSlopeData, MinSlope),
    QEL_PRINT_MICRONS(QelPrintSlopeData, TopConnectorMaxDistanceOnOutline),
    QEL_PRINT_MICRONS(QelPrintSlopeData, TopConnectorMaxEccentricityOnOutline),
};

constexpr QelPrintField<Supports> kSupportFields[] = {
    QEL_PRINT_PLAIN(Supports, ExtraSupportShells),
    QEL_PRINT_MICRONS(Supports, ReferenceSupportSize),
    QEL_PRINT_MICRONS(Supports, RealReferenceSupportSize),
    QEL_PRINT_MICRONS(Supports, ReferenceSupportHeight),
    QEL_PRINT_MICRONS(Supports, MinSupportSize),
    QEL_PRINT_MICRONS(Supports, TopConnectorSize),
    QEL_PRINT_MICRONS(Supports, TopConnectorHeight),
    QEL_PRINT_MICRONS(Supports, MinDistanceOfSupportToObject),
    QEL_PRINT_PLAIN(Supports, CreateEndSupportContactPoints),
    QEL_PRINT_PLAIN(Supports, CreateInterSupportConnections),
};

void ReadMicronsOr(const TiXmlElement& element, const char* name, int32_t fallback,
                   int32_t* microns) {
    if (!QelXMLReadMicrons(&element, name, microns)) *microns = fallback;
}

} // namespace

const TiXmlElement* QelFindQualityElement(const TiXmlElement& printer, int quality) {
    constexpr const char* kNames[kQelPrintQualities][2] = {
        {"hi", "high"}, {"medium", "medium"}, {"low", "low"}};
    for (const TiXmlElement* element = printer.FirstChildElement("Quality"); element;
         element = element->NextSiblingElement("Quality")) {
        const char* value = element->Attribute("value");
        if (!value) continue;
        for (const char* name : kNames[quality]) {
            if (!strcmp(value, name)) return element;
        }
    }
    return nullptr;
}

void QelReadQualitySettings(const TiXmlElement& element, int quality, QelPrintSettings* settings) {
    QelReadPrintFields(element, kMeshFields, &settings->qualityMesh[quality]);
    QelReadPrintFields(element, kMotionFields, &settings->qualityMotion[quality]);
    ReadDependentFields(element, quality == 0, settings->NozzleThickness,
                        &settings->qualityMotion[quality]);
}

void QelReadLatticeFillPattern(const TiXmlElement& quality, QelPrintQualityMesh* mesh) {
    constexpr const char* kPatterns[] = {"Diagonal", "CrossDiagonal", "Cross"};
    const TiXmlElement* element = quality.FirstChildElement("LatticeFillPattern");
    const char* value = element ? element->Attribute("value") : nullptr;
    if (!value) return;
    for (int pattern = 0; pattern < 3; ++pattern) {
        if (!strcmp(value, kPatterns[pattern])) mesh->LatticeFillPattern = pattern;
    }
}

void QelReadSupportSettings(const TiXmlElement& element, QelPrintSupports* supports) {
    QelReadPrintFields(element, kSlopeFields, &supports->SlopeData);
    const TiXmlElement* slope = element.FirstChildElement("ExtraSlopeData");
    if (!slope) supports->ExtraSlopeData = supports->SlopeData;
    for (; slope; slope = slope->NextSiblingElement("ExtraSlopeData"))
        QelReadPrintFields(*slope, kSlopeFields, &supports->ExtraSlopeData);

    QelReadPrintFields(element, kSupportFields, supports);
    ReadMicronsOr(element, "MinConnectedChildSupportSize", supports->MinSupportSize,
                  &supports->MinConnectedChildSupportSize);
    ReadMicronsOr(element, "SolitaryTopConnectorSize", supports->TopConnectorSize,
                  &supports->SolitaryTopConnectorSize);
    ReadMicronsOr(element, "DissolvableTopConnectorSize", supports->TopConnectorSize,
                  &supports->DissolvableTopConnectorSize);
    const TiXmlElement* shape = element.FirstChildElement("TopConnectorShape");
    if (shape && shape->Attribute("value"))
        supports->TopConnectorShape = QelReadTopConnectorShape(*shape);
}

int32_t QelReadTopConnectorShape(const TiXmlElement& element) {
    const char* value = element.Attribute("value");
    return value && !strcmp(value, "L_Shape");
}
