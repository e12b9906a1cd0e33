// The printer profile and the print job in the host's RenderRecord. Fields are named after their
// XML elements. Lengths marked um, and the feedrates, are whole micrometres; the XML uses
// millimetres. Fields named host... belong to the host; the engine only sets their defaults.
#pragma once

#include "records/QelTypes.h"

// Lays out one block of 11184 bytes in two parts: the printer profile, then the print job that
// chooses from it. Smaller structs and tables are embedded by value, while the materials hang on a
// pointer as a linked list. The job refers to the profile by index: printQuality picks an element
// of both quality tables, and selectedMaterials holds positions in the list. The profile therefore
// has to be filled before those indices mean anything, and replacing it can leave them stale. The
// size and offset lines after each struct pin the layout.
struct QelPrintMaterial;

// Sizes two tables inside the profile, qualityMesh with 3 * 56 = 168 bytes and qualityMotion with
// 3 * 156 = 468, so a fourth quality would move all the fields behind them.
constexpr int kQelPrintQualities = 3; // 0 high, 1 medium, 2 low
constexpr int kQelPrintHeads = 6;
// Sizes FanDisabledForFirstLayers, so a fan number must stay in 0 to 3 whatever FansPerHead says.
constexpr int kQelPrintFans = 4;
// Shared by toolColors, selectedMaterials and nozzlePerColor; valid indices run from 0 to 255.
constexpr int kQelPrintColors = 256;
constexpr int kQelPrintMaxUSBIDs = 16;
constexpr int kQelPrintMaxBaudRates = 16;
constexpr int kQelPrintMaxThumbnails = 16;
constexpr int kQelPrintMaxRivets = 8;
constexpr int kQelPrintMaxCheckpoints = 16;

// Size of the printer profile at the start of QelPrintSettings. The print job follows it.
constexpr size_t kQelPrinterProfileSize = 8456;

// Both texts have exactly four characters.
struct QelPrintUSBID {
    // Kept as text, so a numeric USB id has to be formatted before comparing. With a fixed four
    // characters, leading zeros count: the 16-bit id 0x00A1 takes the form 00A1.
    char VID[32];
    char PID[32];
};

QEL_RECORD_SIZE(QelPrintUSBID, 64);
QEL_RECORD_OFFSET(QelPrintUSBID, VID, 0);
QEL_RECORD_OFFSET(QelPrintUSBID, PID, 32);

// An element of Thumbnails, whose used entries are counted by thumbnailCount. As a C string,
// Filename has room for 63 characters and the terminating zero.
struct QelPrintThumbnail {
    char Filename[64];
    int32_t Width;
    int32_t Height;
};

QEL_RECORD_SIZE(QelPrintThumbnail, 72);
QEL_RECORD_OFFSET(QelPrintThumbnail, Filename, 0);
QEL_RECORD_OFFSET(QelPrintThumbnail, Width, 64);
QEL_RECORD_OFFSET(QelPrintThumbnail, Height, 68);

struct QelPrintRivet {
    // A fraction and not a length, so it must be scaled by the platform's size: 0.25 on a platform
    // 200 mm wide is 50 mm.
    float x; // 0..1 of the platform
    float y; // 0 or more
    float z; // always 0
};

QEL_RECORD_SIZE(QelPrintRivet, 12);
QEL_RECORD_OFFSET(QelPrintRivet, x, 0);
QEL_RECORD_OFFSET(QelPrintRivet, y, 4);
QEL_RECORD_OFFSET(QelPrintRivet, z, 8);

struct QelPrintCheckpoint {
    float x;
    float y;
    float z;              // always 0
    // The value 100 lies outside the possible rivet indices 0 to 7. Test for it before using the
    // field as an index into Rivets.
    int32_t controlRivet; // a rivet index, or 100
    int32_t displayPointIndex;
};

QEL_RECORD_SIZE(QelPrintCheckpoint, 20);
QEL_RECORD_OFFSET(QelPrintCheckpoint, x, 0);
QEL_RECORD_OFFSET(QelPrintCheckpoint, y, 4);
QEL_RECORD_OFFSET(QelPrintCheckpoint, z, 8);
QEL_RECORD_OFFSET(QelPrintCheckpoint, controlRivet, 12);
QEL_RECORD_OFFSET(QelPrintCheckpoint, displayPointIndex, 16);

// The points at which the user levels the platform.
struct QelPrintPlateLeveling {
    // The ranges differ from those of a rivet: z is a platform fraction here, but always 0 there.
    QelVector3 NormalizedHomePosition; // x and z in 0..1 of the platform, y 0 or more
    int32_t homeDisplayPointIndex;
    // Also the limit for controlRivet: a checkpoint may name rivets 0 to rivetCount - 1.
    int32_t rivetCount; // 1 to 8
    QelPrintRivet Rivets[kQelPrintMaxRivets];
    int32_t checkpointCount; // 1 to 16
    QelPrintCheckpoint Checkpoints[kQelPrintMaxCheckpoints];
};

// The fixed arrays make up most of the size: 20 + 8 * 12 = 116 for the rivets, then the count,
// then 120 + 16 * 20 = 440. Unused entries keep their space.
QEL_RECORD_SIZE(QelPrintPlateLeveling, 440);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, NormalizedHomePosition, 0);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, homeDisplayPointIndex, 12);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, rivetCount, 16);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, Rivets, 20);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, checkpointCount, 116);
QEL_RECORD_OFFSET(QelPrintPlateLeveling, Checkpoints, 120);

// Mesh and fill settings of one quality.
struct QelPrintQualityMesh {
    // Mesh-repair grid: at most 2^(value + 2) cells along the largest side
    uint32_t MeshRepairResolution;
    // With 4 here and 6 in MeshRepairResolution the grid has from 2^6 = 64 to 2^8 = 256 cells
    // along the largest side. This value must not exceed the other one, or no grid size satisfies
    // both limits.
    uint32_t MinMeshRepairResolution; // and at least 2^(value + 2)
    // A layer of 0.2 mm is stored as 200. Whole numbers keep sums over many layers exact: 100 such
    // layers are 20000 um, or 20 mm, without rounding drift.
    int32_t LayerThickness;           // um
    uint32_t ExtraShells;             // also read from ExtraPerimeters
    uint32_t ExtraSolidFillLayers;
    float OutlineOverlap;
    float SolidFillOverlap;
    float SolidFillOutlineOverlap;
    float ThinComponentOutlineOverlap;
    float host36;
    float host40;
    float LatticeFillRatio;
    int32_t LatticeFillPattern; // 0 diagonal, 1 cross-diagonal, 2 cross
    uint8_t host52;
    uint8_t PrintThinComponentsWithOneLine;
    uint8_t pad54[2];
};

QEL_RECORD_SIZE(QelPrintQualityMesh, 56);
QEL_RECORD_OFFSET(QelPrintQualityMesh, MeshRepairResolution, 0);
QEL_RECORD_OFFSET(QelPrintQualityMesh, MinMeshRepairResolution, 4);
QEL_RECORD_OFFSET(QelPrintQualityMesh, LayerThickness, 8);
QEL_RECORD_OFFSET(QelPrintQualityMesh, ExtraShells, 12);
QEL_RECORD_OFFSET(QelPrintQualityMesh, ExtraSolidFillLayers, 16);
QEL_RECORD_OFFSET(QelPrintQualityMesh, OutlineOverlap, 20);
QEL_RECORD_OFFSET(QelPrintQualityMesh, SolidFillOverlap, 24);
QEL_RECORD_OFFSET(QelPrintQualityMesh, SolidFillOutlineOverlap, 28);
QEL_RECORD_OFFSET(QelPrintQualityMesh, ThinComponentOutlineOverlap, 32);
QEL_RECORD_OFFSET(QelPrintQualityMesh, LatticeFillRatio, 44);
QEL_RECORD_OFFSET(QelPrintQualityMesh, LatticeFillPattern, 48);
QEL_RECORD_OFFSET(QelPrintQualityMesh, PrintThinComponentsWithOneLine, 53);

// Extrusion and motion settings of one quality.
struct QelPrintQualityMotion {
    uint8_t host0;
    uint8_t pad1[3];
    float NozzleRelZOffset;
    int32_t TraversalZOffset; // um
    int32_t ExtrusionWidth;   // um
    int32_t host16;
    // As with the other feedrates, the XML figure is multiplied by 1000: 30 becomes 30000. Figures
    // above about 2147483 would not fit the 32-bit field.
    int32_t MinHorizontalFeedrate;
    int32_t host24;
    int32_t OutlineFeedrate;
    int32_t InteriorOutlineFeedrate;
    int32_t SolidFillFeedrate;
    int32_t LatticeFillFeedrate;
    int32_t MaxHorizontalTraversalFeedrate;
    float HorizontalTraversalAccelerationTime;
    int32_t StartHorizontalTraversalFeedrate;
    int32_t MaxVerticalTraversalFeedrate;
    int32_t RetractionFeedrate;
    int32_t RaftFirstLayerFeedrate;
    int32_t RaftFeedrate;
    float RaftFirstLayerFill;
    float RaftFill;
    // Per fan: the number of first layers that are printed with it off.
    uint32_t FanDisabledForFirstLayers[kQelPrintFans];
    int32_t RetractionLength;                  // um
    int32_t ExtraPostRetractionExtrudedLength; // um
    int32_t ExtraAfterRetractionMoveLength;    // um
    int32_t ExtruderStartupLength;             // um
    int32_t ExtruderStartupFeedrate;
    int32_t ExtruderMaxStartupExtraFilament; // um
    float ExtruderStartupExtraFilamentTimeConst;
    float FirstLayerRelativeSpeed;
    float FirstLayerRelativeExtrusion;
    uint8_t host132;
    uint8_t pad133[3];
    int32_t MaxLengthForNonretractedTraversalBetweenSupports; // um
    uint32_t RaftLayers;
    int32_t StartSlice;
    // Replace -1 by the real last slice before looping or comparing. Used as it stands, a test
    // such as slice <= EndSlice would fail for slice 0 already and nothing would be processed.
    int32_t EndSlice; // -1 for the last slice of the model
    uint8_t BuildCleaningTower;
    uint8_t pad153[3];
};

QEL_RECORD_SIZE(QelPrintQualityMotion, 156);
QEL_RECORD_OFFSET(QelPrintQualityMotion, NozzleRelZOffset, 4);
QEL_RECORD_OFFSET(QelPrintQualityMotion, TraversalZOffset, 8);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtrusionWidth, 12);
QEL_RECORD_OFFSET(QelPrintQualityMotion, MinHorizontalFeedrate, 20);
QEL_RECORD_OFFSET(QelPrintQualityMotion, OutlineFeedrate, 28);
QEL_RECORD_OFFSET(QelPrintQualityMotion, InteriorOutlineFeedrate, 32);
QEL_RECORD_OFFSET(QelPrintQualityMotion, SolidFillFeedrate, 36);
QEL_RECORD_OFFSET(QelPrintQualityMotion, LatticeFillFeedrate, 40);
QEL_RECORD_OFFSET(QelPrintQualityMotion, MaxHorizontalTraversalFeedrate, 44);
QEL_RECORD_OFFSET(QelPrintQualityMotion, HorizontalTraversalAccelerationTime, 48);
QEL_RECORD_OFFSET(QelPrintQualityMotion, StartHorizontalTraversalFeedrate, 52);
QEL_RECORD_OFFSET(QelPrintQualityMotion, MaxVerticalTraversalFeedrate, 56);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RetractionFeedrate, 60);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RaftFirstLayerFeedrate, 64);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RaftFeedrate, 68);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RaftFirstLayerFill, 72);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RaftFill, 76);
QEL_RECORD_OFFSET(QelPrintQualityMotion, FanDisabledForFirstLayers, 80);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RetractionLength, 96);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtraPostRetractionExtrudedLength, 100);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtraAfterRetractionMoveLength, 104);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtruderStartupLength, 108);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtruderStartupFeedrate, 112);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtruderMaxStartupExtraFilament, 116);
QEL_RECORD_OFFSET(QelPrintQualityMotion, ExtruderStartupExtraFilamentTimeConst, 120);
QEL_RECORD_OFFSET(QelPrintQualityMotion, FirstLayerRelativeSpeed, 124);
QEL_RECORD_OFFSET(QelPrintQualityMotion, FirstLayerRelativeExtrusion, 128);
QEL_RECORD_OFFSET(QelPrintQualityMotion, MaxLengthForNonretractedTraversalBetweenSupports, 136);
QEL_RECORD_OFFSET(QelPrintQualityMotion, RaftLayers, 140);
QEL_RECORD_OFFSET(QelPrintQualityMotion, StartSlice, 144);
QEL_RECORD_OFFSET(QelPrintQualityMotion, EndSlice, 148);
QEL_RECORD_OFFSET(QelPrintQualityMotion, BuildCleaningTower, 152);

// One set of overhang limits. QelPrintSupports embeds two of them, SlopeData and ExtraSlopeData,
// so a change of layout here moves everything behind them by twice the difference.
struct QelPrintSlopeData {
    // The limit itself counts as needing support: with 45, overhangs of 45 and 50 degrees get it
    // and one of 40 does not.
    float MinSlope;                           // degrees; overhangs from here on need support
    int32_t TopConnectorMaxDistanceOnOutline; // um
    float host8;
    int32_t TopConnectorMaxEccentricityOnOutline; // um
};

QEL_RECORD_SIZE(QelPrintSlopeData, 16);
QEL_RECORD_OFFSET(QelPrintSlopeData, MinSlope, 0);
QEL_RECORD_OFFSET(QelPrintSlopeData, TopConnectorMaxDistanceOnOutline, 4);
QEL_RECORD_OFFSET(QelPrintSlopeData, TopConnectorMaxEccentricityOnOutline, 12);

// Support and raft structures.
struct QelPrintSupports {
    QelPrintSlopeData SlopeData;
    QelPrintSlopeData ExtraSlopeData;
    int32_t host32;
    float host36;
    int32_t host40;
    int32_t ReferenceSupportSize; // um, as all sizes and heights here
    int32_t RealReferenceSupportSize;
    int32_t ReferenceSupportHeight;
    int32_t MinSupportSize;
    int32_t MinConnectedChildSupportSize;
    int32_t TopConnectorSize;
    int32_t DissolvableTopConnectorSize;
    int32_t SolitaryTopConnectorSize;
    int32_t TopConnectorHeight;
    int32_t TopConnectorShape; // 0 square, 1 L-shape
    float host84;
    // If a profile leads to 500 here but has a MinSupportSize of 800, this ends up as 800. Code
    // that raises MinSupportSize later has to restore that relation itself.
    int32_t minimumSupportWidth; // never below MinSupportSize after a profile is read
    float host92;
    int32_t host96[4];
    float host112;
    int32_t MinDistanceOfSupportToObject;
    int32_t host120[2];
    float host128[3];
    int32_t host140[2];
    uint8_t host148;
    uint8_t CreateEndSupportContactPoints;
    uint8_t CreateInterSupportConnections;
    uint8_t pad151;
    uint32_t ExtraSupportShells;
    // Brings the record from 156 to 160 bytes. Supports starts at 5392 in QelPrintSettings, so the
    // Materials pointer behind it lands on 5552, a multiple of 8.
    uint8_t pad156[4];
};

QEL_RECORD_SIZE(QelPrintSupports, 160);
QEL_RECORD_OFFSET(QelPrintSupports, SlopeData, 0);
QEL_RECORD_OFFSET(QelPrintSupports, ExtraSlopeData, 16);
QEL_RECORD_OFFSET(QelPrintSupports, ReferenceSupportSize, 44);
QEL_RECORD_OFFSET(QelPrintSupports, RealReferenceSupportSize, 48);
QEL_RECORD_OFFSET(QelPrintSupports, ReferenceSupportHeight, 52);
QEL_RECORD_OFFSET(QelPrintSupports, MinSupportSize, 56);
QEL_RECORD_OFFSET(QelPrintSupports, MinConnectedChildSupportSize, 60);
QEL_RECORD_OFFSET(QelPrintSupports, TopConnectorSize, 64);
QEL_RECORD_OFFSET(QelPrintSupports, DissolvableTopConnectorSize, 68);
QEL_RECORD_OFFSET(QelPrintSupports, SolitaryTopConnectorSize, 72);
QEL_RECORD_OFFSET(QelPrintSupports, TopConnectorHeight, 76);
QEL_RECORD_OFFSET(QelPrintSupports, TopConnectorShape, 80);
QEL_RECORD_OFFSET(QelPrintSupports, minimumSupportWidth, 88);
QEL_RECORD_OFFSET(QelPrintSupports, MinDistanceOfSupportToObject, 116);
QEL_RECORD_OFFSET(QelPrintSupports, CreateEndSupportContactPoints, 149);
QEL_RECORD_OFFSET(QelPrintSupports, CreateInterSupportConnections, 150);
QEL_RECORD_OFFSET(QelPrintSupports, ExtraSupportShells, 152);

// The profile takes bytes 0 to 8455 and the job 8456 to 11183, so either can be cleared or copied
// as a block. Doing so to the profile also overwrites the Materials pointer: deal with the old
// list first, and remember that two copies of the record share one list.
struct QelPrintSettings {
    // The printer profile.
    int32_t Version; // the profile format's version
    // mm; z is the printer's height. To the overlay x > 0 means that there is a printer.
    QelVector3 PrintVolume;
    // The reciprocal of a voxel's size: 10 means voxels of 0.1 mm, so 200 mm along that axis take
    // 2000 voxels.
    QelVector3 PrinterResolution; // voxels per mm
    // Kept a second time, unsigned, in printerHeadCount. Code that changes one must change the
    // other.
    int32_t PrinterHeads;
    uint8_t PrinterSupportsUSB;
    uint8_t ExperimentalMatchesAnyProfile;
    uint8_t pad34[2];
    float previewBumpScale; // bump strength of the geometry preview
    // Room for nine characters and the terminating zero. Character arrays need no alignment, so
    // PrintLocation follows directly at 40 + 10 = 50.
    char PreferredFileFormat[10];
    char PrintLocation[256];
    uint8_t NeedsZip;
    uint8_t FullColor;
    uint8_t host308;
    uint8_t host309[255];
    char PrinterFirmwareSignature[256];
    QelPrintUSBID USBIDs[kQelPrintMaxUSBIDs];
    // Entries of USBIDs in use, 0 to 16. The array ends at 820 + 16 * 64 = 1844, where this count
    // lies, so one entry too many would overwrite it.
    uint32_t usbIDCount;
    uint32_t BaudRates[kQelPrintMaxBaudRates];
    // Entries of BaudRates in use, under the same rule: the array ends at 1848 + 16 * 4 = 1912,
    // directly before this count.
    uint32_t baudRateCount;
    // The odd size leaves 510 characters and the terminating zero; the pad byte behind it brings
    // host2428 to an even offset. UploadURL has the same size and pad.
    char PrinterUSBDriverURLWIN[511];
    uint8_t pad2427;
    uint16_t host2428;
    uint8_t host2430[1022];
    char UploadURL[511];
    uint8_t pad3963;
    // A zeroed record therefore counts as a fused deposition printer.
    int32_t PrinterType; // 0 fused deposition, 1 any other kind
    uint8_t host3968[8];
    uint32_t MaxTriangleCount;     // of a mesh to print
    // Derived by multiplying by 1000: 200 mm becomes 200000. Set it again whenever PrintVolume
    // changes, or integer and float code will work with different volumes.
    int32_t printVolumeMicrons[3]; // PrintVolume again, in um
    int32_t MaxCoordinates[3];     // um
    // On a platform 200 mm wide, x runs from -100 to 100 when this is set, instead of from 0 to
    // 200.
    uint8_t CoordSystemCentered;   // the origin is the platform's centre
    uint8_t SwappedYZ;
    uint8_t RemoveUnintendedLooseComponents;
    uint8_t pad4007;
    int32_t RealShapeOffset; // um
    QelPrintPlateLeveling PrintPlateLeveling;
    float VoxelSizeX;
    float VoxelSizeY;
    float VoxelColorExteriorBandSize;
    float VoxelColorInteriorBandSize;
    float VoxelColorVerticalBandSize;
    // Index 3 is already past the end: 4472 + 3 * 56 = 4640 is the pad in front of the printer
    // heads.
    QelPrintQualityMesh qualityMesh[kQelPrintQualities];
    uint8_t pad4640[4];
    // Limits the rows used in PrinterHeadOffset and must not exceed kQelPrintHeads, as a seventh
    // row would fall on NozzleThickness.
    uint32_t printerHeadCount;                    // PrinterHeads again
    int32_t PrinterHeadOffset[kQelPrintHeads][3]; // um; z is always 0
    int32_t NozzleThickness;                      // um
    uint8_t HeatedPlatformSupported;
    uint8_t host4725;
    uint8_t ExtrudersWaitForHeatedPlatform;
    uint8_t AxialHomingSupported;
    uint8_t host4728;
    uint8_t SetOriginSupported;
    uint8_t ResetExtrusionLength;
    uint8_t NegativeCoordinatesSupported;
    uint8_t host4732;
    uint8_t pad4733[3];
    uint32_t FansPerHead;
    uint8_t NozzleWipeSupported;
    uint8_t pad4741[3];
    int32_t AnchorLength; // um
    uint8_t UseAnchorLocation;
    uint8_t pad4749[3];
    int32_t AnchorLocation[3]; // um
    uint8_t AnchorLocationAboveEmptySpace;
    uint8_t pad4765[3];
    int32_t AnchorWipeLocation[3]; // um
    // The doubles that follow need an offset divisible by 8, so these bytes move them from 4780 to
    // 4784.
    uint8_t pad4780[4];
    // One factor per axis, per millimetre, while most lengths in this record are micrometres.
    // Divide those by 1000 first: 2500 um at 80 steps per mm are 2.5 * 80 = 200 steps.
    double MoveStepsPerMM[3];
    double ExtruderStepsPerMM;
    uint32_t ExtruderStepsPerRev;
    int32_t FilamentUnloadRetractionLength; // um
    int32_t FilamentLoadExtrusionLength;    // um
    int32_t FilamentLoadFeedrate;
    int32_t host4832[4];
    float host4848[3];
    uint8_t pad4860[4];
    // Uses the same index as qualityMesh, so both tables must keep the same order of qualities.
    // Element 1 starts at 4864 + 156 = 5020.
    QelPrintQualityMotion qualityMotion[kQelPrintQualities];
    uint8_t GCODE_RemoveRedundantInfo;
    uint8_t GCODE_ExplicitExtrusionSupported;
    uint8_t GCODE_ImplicitRetractionSupported;
    uint8_t AcceleratedMoveCommandsSupported;
    // Command numbers; -1 means that the printer has no such command.
    int32_t GCODE_WaitForCorrectTempCommandId;
    int32_t host5340;
    // Compare with -1 and not with zero: 0 is a number that G-code uses, so clearing such a field
    // names a command instead of switching it off.
    int32_t GCODE_SetPlatformTempCommandId;
    int32_t GCODE_SetAbsExtruderModeCommandId;
    int32_t GCODE_ExtruderTurnOnCommandId;
    int32_t GCODE_ExtrudersTurnOffCommandId;
    int32_t GCODE_SetExtruderSpeedCommandId;
    int32_t GCODE_PrimeExtruderCommandId;
    int32_t GCODE_ReverseExtruderCommandId;
    int32_t GCODE_EnableAutoRetractionCommandId;
    int32_t GCODE_DisableAutoRetractionCommandId;
    int32_t GCODE_DisableMotorsCommandId;
    int32_t GCODE_NozzleWipeStartCommandId;
    int32_t GCODE_NozzleWipeEndCommandId;
    QelPrintSupports Supports;
    // A linked list, not an array. QelGetListItem finds a record by position.
    QelPrintMaterial* Materials;
    // The length of the list behind Materials, to be kept in step when a record is linked in or
    // removed. Positions run from 0 to materialCount - 1, and removing a record shifts the later
    // ones, which selectedMaterials must then follow.
    uint32_t materialCount;
    // These three colours are floats, whereas toolColors holds bytes. Scale by 255 when
    // converting: 0.5 here is about 128 there.
    QelVector3 SupportColor; // preview colours, 0..1
    QelVector3 RaftColor;
    QelVector3 CleaningTowerColor;
    // At most 16. The array behind it ends at 5604 + 16 * 72 = 6756, and four pad bytes follow.
    int32_t thumbnailCount;
    QelPrintThumbnail Thumbnails[kQelPrintMaxThumbnails];
    uint8_t pad6756[4];
    // Describes the model and not the printer, yet lies within the first kQelPrinterProfileSize
    // bytes. Replacing the profile as a block replaces this too, so set it again afterwards.
    QelVector3 modelSize; // mm; x bounds the mesh-repair grid
    uint8_t host6772[892];
    // The colours of the print preview's tools (red, green, blue), and the display-list materials
    // of the extrusion kinds 1, 2 and 3 (-1 for none).
    uint8_t toolColors[kQelPrintColors][3];
    // Counts tools, with at most 256 colours to go with them. Like the colours, it lies in the
    // profile's block and is lost when that is overwritten.
    int32_t toolCount;
    uint8_t pad8436[4];
    // The kinds count from 1 but the array from 0, so kind 2 is found at index 1. Check for -1
    // before using an entry as a material index.
    int32_t toolMaterialIndices[3];
    // Fills the profile up to 8452 + 4 = 8456, the value of kQelPrinterProfileSize.
    uint8_t pad8452[4];

    // The print job.
    char Printer[256]; // empty: no job
    char PrintTo[256];
    // Picks the same element in qualityMesh and qualityMotion, so bring it into 0 to 2 once,
    // before either lookup.
    int32_t printQuality; // index into the quality tables; comes unchecked from the host
    int32_t ScaffoldingNozzle;
    int32_t RaftNozzle;
    // For each colour of the model its position in Materials, or -1. Colour 0 is the primary one.
    int32_t selectedMaterials[kQelPrintColors];
    // Scaffolding is on when both this and scaffoldingEnabled are set, and the raft likewise with
    // raftEnabled. Clearing this byte turns both off without losing their own settings.
    uint8_t scaffoldingAndRaftEnabled; // master switch of the next two
    uint8_t scaffoldingEnabled;
    uint8_t raftEnabled;
    uint8_t heatedPlateEnabled;
    uint8_t Multitone;
    // Master switch of the next two; also makes the preview shader use OpacityThreshold.
    uint8_t reliefMapsEnabled;
    // Takes effect together with reliefMapsEnabled, as normalMapsEnabled does; testing this byte
    // alone would show relief that the master switch has turned off.
    uint8_t bumpMapsEnabled;
    uint8_t normalMapsEnabled;
    float OpacityThreshold;
    // Runs parallel to selectedMaterials: element 5 of both belongs to colour 5 of the model. Code
    // that reorders or removes colours has to move both.
    int32_t nozzlePerColor[kQelPrintColors];
    uint8_t showBuildVolume; // the overlay draws the printer's build volume
    uint8_t pad11041[3];
    float ShellThickness;
    uint8_t CreateShell;
    uint8_t pad11049[3];
    uint32_t host11052;
    uint8_t host11056[128];
};

// The pad and host fields have no line of their own, but a wrong size in one shifts the next field
// listed or the total. The numbers assume 8-byte pointers: with 4-byte ones materialCount would
// follow Materials at 5556 instead of 5560.
QEL_RECORD_SIZE(QelPrintSettings, 11184);
QEL_RECORD_OFFSET(QelPrintSettings, Version, 0);
QEL_RECORD_OFFSET(QelPrintSettings, PrintVolume, 4);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterResolution, 16);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterHeads, 28);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterSupportsUSB, 32);
QEL_RECORD_OFFSET(QelPrintSettings, ExperimentalMatchesAnyProfile, 33);
QEL_RECORD_OFFSET(QelPrintSettings, previewBumpScale, 36);
QEL_RECORD_OFFSET(QelPrintSettings, PreferredFileFormat, 40);
QEL_RECORD_OFFSET(QelPrintSettings, PrintLocation, 50);
QEL_RECORD_OFFSET(QelPrintSettings, NeedsZip, 306);
QEL_RECORD_OFFSET(QelPrintSettings, FullColor, 307);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterFirmwareSignature, 564);
QEL_RECORD_OFFSET(QelPrintSettings, USBIDs, 820);
QEL_RECORD_OFFSET(QelPrintSettings, usbIDCount, 1844);
QEL_RECORD_OFFSET(QelPrintSettings, BaudRates, 1848);
QEL_RECORD_OFFSET(QelPrintSettings, baudRateCount, 1912);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterUSBDriverURLWIN, 1916);
QEL_RECORD_OFFSET(QelPrintSettings, UploadURL, 3452);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterType, 3964);
QEL_RECORD_OFFSET(QelPrintSettings, MaxTriangleCount, 3976);
QEL_RECORD_OFFSET(QelPrintSettings, printVolumeMicrons, 3980);
QEL_RECORD_OFFSET(QelPrintSettings, MaxCoordinates, 3992);
QEL_RECORD_OFFSET(QelPrintSettings, CoordSystemCentered, 4004);
QEL_RECORD_OFFSET(QelPrintSettings, SwappedYZ, 4005);
QEL_RECORD_OFFSET(QelPrintSettings, RemoveUnintendedLooseComponents, 4006);
QEL_RECORD_OFFSET(QelPrintSettings, RealShapeOffset, 4008);
QEL_RECORD_OFFSET(QelPrintSettings, PrintPlateLeveling, 4012);
QEL_RECORD_OFFSET(QelPrintSettings, VoxelSizeX, 4452);
QEL_RECORD_OFFSET(QelPrintSettings, VoxelSizeY, 4456);
QEL_RECORD_OFFSET(QelPrintSettings, VoxelColorExteriorBandSize, 4460);
QEL_RECORD_OFFSET(QelPrintSettings, VoxelColorInteriorBandSize, 4464);
QEL_RECORD_OFFSET(QelPrintSettings, VoxelColorVerticalBandSize, 4468);
QEL_RECORD_OFFSET(QelPrintSettings, qualityMesh, 4472);
QEL_RECORD_OFFSET(QelPrintSettings, printerHeadCount, 4644);
QEL_RECORD_OFFSET(QelPrintSettings, PrinterHeadOffset, 4648);
QEL_RECORD_OFFSET(QelPrintSettings, NozzleThickness, 4720);
QEL_RECORD_OFFSET(QelPrintSettings, HeatedPlatformSupported, 4724);
QEL_RECORD_OFFSET(QelPrintSettings, ExtrudersWaitForHeatedPlatform, 4726);
QEL_RECORD_OFFSET(QelPrintSettings, AxialHomingSupported, 4727);
QEL_RECORD_OFFSET(QelPrintSettings, SetOriginSupported, 4729);
QEL_RECORD_OFFSET(QelPrintSettings, ResetExtrusionLength, 4730);
QEL_RECORD_OFFSET(QelPrintSettings, NegativeCoordinatesSupported, 4731);
QEL_RECORD_OFFSET(QelPrintSettings, FansPerHead, 4736);
QEL_RECORD_OFFSET(QelPrintSettings, NozzleWipeSupported, 4740);
QEL_RECORD_OFFSET(QelPrintSettings, AnchorLength, 4744);
QEL_RECORD_OFFSET(QelPrintSettings, UseAnchorLocation, 4748);
QEL_RECORD_OFFSET(QelPrintSettings, AnchorLocation, 4752);
QEL_RECORD_OFFSET(QelPrintSettings, AnchorLocationAboveEmptySpace, 4764);
QEL_RECORD_OFFSET(QelPrintSettings, AnchorWipeLocation, 4768);
QEL_RECORD_OFFSET(QelPrintSettings, MoveStepsPerMM, 4784);
QEL_RECORD_OFFSET(QelPrintSettings, ExtruderStepsPerMM, 4808);
QEL_RECORD_OFFSET(QelPrintSettings, ExtruderStepsPerRev, 4816);
QEL_RECORD_OFFSET(QelPrintSettings, FilamentUnloadRetractionLength, 4820);
QEL_RECORD_OFFSET(QelPrintSettings, FilamentLoadExtrusionLength, 4824);
QEL_RECORD_OFFSET(QelPrintSettings, FilamentLoadFeedrate, 4828);
QEL_RECORD_OFFSET(QelPrintSettings, qualityMotion, 4864);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_RemoveRedundantInfo, 5332);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_ExplicitExtrusionSupported, 5333);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_ImplicitRetractionSupported, 5334);
QEL_RECORD_OFFSET(QelPrintSettings, AcceleratedMoveCommandsSupported, 5335);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_WaitForCorrectTempCommandId, 5336);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_SetPlatformTempCommandId, 5344);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_SetAbsExtruderModeCommandId, 5348);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_ExtruderTurnOnCommandId, 5352);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_ExtrudersTurnOffCommandId, 5356);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_SetExtruderSpeedCommandId, 5360);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_PrimeExtruderCommandId, 5364);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_ReverseExtruderCommandId, 5368);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_EnableAutoRetractionCommandId, 5372);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_DisableAutoRetractionCommandId, 5376);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_DisableMotorsCommandId, 5380);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_NozzleWipeStartCommandId, 5384);
QEL_RECORD_OFFSET(QelPrintSettings, GCODE_NozzleWipeEndCommandId, 5388);
QEL_RECORD_OFFSET(QelPrintSettings, Supports, 5392);
QEL_RECORD_OFFSET(QelPrintSettings, Materials, 5552);
QEL_RECORD_OFFSET(QelPrintSettings, materialCount, 5560);
QEL_RECORD_OFFSET(QelPrintSettings, SupportColor, 5564);
QEL_RECORD_OFFSET(QelPrintSettings, RaftColor, 5576);
QEL_RECORD_OFFSET(QelPrintSettings, CleaningTowerColor, 5588);
QEL_RECORD_OFFSET(QelPrintSettings, thumbnailCount, 5600);
QEL_RECORD_OFFSET(QelPrintSettings, Thumbnails, 5604);
QEL_RECORD_OFFSET(QelPrintSettings, modelSize, 6760);
QEL_RECORD_OFFSET(QelPrintSettings, toolColors, 7664);
QEL_RECORD_OFFSET(QelPrintSettings, toolCount, 8432);
QEL_RECORD_OFFSET(QelPrintSettings, toolMaterialIndices, 8440);
// Must stay equal to kQelPrinterProfileSize. That constant is a written number and not computed
// from the struct, so a change in the profile's length means changing both, along with the offsets
// behind it.
QEL_RECORD_OFFSET(QelPrintSettings, Printer, 8456);
QEL_RECORD_OFFSET(QelPrintSettings, PrintTo, 8712);
QEL_RECORD_OFFSET(QelPrintSettings, printQuality, 8968);
QEL_RECORD_OFFSET(QelPrintSettings, ScaffoldingNozzle, 8972);
QEL_RECORD_OFFSET(QelPrintSettings, RaftNozzle, 8976);
QEL_RECORD_OFFSET(QelPrintSettings, selectedMaterials, 8980);
QEL_RECORD_OFFSET(QelPrintSettings, scaffoldingAndRaftEnabled, 10004);
QEL_RECORD_OFFSET(QelPrintSettings, scaffoldingEnabled, 10005);
QEL_RECORD_OFFSET(QelPrintSettings, raftEnabled, 10006);
QEL_RECORD_OFFSET(QelPrintSettings, heatedPlateEnabled, 10007);
QEL_RECORD_OFFSET(QelPrintSettings, Multitone, 10008);
QEL_RECORD_OFFSET(QelPrintSettings, reliefMapsEnabled, 10009);
QEL_RECORD_OFFSET(QelPrintSettings, bumpMapsEnabled, 10010);
QEL_RECORD_OFFSET(QelPrintSettings, normalMapsEnabled, 10011);
QEL_RECORD_OFFSET(QelPrintSettings, OpacityThreshold, 10012);
QEL_RECORD_OFFSET(QelPrintSettings, nozzlePerColor, 10016);
QEL_RECORD_OFFSET(QelPrintSettings, showBuildVolume, 11040);
QEL_RECORD_OFFSET(QelPrintSettings, ShellThickness, 11044);
QEL_RECORD_OFFSET(QelPrintSettings, CreateShell, 11048);
