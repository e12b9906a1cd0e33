// What the host wants drawn over the image: light widgets, selections, grids, the cross-hair.
// Fields named host... belong to the host.
#pragma once

#include "records/controls/QelWidgetRenderSettings.h"

struct QelBoundingBox9;
struct QelDLNode;
struct QelDrevaneControlState;
struct QelHostOffscreenBuffer;
struct QelMaterial;
struct QelPathOverlay;
struct QelSelectedPath;

struct QelOverlayState {
    // The call draws only the overlay: into the host's window all of it, into memory only the axis
    // widget alone (`drawAxisWidgetOnly`). With k3DStyleFaceIDs `itemBuffer` receives the keys of
    // all controls, and `canvasControls` tells of them.
    uint8_t overlayPass;
    uint8_t showGroundPlane;
    // The view shows the 3D printer's build volume, and the scene pass draws the overlay; also
    // called overlaysWithScene and print3DMode.
    uint8_t printVolumeView;
    uint8_t printVolumeDepthOnly; // its pass writes depth only
    uint32_t depthBufferID;       // the host's lasting OpenGL depth buffer; 0: none
    uint8_t host8;
    uint8_t displayListInvalid; // it must not be walked
    uint8_t drawGroundPlane;
    uint8_t drawLights;
    uint8_t drawSelection;
    uint8_t drawDimensionLabels;
    uint8_t host14[890];
    QelDLNode** selectedNodes;
    int32_t selectedNodeCount;
    uint8_t pad916[4];
    QelMaterial** selectedMaterialPtrMulti;
    int32_t selectedMaterialCount; // at most 256
    uint8_t pad932[4];
    const char** selectedLightIDs;
    int32_t selectedLightCount;
    uint8_t pad948[4];
    QelDLNode* hoveredNode; // under the cursor, as all hovered things here
    QelMaterial* hoveredMaterial;
    int32_t hoveredLightIndex;
    uint8_t host972[76];
    QelPathOverlay** pathOverlays;
    int32_t pathOverlayCount;
    uint8_t pad1060[4];
    const QelSelectedPath* selectedPaths;
    int64_t selectedPathCount;
    uint8_t host1080[8];
    int32_t hoveredPathIndex;
    uint8_t pad1092[4];
    const QelBoundingBox9* cageBox; // caged whatever is selected; may be null
    const QelMatrix* cageMatrix;
    uint8_t drevaneCageMode; // the cage is a flat quad
    uint8_t pad1113[7];
    QelHostOffscreenBuffer* reusableSkerrowOffscreenBuffer;
    uint32_t extraAxisPartMask; // joins every axisPartMask
    uint8_t pad1132[4];
    const QelDrevaneControlState* drevaneControlState;
    uint8_t flatOutlines; // lights show as outlines on the plane that they light
    // Draws the overlay into the host's window too when the frame goes there.
    uint8_t onScreenOverlay;
    uint8_t pad1146[2];
    int32_t dimensionLabelMode; // their plane
    uint8_t drawHighlightBoundary;
    uint8_t pad1153[3];
    int32_t highlightBoundaryWidth; // pixels
    QelVector4 highlightBoundaryColor;
    float axisWidgetScale;
    uint8_t pad1180[4];
    QelWidgetRenderSettings currentWidgetRenderSettings;
    float deviceScale;     // screen pixels per widget pixel
    uint8_t crosshairOnly; // no other control
    uint8_t drawCrosshair;
    uint8_t pad1630[2];
    QelVector3 crosshairPosition;
    float wireframeOpacity;
};

QEL_RECORD_SIZE(QelOverlayState, 1648);
QEL_RECORD_OFFSET(QelOverlayState, overlayPass, 0);
QEL_RECORD_OFFSET(QelOverlayState, showGroundPlane, 1);
QEL_RECORD_OFFSET(QelOverlayState, printVolumeView, 2);
QEL_RECORD_OFFSET(QelOverlayState, printVolumeDepthOnly, 3);
QEL_RECORD_OFFSET(QelOverlayState, depthBufferID, 4);
QEL_RECORD_OFFSET(QelOverlayState, host8, 8);
QEL_RECORD_OFFSET(QelOverlayState, displayListInvalid, 9);
QEL_RECORD_OFFSET(QelOverlayState, drawGroundPlane, 10);
QEL_RECORD_OFFSET(QelOverlayState, drawLights, 11);
QEL_RECORD_OFFSET(QelOverlayState, drawSelection, 12);
QEL_RECORD_OFFSET(QelOverlayState, drawDimensionLabels, 13);
QEL_RECORD_OFFSET(QelOverlayState, selectedNodes, 904);
QEL_RECORD_OFFSET(QelOverlayState, selectedNodeCount, 912);
QEL_RECORD_OFFSET(QelOverlayState, selectedMaterialPtrMulti, 920);
QEL_RECORD_OFFSET(QelOverlayState, selectedMaterialCount, 928);
QEL_RECORD_OFFSET(QelOverlayState, selectedLightIDs, 936);
QEL_RECORD_OFFSET(QelOverlayState, selectedLightCount, 944);
QEL_RECORD_OFFSET(QelOverlayState, hoveredNode, 952);
QEL_RECORD_OFFSET(QelOverlayState, hoveredMaterial, 960);
QEL_RECORD_OFFSET(QelOverlayState, hoveredLightIndex, 968);
QEL_RECORD_OFFSET(QelOverlayState, pathOverlays, 1048);
QEL_RECORD_OFFSET(QelOverlayState, pathOverlayCount, 1056);
QEL_RECORD_OFFSET(QelOverlayState, selectedPaths, 1064);
QEL_RECORD_OFFSET(QelOverlayState, selectedPathCount, 1072);
QEL_RECORD_OFFSET(QelOverlayState, hoveredPathIndex, 1088);
QEL_RECORD_OFFSET(QelOverlayState, cageBox, 1096);
QEL_RECORD_OFFSET(QelOverlayState, cageMatrix, 1104);
QEL_RECORD_OFFSET(QelOverlayState, drevaneCageMode, 1112);
QEL_RECORD_OFFSET(QelOverlayState, reusableSkerrowOffscreenBuffer, 1120);
QEL_RECORD_OFFSET(QelOverlayState, extraAxisPartMask, 1128);
QEL_RECORD_OFFSET(QelOverlayState, drevaneControlState, 1136);
QEL_RECORD_OFFSET(QelOverlayState, onScreenOverlay, 1145);
QEL_RECORD_OFFSET(QelOverlayState, dimensionLabelMode, 1148);
QEL_RECORD_OFFSET(QelOverlayState, drawHighlightBoundary, 1152);
QEL_RECORD_OFFSET(QelOverlayState, highlightBoundaryWidth, 1156);
QEL_RECORD_OFFSET(QelOverlayState, highlightBoundaryColor, 1160);
QEL_RECORD_OFFSET(QelOverlayState, axisWidgetScale, 1176);
QEL_RECORD_OFFSET(QelOverlayState, currentWidgetRenderSettings, 1184);
QEL_RECORD_OFFSET(QelOverlayState, deviceScale, 1624);
QEL_RECORD_OFFSET(QelOverlayState, crosshairOnly, 1628);
QEL_RECORD_OFFSET(QelOverlayState, drawCrosshair, 1629);
QEL_RECORD_OFFSET(QelOverlayState, crosshairPosition, 1632);
QEL_RECORD_OFFSET(QelOverlayState, wireframeOpacity, 1644);
