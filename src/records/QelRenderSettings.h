// How one side of a frame is drawn. The host writes the defaults into its own records; they are
// zero unless a comment says otherwise. The engine doesn't read fields named host...
#pragma once

#include "records/QelProjection.h"
#include "records/QelRenderStyle.h"
#include "records/QelTypes.h"

constexpr int kQelTransferTables = 4;       // red, green, blue, opacity
constexpr int kQelTransferTableSize = 4097; // entries of 0 to 32767

struct QelRenderSettings {
    uint8_t render_faces; // default on
    uint8_t pad1[7];
    uint64_t face_style;     // QelRenderStyle, as all styles here; default k3DStyleSmooth
    QelVector3 faceColor;    // default white
    int32_t passParameter;   // QelMapType that the unlit-texture style shows
    uint32_t qualityFactor;  // default 1
    uint8_t trueReflections; // ray tracing; default on
    uint8_t trueRefractions; // ray tracing; default on
    uint8_t render_shadows;  // default on
    uint8_t progressiveInterreflection; // ray tracing; default on
    uint8_t passFlag;                   // cull back faces; the ray tracer calls it rtSceneFlag
    uint8_t render_edges;
    uint8_t pad42[6];
    uint64_t edge_style; // default k3DStyleConstant
    QelVector3 edgeColor;
    float lineWidth;   // default 1
    float creaseAngle; // degrees
    uint8_t host76;
    // Default on; option of the edge pass without faces, of the face pass with them.
    uint8_t edgeFlag;
    uint8_t edgeWorldUnits; // ray tracing: the line width isn't in pixels
    uint8_t render_points;
    uint64_t point_style; // default k3DStyleConstant
    QelVector3 pointColor;
    float pointSize; // default 1
    uint8_t host104;
    uint8_t pointFlag;       // default on; as edgeFlag
    uint8_t pointWorldUnits; // as edgeWorldUnits
    uint8_t renderVolume;
    uint8_t pad108[4];
    uint64_t volume_style; // default k3DStyleVolumeNormalBlended
    // Default: each rises evenly from 0.
    uint16_t transferTables[kQelTransferTables][kQelTransferTableSize];
    uint8_t volumeOption; // shade by the gradient; default on
    uint8_t pad32897[3];
    float volumeParameter; // opacity multiplier; default 1
    uint8_t stereoEnabled; // stereo or multi-view output
    uint8_t pad32905[3];
    uint32_t stereoType; // a stereo QelRenderStyle; default k3DStereoRedBlue
    float eyeSeparation; // percent; default 5
    float linesPerInch;  // of a lenticular sheet; default 40
    float convergencePercent;
    int32_t stereoViewIndex; // counted from 1; 0: all views
    float sideBySideGap;     // pixels
    float viewSpreadPercent; // percent; default 100
    float stereoParameter;   // percent that multi-view backgrounds are trimmed by
    uint16_t projection;     // QelProjection
    uint8_t unlitOverride;   // shows the scene as k3DStyleUnlitTexture
    uint8_t unlitMaterials;  // no self-illumination
    uint8_t uvRenderFlag;    // shows texels without smoothing when drawing into a texture
    uint8_t pad32945[7];
};

QEL_RECORD_SIZE(QelRenderSettings, 32952);
QEL_RECORD_OFFSET(QelRenderSettings, render_faces, 0);
QEL_RECORD_OFFSET(QelRenderSettings, face_style, 8);
QEL_RECORD_OFFSET(QelRenderSettings, faceColor, 16);
QEL_RECORD_OFFSET(QelRenderSettings, passParameter, 28);
QEL_RECORD_OFFSET(QelRenderSettings, qualityFactor, 32);
QEL_RECORD_OFFSET(QelRenderSettings, trueReflections, 36);
QEL_RECORD_OFFSET(QelRenderSettings, trueRefractions, 37);
QEL_RECORD_OFFSET(QelRenderSettings, render_shadows, 38);
QEL_RECORD_OFFSET(QelRenderSettings, progressiveInterreflection, 39);
QEL_RECORD_OFFSET(QelRenderSettings, passFlag, 40);
QEL_RECORD_OFFSET(QelRenderSettings, render_edges, 41);
QEL_RECORD_OFFSET(QelRenderSettings, edge_style, 48);
QEL_RECORD_OFFSET(QelRenderSettings, edgeColor, 56);
QEL_RECORD_OFFSET(QelRenderSettings, lineWidth, 68);
QEL_RECORD_OFFSET(QelRenderSettings, creaseAngle, 72);
QEL_RECORD_OFFSET(QelRenderSettings, host76, 76);
QEL_RECORD_OFFSET(QelRenderSettings, edgeFlag, 77);
QEL_RECORD_OFFSET(QelRenderSettings, edgeWorldUnits, 78);
QEL_RECORD_OFFSET(QelRenderSettings, render_points, 79);
QEL_RECORD_OFFSET(QelRenderSettings, point_style, 80);
QEL_RECORD_OFFSET(QelRenderSettings, pointColor, 88);
QEL_RECORD_OFFSET(QelRenderSettings, pointSize, 100);
QEL_RECORD_OFFSET(QelRenderSettings, host104, 104);
QEL_RECORD_OFFSET(QelRenderSettings, pointFlag, 105);
QEL_RECORD_OFFSET(QelRenderSettings, pointWorldUnits, 106);
QEL_RECORD_OFFSET(QelRenderSettings, renderVolume, 107);
QEL_RECORD_OFFSET(QelRenderSettings, volume_style, 112);
QEL_RECORD_OFFSET(QelRenderSettings, transferTables, 120);
QEL_RECORD_OFFSET(QelRenderSettings, volumeOption, 32896);
QEL_RECORD_OFFSET(QelRenderSettings, volumeParameter, 32900);
QEL_RECORD_OFFSET(QelRenderSettings, stereoEnabled, 32904);
QEL_RECORD_OFFSET(QelRenderSettings, stereoType, 32908);
QEL_RECORD_OFFSET(QelRenderSettings, eyeSeparation, 32912);
QEL_RECORD_OFFSET(QelRenderSettings, linesPerInch, 32916);
QEL_RECORD_OFFSET(QelRenderSettings, convergencePercent, 32920);
QEL_RECORD_OFFSET(QelRenderSettings, stereoViewIndex, 32924);
QEL_RECORD_OFFSET(QelRenderSettings, sideBySideGap, 32928);
QEL_RECORD_OFFSET(QelRenderSettings, viewSpreadPercent, 32932);
QEL_RECORD_OFFSET(QelRenderSettings, stereoParameter, 32936);
QEL_RECORD_OFFSET(QelRenderSettings, projection, 32940);
QEL_RECORD_OFFSET(QelRenderSettings, unlitOverride, 32942);
QEL_RECORD_OFFSET(QelRenderSettings, unlitMaterials, 32943);
QEL_RECORD_OFFSET(QelRenderSettings, uvRenderFlag, 32944);
