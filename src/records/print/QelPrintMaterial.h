// One material that a printer can print, in the list of QelPrintSettings. Lengths marked um are
// micrometres.
#pragma once

#include "records/QelMaterial.h"
#include "records/previews/QelVolumeNoiseDisplay.h"

// Lays out one node of a singly linked list. A node joins extrusion and temperature figures, a
// small table of wall limits with its count, price data, and a complete QelMaterial with noise
// settings for the preview. The size and offset lines after each struct pin the binary layout, so
// inserting, widening or moving a field shifts what follows and contradicts them.
constexpr int kQelPrintMaxWallThicknesses = 4;

// The thinnest wall that prints for a feature of a given size.
struct QelPrintWallThickness {
    int32_t thickness;   // um
    int32_t featureSize; // um
    float smallestSize;  // over x, y and z
    float smallestLongestDimension;
};

QEL_RECORD_SIZE(QelPrintWallThickness, 16);
QEL_RECORD_OFFSET(QelPrintWallThickness, thickness, 0);
QEL_RECORD_OFFSET(QelPrintWallThickness, featureSize, 4);
QEL_RECORD_OFFSET(QelPrintWallThickness, smallestSize, 8);
QEL_RECORD_OFFSET(QelPrintWallThickness, smallestLongestDimension, 12);

// Most of the 95320 bytes are the embedded material, which spans 928 to 95296, so hand the record
// around by pointer. A plain copy also copies next and so still leads into the original list;
// relink it before use.
struct QelPrintMaterial {
    char name[256];
    QelPrintMaterial* next;
    int32_t MaterialType;         // 1 ABS, 2 PLA, 3 PVA
    float HeadTemperature;        // degrees
    float MaxPlatformTemperature; // degrees
    int32_t FilamentDiameter;     // um
    float ExtrusionMultiplier;
    float SpeedMultiplier;
    float TimeToSolidify;
    float MaxInactiveTime;
    uint8_t Dissolvable;
    uint8_t pad297[3];
    int32_t ToolChangeFilamentExtrudedLength; // um
    int32_t ToolChangeFeedrate;               // -1 when the profile gives none
    int32_t InactiveFilamentRetractionLength; // um
    float AttachmentLayerRelHeight;
    float AttachmentLayerExtrusionMultiplier;
    uint8_t NeedsRaft;
    uint8_t NeedsSupports;
    uint8_t NeedsEscapeHoles;
    uint8_t pad323;
    QelPrintWallThickness MinimumWallThickness[kQelPrintMaxWallThicknesses];
    // Entries of MinimumWallThickness in use, at most 4. The table ends at 324 + 4 * 16 = 388,
    // exactly where this count lies, so writing a fifth entry would overwrite it.
    uint32_t wallThicknessCount;
    float PricePerCubicCM;
    float PricePerSquareCMSurface;
    float Handling;
    char PricePrefix[256];
    char PriceSuffix[256];
    float DensityDiscountAmount;
    float DensityDiscountMinDensity;
    float DensityDiscountOriginalPriceVolume;
    // Held by value, unlike the pointer in QelPreviewMaterial, which is why QelMaterial must be
    // fully defined here and not just declared.
    QelMaterial material; // how the preview shows it
    QelVolumeNoiseDisplay PreviewVolumeNoiseDisplay;
    // The noise record ends at 95296 + 20 = 95316. The pointer next needs a record size divisible
    // by 8, so these bytes spell out the padding up to 95320.
    uint8_t pad95316[4];
};

QEL_RECORD_SIZE(QelPrintMaterial, 95320);
QEL_RECORD_OFFSET(QelPrintMaterial, name, 0);
QEL_RECORD_OFFSET(QelPrintMaterial, next, 256);
QEL_RECORD_OFFSET(QelPrintMaterial, MaterialType, 264);
QEL_RECORD_OFFSET(QelPrintMaterial, HeadTemperature, 268);
QEL_RECORD_OFFSET(QelPrintMaterial, MaxPlatformTemperature, 272);
QEL_RECORD_OFFSET(QelPrintMaterial, FilamentDiameter, 276);
QEL_RECORD_OFFSET(QelPrintMaterial, ExtrusionMultiplier, 280);
QEL_RECORD_OFFSET(QelPrintMaterial, SpeedMultiplier, 284);
QEL_RECORD_OFFSET(QelPrintMaterial, TimeToSolidify, 288);
QEL_RECORD_OFFSET(QelPrintMaterial, MaxInactiveTime, 292);
QEL_RECORD_OFFSET(QelPrintMaterial, Dissolvable, 296);
QEL_RECORD_OFFSET(QelPrintMaterial, ToolChangeFilamentExtrudedLength, 300);
QEL_RECORD_OFFSET(QelPrintMaterial, ToolChangeFeedrate, 304);
QEL_RECORD_OFFSET(QelPrintMaterial, InactiveFilamentRetractionLength, 308);
QEL_RECORD_OFFSET(QelPrintMaterial, AttachmentLayerRelHeight, 312);
QEL_RECORD_OFFSET(QelPrintMaterial, AttachmentLayerExtrusionMultiplier, 316);
QEL_RECORD_OFFSET(QelPrintMaterial, NeedsRaft, 320);
QEL_RECORD_OFFSET(QelPrintMaterial, NeedsSupports, 321);
QEL_RECORD_OFFSET(QelPrintMaterial, NeedsEscapeHoles, 322);
QEL_RECORD_OFFSET(QelPrintMaterial, MinimumWallThickness, 324);
QEL_RECORD_OFFSET(QelPrintMaterial, wallThicknessCount, 388);
QEL_RECORD_OFFSET(QelPrintMaterial, PricePerCubicCM, 392);
QEL_RECORD_OFFSET(QelPrintMaterial, PricePerSquareCMSurface, 396);
QEL_RECORD_OFFSET(QelPrintMaterial, Handling, 400);
QEL_RECORD_OFFSET(QelPrintMaterial, PricePrefix, 404);
QEL_RECORD_OFFSET(QelPrintMaterial, PriceSuffix, 660);
QEL_RECORD_OFFSET(QelPrintMaterial, DensityDiscountAmount, 916);
QEL_RECORD_OFFSET(QelPrintMaterial, DensityDiscountMinDensity, 920);
QEL_RECORD_OFFSET(QelPrintMaterial, DensityDiscountOriginalPriceVolume, 924);
QEL_RECORD_OFFSET(QelPrintMaterial, material, 928);
QEL_RECORD_OFFSET(QelPrintMaterial, PreviewVolumeNoiseDisplay, 95296);
