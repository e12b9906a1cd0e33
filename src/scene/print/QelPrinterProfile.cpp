/*
 * Fills the print settings from an XML printer profile. QelReadPrinterProfile sets the defaults,
 * parses the file and runs the field table over the Printer element, so the file only has to name
 * what differs. The readers share the settings, through which later ones see earlier results such
 * as PrinterSupportsUSB or printVolumeMicrons. Materials, platform levelling and the final USB
 * check follow only if the document has a Materials element. A failure leaves in place what was
 * read before it.
 */
#include "scene/print/QelPrinterProfile.h"

#include <algorithm>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelFiles.h"
#include "base/QelMemory.h"
#include "base/QelXMLParse.h"
#include "scene/lists/QelRecordList.h"
#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrintFields.h"
#include "scene/print/QelPrinterProfileElements.h"

namespace {

using Settings = QelPrintSettings;

// Without the element the count and the images stay as they are, while an empty element sets the
// count to 0.
void ReadThumbnailList(const TiXmlElement& printer, const char* name, Settings* settings) {
    if (const TiXmlElement* list = printer.FirstChildElement(name))
        QelReadThumbnails(list, &settings->thumbnailCount, &settings->Thumbnails);
}

// Depends on PrinterSupportsUSB, so its table entry has to stay below that one. The same goes for
// the USB IDs and baud rates.
void ReadFirmwareSignature(const TiXmlElement& printer, const char* name, Settings* settings) {
    if (settings->PrinterSupportsUSB)
        QelPrintValue::Read(printer, name, &settings->PrinterFirmwareSignature);
}

void ReadUSBIDs(const TiXmlElement& printer, const char* name, Settings* settings) {
    const TiXmlElement* list = printer.FirstChildElement(name);
    if (!settings->PrinterSupportsUSB || !list) return;
    uint32_t count = 0;
    for (const TiXmlNode* child = list->FirstChild(); child; child = child->NextSibling()) {
        if (count == kQelPrintMaxUSBIDs) break;
        // The count moves on only after a valid ID, so a rejected node leaves no gap: its slot
        // goes to the next one.
        if (QelReadUSBID(*child, &settings->USBIDs[count])) ++count;
    }
    settings->usbIDCount = count;
}

void ReadBaudRates(const TiXmlElement& printer, const char* name, Settings* settings) {
    const TiXmlElement* list = printer.FirstChildElement(name);
    if (!settings->PrinterSupportsUSB || !list) return;
    uint32_t count = 0;
    for (const TiXmlElement* rate = list->FirstChildElement(); rate;
         rate = rate->NextSiblingElement()) {
        // Set anew for each rate. An attribute that isn't a number leaves it at 0, which is stored
        // as a rate; only an element without the attribute is skipped.
        int value = 0;
        if (count == kQelPrintMaxBaudRates) break;
        if (rate->QueryIntAttribute("value", &value) == TIXML_NO_ATTRIBUTE) continue;
        settings->BaudRates[count++] = value;
    }
    settings->baudRateCount = count;
}

// A driver belongs to its printer, so the previous profile's is dropped.
void ReadDriverLocation(const TiXmlElement& printer, const char* name, Settings* settings) {
    settings->PrinterUSBDriverURLWIN[0] = '\0';
    QelPrintValue::Read(printer, name, &settings->PrinterUSBDriverURLWIN);
}

void ReadMaxCoordinates(const TiXmlElement& printer, const char* name, Settings* settings) {
    // The print volume serves as the starting value, so the table must read it in microns before
    // this entry.
    memcpy(settings->MaxCoordinates, settings->printVolumeMicrons, sizeof settings->MaxCoordinates);
    QelPrintValue::ReadMicrons(printer, name, &settings->MaxCoordinates);
}

void ReadPrinterType(const TiXmlElement& printer, const char* name, Settings* settings) {
    QelXMLReadPrinterType(&printer, name, &settings->PrinterType);
}

// Ignores the name from the table, because the called reader finds all the PrinterHeadOffset
// elements, one per head, by itself.
void ReadHeadOffsets(const TiXmlElement& printer, const char*, Settings* settings) {
    QelReadPrinterHeadOffsets(printer, settings);
}

// Each quality inherits from the next better one.
void ReadQualities(const TiXmlElement& printer, const char*, Settings* settings) {
    for (int quality = 0; quality < kQelPrintQualities; ++quality) {
        const TiXmlElement* element = QelFindQualityElement(printer, quality);
        if (element) QelReadQualitySettings(*element, quality, settings);
        // Runs even if the element is missing, and before the lower qualities are read, so that
        // their own elements only override what they contain. If high gives a value of 5, medium
        // has no element and low gives 7, the results are 5, 5 and 7.
        for (int lower = quality + 1; lower < kQelPrintQualities; ++lower) {
            settings->qualityMesh[lower] = settings->qualityMesh[quality];
            settings->qualityMotion[lower] = settings->qualityMotion[quality];
        }
    }
}

void ReadSupports(const TiXmlElement& printer, const char* name, Settings* settings) {
    if (const TiXmlElement* supports = printer.FirstChildElement(name))
        QelReadSupportSettings(*supports, &settings->Supports);
}

// Shorthands for the table below, which writes out the entries that need a reader of their own or
// fill a field with another name. PrintVolume and PrinterHeads are listed twice because each also
// fills a second field, printVolumeMicrons and printerHeadCount.
#define PLAIN(field) QEL_PRINT_PLAIN(Settings, field)
#define MICRONS(field) QEL_PRINT_MICRONS(Settings, field)
#define COLOR(field) QEL_PRINT_COLOR(Settings, field)

// In reading order: some readers use fields above them.
constexpr QelPrintField<Settings> kPrinterFields[] = {
    PLAIN(Version),
    PLAIN(PrintLocation),
    PLAIN(PrintVolume),
    PLAIN(PrinterResolution),
    PLAIN(PrinterHeads),
    PLAIN(PreferredFileFormat),
    PLAIN(PrinterSupportsUSB),
    PLAIN(ExperimentalMatchesAnyProfile),
    COLOR(SupportColor),
    COLOR(RaftColor),
    COLOR(CleaningTowerColor),
    PLAIN(VoxelSizeX),
    PLAIN(VoxelSizeY),
    PLAIN(VoxelColorExteriorBandSize),
    PLAIN(VoxelColorInteriorBandSize),
    PLAIN(VoxelColorVerticalBandSize),
    {"Thumbnails", ReadThumbnailList},
    {"PrinterFirmwareSignature", ReadFirmwareSignature},
    {"USBIDs", ReadUSBIDs},
    {"BaudRates", ReadBaudRates},
    {"PrinterUSBDriverURLWIN", ReadDriverLocation},
    PLAIN(UploadURL),
    {"PrintVolume", QelPrintFieldReader<&Settings::printVolumeMicrons>::Microns},
    {"MaxCoordinates", ReadMaxCoordinates},
    {"PrinterType", ReadPrinterType},
    PLAIN(SwappedYZ),
    PLAIN(RemoveUnintendedLooseComponents),
    PLAIN(CoordSystemCentered),
    MICRONS(RealShapeOffset),
    PLAIN(MaxTriangleCount),
    {"PrinterHeads", QelPrintFieldReader<&Settings::printerHeadCount>::Plain},
    MICRONS(NozzleThickness),
    PLAIN(FansPerHead),
    PLAIN(HeatedPlatformSupported),
    PLAIN(ExtrudersWaitForHeatedPlatform),
    PLAIN(AxialHomingSupported),
    PLAIN(SetOriginSupported),
    PLAIN(NegativeCoordinatesSupported),
    PLAIN(ResetExtrusionLength),
    {"PrinterHeadOffset", ReadHeadOffsets},
    PLAIN(NozzleWipeSupported),
    PLAIN(MoveStepsPerMM),
    PLAIN(ExtruderStepsPerMM),
    PLAIN(ExtruderStepsPerRev),
    MICRONS(AnchorLength),
    PLAIN(UseAnchorLocation),
    MICRONS(AnchorLocation),
    PLAIN(AnchorLocationAboveEmptySpace),
    MICRONS(AnchorWipeLocation),
    MICRONS(FilamentLoadFeedrate),
    MICRONS(FilamentLoadExtrusionLength),
    MICRONS(FilamentUnloadRetractionLength),
    PLAIN(AcceleratedMoveCommandsSupported),
    PLAIN(GCODE_RemoveRedundantInfo),
    PLAIN(GCODE_ExplicitExtrusionSupported),
    PLAIN(GCODE_ImplicitRetractionSupported),
    PLAIN(GCODE_SetPlatformTempCommandId),
    PLAIN(GCODE_WaitForCorrectTempCommandId),
    PLAIN(GCODE_SetAbsExtruderModeCommandId),
    PLAIN(GCODE_ExtruderTurnOnCommandId),
    PLAIN(GCODE_ExtrudersTurnOffCommandId),
    PLAIN(GCODE_SetExtruderSpeedCommandId),
    PLAIN(GCODE_PrimeExtruderCommandId),
    PLAIN(GCODE_ReverseExtruderCommandId),
    PLAIN(GCODE_EnableAutoRetractionCommandId),
    PLAIN(GCODE_DisableAutoRetractionCommandId),
    PLAIN(GCODE_DisableMotorsCommandId),
    PLAIN(GCODE_NozzleWipeStartCommandId),
    PLAIN(GCODE_NozzleWipeEndCommandId),
    PLAIN(NeedsZip),
    PLAIN(FullColor),
    {"Quality", ReadQualities},
    {"Supports", ReadSupports},
};

bool LoadDocument(const char* path, TiXmlDocument* document) {
    // An unreadable file is passed to the parser as empty text. The temporary string lives until
    // the end of the whole expression, so the pointer is valid during the call but not after it.
    return QelXMLParse(QelReadFile(path).value_or("").c_str(), document);
}

// False if memory runs out; materials read before are kept.
bool ReadMaterials(const TiXmlElement& list, Settings* settings) {
    // The count matches the list only if the list is empty at this point, which is why the profile
    // has to be initialised first.
    settings->materialCount = 0;
    for (const TiXmlNode* node = list.FirstChild(); node; node = node->NextSibling()) {
        // Each node gets its own record, even a comment between the materials. The list takes over
        // a record that was read successfully, and a rejected one is freed here. Counting right
        // after appending keeps list and count in step if a later allocation fails.
        void* memory = QelMemoryAllocTracked(sizeof(QelPrintMaterial), false);
        if (!memory) return false;
        auto* material = static_cast<QelPrintMaterial*>(memory);
        if (QelReadPrintMaterial(*node, material)) {
            QelAppendRecord(&settings->Materials, material);
            ++settings->materialCount;
        } else {
            QelMemoryFree(material);
        }
    }
    return true;
}

} // namespace

bool QelReadPrinterProfile(const char* path, QelPrintSettings* settings) {
    // Comes before the first possible return, so a failed call still leaves a profile with
    // defaults.
    QelInitPrinterProfile(settings);
    TiXmlDocument document;
    if (!path || !LoadDocument(path, &document)) return false;

    const TiXmlElement* printer = document.FirstChildElement("Printer");
    if (!printer) return false;
    QelReadPrintFields(*printer, kPrinterFields, settings);
    QelPrintSupports& supports = settings->Supports;
    // Has to wait until the table is done, as reading the supports can change both values. A width
    // of 2 with a size of 3 becomes 3.
    supports.minimumSupportWidth = std::max(supports.minimumSupportWidth, supports.MinSupportSize);

    // A profile without materials is a fragment, which has no platform either.
    const TiXmlElement* materials = document.FirstChildElement("Materials");
    if (!materials) return true;
    if (!ReadMaterials(*materials, settings)) return false;
    // Called even without the element, to empty the block. If it throws, the printer's fields and
    // the materials are already in the settings, but the USB check below hasn't run.
    QelReadPrintPlateLeveling(&settings->PrintPlateLeveling,
                              document.FirstChildElement("PrintPlateLeveling"));
    // USB stays on only with at least one valid USB ID. A fragment has returned before this and
    // keeps its value unchecked.
    if (settings->PrinterSupportsUSB &&
        !QEL_ASSERT(settings->usbIDCount > 0, "BAD PROFILE, PRINTER WILL NOT SUPPORT USB"))
        settings->PrinterSupportsUSB = 0;
    return true;
}
