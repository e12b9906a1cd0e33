/*
 * Fills print settings with default values. The settings have two parts: the profile, which
 * describes the printer, and the job, which describes what is printed and how it is previewed. A
 * full initialisation clears the record, then sets the profile and then the job. The profile can
 * also be reset alone on a record in use, which is why its functions write zeros explicitly, while
 * the job's relies on the clearing. Copying a profile moves the front part of the record as raw
 * bytes.
 */
#include "scene/print/QelPrintDefaults.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "records/print/QelPrintMaterial.h"
#include "scene/lists/QelRecordList.h"

namespace {

// Zero can't serve as the mark for a missing command, because G-code has commands with the number
// 0.
constexpr int32_t kNoCommand = -1;
// Feeds the nozzle, the extrusion width and the shape offset, so that the three stay in step.
constexpr int32_t kNozzleThickness = 350; // um

// Cuts the text to N - 1 characters. strncpy writes no terminator when it runs out of room, so the
// last byte comes from the memset. The text mustn't lie in the field itself, which is cleared
// first.
template <size_t N>
void SetText(char (&field)[N], const char* text) {
    memset(field, 0, N);
    strncpy(field, text, N - 1);
}

// The parameter accepts arrays of exactly three elements, so a wrong length doesn't compile.
void SetAll(int32_t (&field)[3], int32_t value) { std::fill(field, field + 3, value); }

// The zeros here aren't redundant: when the profile is reset alone, the record still holds the
// values of the previous one.
void InitGeneral(QelPrintSettings* s) {
    s->Version = 1;
    s->PrintVolume = {133, 133, 133};
    s->PrinterResolution = {10, 10, 10};
    s->PrinterHeads = 1;
    s->PrinterSupportsUSB = 0;
    s->ExperimentalMatchesAnyProfile = 0;
    s->previewBumpScale = 0.1f;
    SetText(s->PreferredFileFormat, "stl");
    SetText(s->PrintLocation, "File");
    s->host308 = 0;
    // The identifiers and their count belong together and are reset together.
    memset(s->USBIDs, 0, sizeof s->USBIDs);
    s->usbIDCount = 0;
    s->PrinterType = 0;
    s->MaxTriangleCount = 950000;
    SetAll(s->printVolumeMicrons, 230000);
    SetAll(s->MaxCoordinates, 230000);
    s->CoordSystemCentered = 0;
    // A reset clears this flag, whereas QelCopyPrinterProfile keeps the one of its destination.
    s->SwappedYZ = 0;
    s->RemoveUnintendedLooseComponents = 0;
    // Half the nozzle, 350 / 2 = 175. The division is one of integers, so an odd thickness would
    // lose its half.
    s->RealShapeOffset = kNozzleThickness / 2;
    s->VoxelSizeX = 1;
    s->VoxelSizeY = 1;
    s->VoxelColorExteriorBandSize = 0.5f;
    s->VoxelColorInteriorBandSize = 1;
    s->VoxelColorVerticalBandSize = 0.1f;
    s->SupportColor = {0, 1, 0};
    s->RaftColor = {0, 0, 1};
    s->CleaningTowerColor = {1, 0, 1};
}

void InitMechanics(QelPrintSettings* s) {
    // The number of heads is held twice, here and in PrinterHeads; a change has to reach both.
    s->printerHeadCount = 1;
    memset(s->PrinterHeadOffset, 0, sizeof s->PrinterHeadOffset);
    s->NozzleThickness = kNozzleThickness;
    s->HeatedPlatformSupported = 0;
    s->host4725 = 1;
    s->ExtrudersWaitForHeatedPlatform = 1;
    s->AxialHomingSupported = 0;
    s->host4728 = 1;
    s->SetOriginSupported = 1;
    s->ResetExtrusionLength = 1;
    s->NegativeCoordinatesSupported = 0;
    s->host4732 = 1;
    s->FansPerHead = 1;
    s->NozzleWipeSupported = 0;
    s->AnchorLength = 25000;
    s->UseAnchorLocation = 1;
    SetAll(s->AnchorLocation, 0);
    s->AnchorLocationAboveEmptySpace = 0;
    SetAll(s->AnchorWipeLocation, 0);
    // One step along the first two axes is about 10.6 um (1000 / 94.139704), along the third 2.5
    // um.
    s->MoveStepsPerMM[0] = 94.139704;
    s->MoveStepsPerMM[1] = 94.139704;
    s->MoveStepsPerMM[2] = 400;
    // The sign is part of the value: 10 mm of filament come to -962.75 steps, so the motor turns
    // the other way than for a positive factor.
    s->ExtruderStepsPerMM = -96.275;
    s->ExtruderStepsPerRev = 200;
    s->FilamentUnloadRetractionLength = 100000;
    s->FilamentLoadExtrusionLength = 50000;
    s->FilamentLoadFeedrate = 70000;
    s->host4832[0] = 1400;
    s->host4832[1] = 600;
    s->host4832[2] = 96;
    s->host4832[3] = 750;
    s->host4848[0] = 0.65f;
    s->host4848[1] = 0.8f;
    s->host4848[2] = 30;
}

// Commands that end what another one started have no default: if a profile doesn't name them, they
// stay as in the previous profile.
void InitCommands(QelPrintSettings* s) {
    s->GCODE_RemoveRedundantInfo = 1;
    s->GCODE_ExplicitExtrusionSupported = 1;
    s->GCODE_ImplicitRetractionSupported = 0;
    s->AcceleratedMoveCommandsSupported = 0;
    // Command numbers are stored without their letter: 140 below stands for M140, which sets the
    // temperature of the platform, and 84 for M84, which switches the motors off.
    s->GCODE_WaitForCorrectTempCommandId = 109;
    s->host5340 = 190;
    s->GCODE_SetPlatformTempCommandId = 140;
    s->GCODE_SetAbsExtruderModeCommandId = 82;
    // Commands without a default number are set to kNoCommand rather than skipped, or the number
    // from the previous profile would stay in force.
    s->GCODE_ExtruderTurnOnCommandId = kNoCommand;
    s->GCODE_SetExtruderSpeedCommandId = 108;
    s->GCODE_PrimeExtruderCommandId = kNoCommand;
    s->GCODE_EnableAutoRetractionCommandId = kNoCommand;
    s->GCODE_DisableMotorsCommandId = 84;
    s->GCODE_NozzleWipeStartCommandId = kNoCommand;
}

// Starts from an empty record that later replaces the old one as a whole. Fields that aren't named
// here thus become 0 and keep nothing from an earlier profile, unlike those of InitSupports.
QelPrintQualityMesh DefaultQualityMesh() {
    QelPrintQualityMesh mesh = {};
    mesh.MeshRepairResolution = 7;
    mesh.MinMeshRepairResolution = 3;
    mesh.LayerThickness = 250;
    mesh.ExtraShells = 1;
    mesh.ExtraSolidFillLayers = 2;
    mesh.SolidFillOverlap = 0.05f;
    mesh.SolidFillOutlineOverlap = 0.05f;
    mesh.ThinComponentOutlineOverlap = 0.5f;
    mesh.host36 = 0.35f;
    mesh.host40 = 2;
    mesh.LatticeFillRatio = 0.2f;
    mesh.host52 = 1;
    return mesh;
}

QelPrintQualityMotion DefaultQualityMotion() {
    // Six feedrates share this value, those for retraction and for the first raft layer among
    // them. To tune one of them, give it a number of its own.
    constexpr int32_t kPrintingFeedrate = 1230000;
    QelPrintQualityMotion motion = {};
    motion.host0 = 1;
    motion.NozzleRelZOffset = 0.5f;
    // As wide as the nozzle; a change of kNozzleThickness moves both.
    motion.ExtrusionWidth = kNozzleThickness;
    motion.host16 = 2500000;
    motion.MinHorizontalFeedrate = 100000;
    motion.host24 = 1100000;
    motion.OutlineFeedrate = kPrintingFeedrate;
    motion.InteriorOutlineFeedrate = kPrintingFeedrate;
    motion.SolidFillFeedrate = kPrintingFeedrate;
    motion.LatticeFillFeedrate = kPrintingFeedrate;
    motion.MaxHorizontalTraversalFeedrate = 2000000;
    motion.MaxVerticalTraversalFeedrate = 1100000;
    motion.RetractionFeedrate = kPrintingFeedrate;
    motion.RaftFirstLayerFeedrate = kPrintingFeedrate;
    motion.RaftFirstLayerFill = 0.25f;
    motion.RaftFill = 0.25f;
    motion.RetractionLength = 3000;
    motion.ExtraAfterRetractionMoveLength = 10000;
    motion.ExtruderStartupLength = 10000;
    motion.ExtruderStartupFeedrate = 200000;
    motion.ExtruderStartupExtraFilamentTimeConst = 1;
    motion.FirstLayerRelativeSpeed = 1;
    motion.FirstLayerRelativeExtrusion = 1;
    motion.host132 = 1;
    motion.MaxLengthForNonretractedTraversalBetweenSupports = 2000;
    motion.RaftLayers = 3;
    motion.EndSlice = -1;
    return motion;
}

// DissolvableTopConnectorSize and TopConnectorShape keep their values.
void InitSupports(QelPrintSupports* s) {
    s->SlopeData = {30, 5000, 75, 500};
    // Copies the slopes that were set just above. With the two lines swapped it would take over
    // those of the previous profile.
    s->ExtraSlopeData = s->SlopeData;
    s->host32 = 1;
    s->host36 = 0.5f;
    s->host40 = 6500;
    s->ReferenceSupportSize = 600;
    s->RealReferenceSupportSize = 1500;
    s->ReferenceSupportHeight = 20000;
    s->MinSupportSize = 450;
    s->MinConnectedChildSupportSize = 450;
    s->TopConnectorSize = 450;
    s->SolitaryTopConnectorSize = 250;
    s->TopConnectorHeight = 1500;
    s->host84 = 1.32f;
    s->minimumSupportWidth = 1300;
    s->host92 = 2;
    s->host96[0] = 2500;
    s->host96[1] = 1000;
    s->host96[2] = 500;
    s->host96[3] = 1600;
    s->host112 = 1.5f;
    s->MinDistanceOfSupportToObject = 500;
    s->host120[0] = 10000;
    s->host120[1] = 17000;
    s->host128[0] = 60;
    s->host128[1] = 45;
    s->host128[2] = 45;
    s->host140[0] = 10000;
    s->host140[1] = 40000;
    s->host148 = 1;
    s->CreateEndSupportContactPoints = 1;
    s->CreateInterSupportConnections = 0;
    s->ExtraSupportShells = 2;
}

// All defaults other than zero in the job and in the host's preview values.
void InitJob(QelPrintSettings* s) {
    s->modelSize = {133, 133, 133};
    // Marks all entries as unset; the zero from the clearing would be an index.
    std::fill(std::begin(s->toolMaterialIndices), std::end(s->toolMaterialIndices), -1);
    s->printQuality = 1;
    // Skips the first entry, which stays 0 from the clearing. Four entries would read 0, -1, -1,
    // -1.
    std::fill(std::begin(s->selectedMaterials) + 1, std::end(s->selectedMaterials), -1);
    s->scaffoldingAndRaftEnabled = 1;
    s->scaffoldingEnabled = 1;
    s->raftEnabled = 1;
    s->heatedPlateEnabled = 1;
    s->reliefMapsEnabled = 1;
    s->bumpMapsEnabled = 1;
    s->normalMapsEnabled = 1;
    s->OpacityThreshold = 0.5f;
    // Gives each colour the nozzle of its own number: 0, 1, 2 and so on.
    std::iota(std::begin(s->nozzlePerColor), std::end(s->nozzlePerColor), 0);
    s->showBuildVolume = 1;
    s->ShellThickness = 4;
    s->CreateShell = 1;
}

} // namespace

void QelInitPrintSettings(QelPrintSettings* settings) {
    *settings = {};
    // Needs the clearing above it: the profile part frees the material list, and in a record that
    // was never set the list would be garbage.
    QelInitPrinterProfile(settings);
    InitJob(settings);
}

void QelInitPrinterProfile(QelPrintSettings* settings) {
    InitGeneral(settings);
    InitMechanics(settings);
    InitCommands(settings);
    // All qualities begin with the same values; differences between them have to come from a
    // profile that is read afterwards.
    for (int quality = 0; quality < kQelPrintQualities; ++quality) {
        settings->qualityMesh[quality] = DefaultQualityMesh();
        settings->qualityMotion[quality] = DefaultQualityMotion();
    }
    InitSupports(&settings->Supports);

    // The record must hold a valid or an empty list at this point. The count is reset along with
    // it, so that the two agree.
    QelFreeRecordList(&settings->Materials);
    settings->materialCount = 0;
    settings->NeedsZip = 0;
    settings->FullColor = 0;
}

bool QelResetPrintSettings(const QelPrintSettings* source, QelPrintSettings* settings) {
    QelInitPrintSettings(settings);
    return source != nullptr;
}

// Copies the first kQelPrinterProfileSize bytes, so the fields of a profile have to stay together
// at the start of QelPrintSettings; whatever lies behind them keeps the destination's values.
// memmove also allows both records to be the same.
void QelCopyPrinterProfile(QelPrintSettings* destination, const QelPrintSettings& source) {
    // The flag lies within the copied bytes, so it is saved before and put back after the copy.
    const uint8_t swappedYZ = destination->SwappedYZ;
    memmove(static_cast<void*>(destination), &source, kQelPrinterProfileSize);
    destination->SwappedYZ = swappedYZ;
}

void QelInitVolumeNoiseDisplay(QelVolumeNoiseDisplay* noise) { *noise = {}; }
