// The materials of a printer.
#include <cstring>

#include "scene/material/QelMaterials.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrintGeometry.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

using Material = QelPrintMaterial;
using Noise = QelVolumeNoiseDisplay;

// These numbers are stored in the material's record, so changing one changes what its readers see.
enum MaterialType { kABS = 1, kPLA = 2, kPVA = 3 };

// The record may be fresh, uninitialised memory, so it is zeroed as a whole before the defaults
// that aren't zero are set. The wall thickness count relies on this. The cast to void* tells the
// compiler that overwriting the raw bytes is intended.
void InitMaterial(Material* material) {
    memset(static_cast<void*>(material), 0, sizeof *material);
    material->MaterialType = kPLA;
    material->HeadTemperature = 215;
    // Lengths are in microns, so this is 1.75 mm.
    material->FilamentDiameter = 1750;
    material->ExtrusionMultiplier = 1;
    material->SpeedMultiplier = 1;
    material->TimeToSolidify = 5;
    material->MaxInactiveTime = 180;
    material->ToolChangeFilamentExtrudedLength = 3550;
    material->ToolChangeFeedrate = 750000;
    material->InactiveFilamentRetractionLength = 8500;
    material->AttachmentLayerExtrusionMultiplier = 1;
    strcpy(material->PricePrefix, "$");
    strcpy(material->PriceSuffix, " USD");
    material->DensityDiscountMinDensity = 0.1f;
    material->DensityDiscountOriginalPriceVolume = 20;
    // The nested records get their own defaults, which must follow the memset or it would wipe
    // them out.
    QelInitMaterial(&material->material);
    QelInitVolumeNoiseDisplay(&material->PreviewVolumeNoiseDisplay);
}

// The comparison is exact, so any text other than ABS or PVA, even "abs", gives PLA. Without the
// element the default stays, which is PLA as well.
void ReadMaterialType(const TiXmlElement& parent, const char* name, Material* material) {
    char text[256];
    if (!QelXMLReadString(&parent, name, text, sizeof text)) return;
    material->MaterialType = !strcmp(text, "ABS") ? kABS : !strcmp(text, "PVA") ? kPVA : kPLA;
}

// Differs from the other fields in that a missing element doesn't keep the default: the 750000 set
// by InitMaterial is replaced by -1.
void ReadToolChangeFeedrate(const TiXmlElement& parent, const char* name, Material* material) {
    if (!QelXMLReadMicrons(&parent, name, &material->ToolChangeFeedrate))
        material->ToolChangeFeedrate = -1;
}

// Runs over a record that InitMaterial has filled, so the entries need no defaults of their own.
// The tool change feed rate has its own reader because it treats a missing element differently.
constexpr QelPrintField<Material> kMaterialFields[] = {
    {"MaterialType", ReadMaterialType},
    QEL_PRINT_PLAIN(Material, HeadTemperature),
    QEL_PRINT_PLAIN(Material, MaxPlatformTemperature),
    QEL_PRINT_MICRONS(Material, FilamentDiameter),
    QEL_PRINT_PLAIN(Material, NeedsRaft),
    QEL_PRINT_PLAIN(Material, NeedsSupports),
    QEL_PRINT_PLAIN(Material, NeedsEscapeHoles),
    QEL_PRINT_PLAIN(Material, ExtrusionMultiplier),
    QEL_PRINT_PLAIN(Material, SpeedMultiplier),
    QEL_PRINT_PLAIN(Material, TimeToSolidify),
    QEL_PRINT_PLAIN(Material, MaxInactiveTime),
    QEL_PRINT_MICRONS(Material, InactiveFilamentRetractionLength),
    QEL_PRINT_MICRONS(Material, ToolChangeFilamentExtrudedLength),
    {"ToolChangeFeedrate", ReadToolChangeFeedrate},
    QEL_PRINT_PLAIN(Material, Dissolvable),
    QEL_PRINT_PLAIN(Material, AttachmentLayerRelHeight),
    QEL_PRINT_PLAIN(Material, AttachmentLayerExtrusionMultiplier),
    QEL_PRINT_PLAIN(Material, PricePerCubicCM),
    QEL_PRINT_PLAIN(Material, PricePerSquareCMSurface),
    QEL_PRINT_PLAIN(Material, PricePrefix),
    QEL_PRINT_PLAIN(Material, PriceSuffix),
    QEL_PRINT_PLAIN(Material, Handling),
    QEL_PRINT_PLAIN(Material, DensityDiscountAmount),
    QEL_PRINT_PLAIN(Material, DensityDiscountMinDensity),
    QEL_PRINT_PLAIN(Material, DensityDiscountOriginalPriceVolume),
};

// Sets only the strength of the bump map and leaves the rest of the map alone.
void ReadBump(const TiXmlElement& parent, const char* name, QelMaterial* look) {
    QelXMLReadFloat(&parent, name, &look->maps[QelBumpMap].strength);
}

// The profile gives opacity but the material stores the opposite, so 0.8 becomes a transparency of
// 0.2. The local has no initial value and may be used only after a successful read.
void ReadOpacity(const TiXmlElement& parent, const char* name, QelMaterial* look) {
    float opacity;
    if (QelXMLReadFloat(&parent, name, &opacity)) look->transparency = 1 - opacity;
}

// The material's look in the preview.
constexpr QelPrintField<QelMaterial> kLookFields[] = {
    {"Diffuse", QelPrintFieldReader<&QelMaterial::diffuse>::Color},
    {"Specular", QelPrintFieldReader<&QelMaterial::specular>::Color},
    {"Illumination", QelPrintFieldReader<&QelMaterial::emissive>::Color},
    {"Ambient", QelPrintFieldReader<&QelMaterial::ambient>::Color},
    {"Shine", QelPrintFieldReader<&QelMaterial::shininess>::Plain},
    {"Roughness", QelPrintFieldReader<&QelMaterial::roughness>::Plain},
    {"Bump", ReadBump},
    {"Opacity", ReadOpacity},
    {"Refraction", QelPrintFieldReader<&QelMaterial::ior>::Plain},
};

constexpr QelPrintField<Noise> kNoiseFields[] = {
    QEL_PRINT_PLAIN(Noise, NoiseOn),
    QEL_PRINT_PLAIN(Noise, HigherFrequencyMagnitudeReduction),
    QEL_PRINT_PLAIN(Noise, HigherFrequencyLookupOffset),
    QEL_PRINT_PLAIN(Noise, CubicCentimeterLookupScale),
    QEL_PRINT_PLAIN(Noise, NoiseMagnitude),
};

// False, with the length unchanged, if it is missing or negative.
bool ReadLengthAttribute(const TiXmlElement& element, const char* name, int32_t* microns) {
    float millimetres;
    if (QelXMLQueryFloatAttribute(&element, name, &millimetres) != TIXML_SUCCESS) return false;
    // Negated so that NaN is refused along with negative lengths; zero is accepted.
    if (!(millimetres >= 0)) return false;
    *microns = QelMMToMicrons(millimetres);
    return true;
}

void ReadWallThicknesses(const TiXmlElement& parent, Material* material) {
    constexpr const char* kName = "MinimumWallThickness";
    // Read before the loop because every wall without a feature size of its own takes this one.
    // With a default of 2 mm, a wall that gives 1 mm keeps 1 mm and one that gives none gets 2 mm.
    int32_t defaultFeatureSize = 0;
    QelXMLReadMicrons(&parent, "MinimumWallThicknessFeatureSize", &defaultFeatureSize);

    for (const TiXmlElement* element = parent.FirstChildElement(kName);
         element && material->wallThicknessCount < kQelPrintMaxWallThicknesses;
         element = element->NextSiblingElement(kName)) {
        QelPrintWallThickness& wall =
            material->MinimumWallThickness[material->wallThicknessCount++];
        ReadLengthAttribute(*element, "value", &wall.thickness);
        if (!ReadLengthAttribute(*element, "featureSize", &wall.featureSize))
            wall.featureSize = defaultFeatureSize;
        QelXMLQueryFloatAttribute(element, "minXYZSize", &wall.smallestSize);
        QelXMLQueryFloatAttribute(element, "minLongestDimSize", &wall.smallestLongestDimension);
    }
}

} // namespace

bool QelReadPrintMaterial(const TiXmlNode& node, QelPrintMaterial* material) {
    InitMaterial(material);
    const TiXmlElement* element = node.ToElement();
    // Has to fail for a null element too, since the lines below dereference it. After a failure
    // the record holds only defaults and still belongs to the caller, who frees it.
    if (!QelXMLCopyAttribute(material->name, sizeof material->name, element, "name")) return false;

    QelReadPrintFields(*element, kMaterialFields, material);
    // The look is read from the same element as the print settings, not from a child, so both
    // tables share one set of names.
    QelReadPrintFields(*element, kLookFields, &material->material);
    QelReadVolumeNoiseDisplay(element->FirstChildElement("PreviewVolumeNoiseDisplay"),
                              &material->PreviewVolumeNoiseDisplay);
    ReadWallThicknesses(*element, material);
    return true;
}

// Accepts null, which leaves the noise as it is, so callers can pass the result of a search
// directly.
void QelReadVolumeNoiseDisplay(const TiXmlElement* element, QelVolumeNoiseDisplay* noise) {
    if (element) QelReadPrintFields(*element, kNoiseFields, noise);
}
