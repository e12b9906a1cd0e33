// The models of the on-canvas widgets and how they are drawn. Each model is a scene of the host
// with a display list, called geometry here.
#pragma once

#include "records/QelTypes.h"

struct QelDisplayList;
struct QelLight;
struct QelScene;

struct QelWidgetRenderSettings {
    QelDisplayList* infiniteLightWidgetGeometry;
    uint8_t host8[8];
    QelDisplayList* imageBasedLightWidgetGeometry;
    QelDisplayList* axisWidgetGeometry;
    QelScene* infiniteLightWidgetScene;
    uint8_t host40[8];
    QelScene* imageBasedLightWidgetScene;
    QelScene* axisWidgetScene;
    uint8_t drawAxisWidgetOnly; // the call draws nothing else
    uint8_t pad65[3];
    int32_t activeCagePart; // control id of the handle being dragged; 0: none
    // Bit 0: visible. Bits 2 and 19 together: plain lines for axes. Bit 18: outlined.
    uint64_t axisWidgetVisibilityFlags;
    QelVector3 axisScreenDeltas[3];          // written by the engine: pixels, pixels, window depth
    QelVector3 rotationDiscScreenOffsets[3]; // written by the engine
    uint8_t host152[4];
    QelVector3 axisWidgetScreenPosition; // written by the engine: pixels, pixels, window depth
    uint8_t host168[12];
    QelVector3 rotationSectorAngles; // degrees, drawn as sectors
    uint8_t host192[128];
    uint32_t axisPartMask; // bit n hides control id n
    uint8_t host324[12];
    QelVector3 materialOverlayLineColor;
    uint8_t host348[24];
    QelVector3 selectedPathColor;
    QelVector3 pathColor;
    uint8_t host396[12];
    QelVector3 overlayLineColor;
    uint8_t host420[12];
    QelLight* widgetLight; // whose axis widget is shown; may be null
};

QEL_RECORD_SIZE(QelWidgetRenderSettings, 440);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, infiniteLightWidgetGeometry, 0);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, imageBasedLightWidgetGeometry, 16);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisWidgetGeometry, 24);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, infiniteLightWidgetScene, 32);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, imageBasedLightWidgetScene, 48);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisWidgetScene, 56);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, drawAxisWidgetOnly, 64);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, activeCagePart, 68);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisWidgetVisibilityFlags, 72);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisScreenDeltas, 80);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, rotationDiscScreenOffsets, 116);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisWidgetScreenPosition, 156);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, rotationSectorAngles, 180);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, axisPartMask, 320);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, materialOverlayLineColor, 336);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, selectedPathColor, 372);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, pathColor, 384);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, overlayLineColor, 408);
QEL_RECORD_OFFSET(QelWidgetRenderSettings, widgetLight, 432);
