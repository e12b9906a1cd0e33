#include "scene/settings/QelSettingsBlocks.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "scene/settings/QelSettingValues.h"

namespace {

// The contents of a preset; a style of 0 omits that kind.
struct Preset {
    uint64_t faces = 0;
    uint64_t edges = 0;
    uint64_t points = 0;
    uint64_t volume = 0;
    uint16_t projection = QEL_PROJECT_SCREEN;
};

constexpr Preset kPresets[] = {
    /* 0 */ {.faces = k3DStyleSmooth},
    /* 1 */ {.edges = k3DStyleBoundingBox},
    /* 2 */ {.faces = k3DStyleBoundingBox},
    /* 3 */ {.faces = k3DStyleBoundingBox, .edges = k3DStyleBoundingBox},
    /* 4 */ {.points = k3DStyleConstant},
    /* 5 */ {.points = k3DStyleSmooth},
    /* 6 */ {.edges = k3DStyleConstant},
    /* 7 */ {.edges = k3DStyleSmooth},
    /* 8 */ {.faces = k3DStyleSmooth},
    /* 9 */ {.faces = k3DStyleSmooth},
    /* 10 */ {.faces = k3DStyleSmooth, .edges = k3DStyleConstant},
    /* 11 */ {.faces = k3DStyleSmooth, .edges = k3DStyleConstant},
    /* 12 */ {.faces = k3DStyleConstant, .edges = k3DStylePresetEdges},
    /* 13 */ {.faces = k3DStyleSmooth, .edges = k3DStylePresetEdges},
    /* 14 */ {.faces = k3DStyleSmooth, .edges = k3DStylePresetEdges},
    /* 15 */ {.faces = k3DStyleConstant, .edges = k3DStyleConstant},
    /* 16 */ {.points = k3DStyleFlat},
    /* 17 */ {.edges = k3DStyleFlat},
    /* 18 */ {.faces = k3DStyleFlat},
    /* 19 */ {.edges = k3DStyleConstant},
    /* 20 */ {.faces = k3DStereoRedBlue},
    /* 21 */ {.faces = k3DStyleDepth},
    /* 22 */ {.volume = k3DStyleVolumeMIP},
    /* 23 */ {.volume = k3DStyleVolumeAlphaBlended},
    /* 24 */ {.volume = k3DStyleVolumeAlphaBlended},
    /* 25 */ {.volume = k3DStyleAllWhite},
    /* 26 */ {.edges = k3DStyleConstant, .projection = QEL_PROJECT_UV},
    /* 27 */ {.faces = k3DStyleSmooth, .projection = QEL_PROJECT_UV},
    /* 28 */ {.faces = k3DStyleNormals, .projection = QEL_PROJECT_UV},
    /* 29 */ {.faces = k3DStylePresetFaces},
    /* 30 */ {.faces = k3DStyleSmooth},
    /* 31 */ {.faces = k3DStyleUnlitTexture},
    /* 32 */ {.faces = k3DStyleFaceIDs},
    /* 33 */ {.faces = k3DStyleSmooth, .projection = QEL_PROJECT_REVERSE_TEXTURE},
};
constexpr int kPresetCount = std::size(kPresets);
constexpr int kHiddenLinePreset = 19; // also sets the edge pass's two switches

void SwitchOn(uint64_t wanted, uint8_t* drawn, uint64_t* style) {
    if (wanted == 0) return;
    *drawn = 1;
    *style = wanted;
}

// A settings block that is created on first use.
struct ProcessBlock {
    QelRenderSettings settings;
    bool made;

    QelRenderSettings* Get(void (*init)(QelRenderSettings*)) {
        if (!made) init(&settings);
        made = true;
        return &settings;
    }
    void Set(const QelRenderSettings& source) {
        settings = source;
        made = true;
    }
};
ProcessBlock defaultBlock;
ProcessBlock emptyBlock;

bool UsesTransferTables(const QelRenderSettings& settings) {
    return settings.volume_style == k3DStyleVolumeTransferFunction;
}

bool EqualFaces(const QelRenderSettings& a, const QelRenderSettings& b) {
    return a.render_faces == b.render_faces && a.face_style == b.face_style &&
           QelNearlyEqual(a.faceColor, b.faceColor) && a.passParameter == b.passParameter &&
           a.qualityFactor == b.qualityFactor && a.trueReflections == b.trueReflections &&
           a.trueRefractions == b.trueRefractions && a.render_shadows == b.render_shadows &&
           a.progressiveInterreflection == b.progressiveInterreflection && a.passFlag == b.passFlag;
}

bool EqualEdges(const QelRenderSettings& a, const QelRenderSettings& b) {
    return a.render_edges == b.render_edges && a.edge_style == b.edge_style &&
           QelNearlyEqual(a.edgeColor, b.edgeColor) && QelNearlyEqual(a.lineWidth, b.lineWidth) &&
           QelNearlyEqual(a.creaseAngle, b.creaseAngle) && a.host76 == b.host76 &&
           a.edgeFlag == b.edgeFlag && a.edgeWorldUnits == b.edgeWorldUnits;
}

bool EqualPoints(const QelRenderSettings& a, const QelRenderSettings& b) {
    return a.render_points == b.render_points && a.point_style == b.point_style &&
           QelNearlyEqual(a.pointColor, b.pointColor) && QelNearlyEqual(a.pointSize, b.pointSize) &&
           a.host104 == b.host104 && a.pointFlag == b.pointFlag &&
           a.pointWorldUnits == b.pointWorldUnits;
}

bool EqualVolume(const QelRenderSettings& a, const QelRenderSettings& b) {
    if (a.renderVolume != b.renderVolume || a.volume_style != b.volume_style ||
        a.volumeOption != b.volumeOption || !QelNearlyEqual(a.volumeParameter, b.volumeParameter))
        return false;
    return !UsesTransferTables(a) ||
           std::memcmp(a.transferTables, b.transferTables, sizeof a.transferTables) == 0;
}

bool EqualStereo(const QelRenderSettings& a, const QelRenderSettings& b) {
    return a.stereoEnabled == b.stereoEnabled && a.stereoType == b.stereoType &&
           QelNearlyEqual(a.eyeSeparation, b.eyeSeparation) &&
           QelNearlyEqual(a.linesPerInch, b.linesPerInch) &&
           QelNearlyEqual(a.convergencePercent, b.convergencePercent) &&
           a.stereoViewIndex == b.stereoViewIndex &&
           QelNearlyEqual(a.viewSpreadPercent, b.viewSpreadPercent) &&
           QelNearlyEqual(a.stereoParameter, b.stereoParameter) &&
           QelNearlyEqual(a.sideBySideGap, b.sideBySideGap);
}

constexpr float QelRenderSettings::*kBlendedValues[] = {
    &QelRenderSettings::lineWidth,          &QelRenderSettings::creaseAngle,
    &QelRenderSettings::pointSize,          &QelRenderSettings::volumeParameter,
    &QelRenderSettings::eyeSeparation,      &QelRenderSettings::linesPerInch,
    &QelRenderSettings::convergencePercent, &QelRenderSettings::viewSpreadPercent,
    &QelRenderSettings::stereoParameter,    &QelRenderSettings::sideBySideGap,
};
constexpr QelVector3 QelRenderSettings::*kBlendedColors[] = {
    &QelRenderSettings::faceColor,
    &QelRenderSettings::edgeColor,
    &QelRenderSettings::pointColor,
};

struct StyleName {
    uint64_t style;
    const char* name;
};
constexpr StyleName kStyleNames[] = {
    {k3DStyleFlat, "k3DStyleFlat"},
    {k3DStyleSmooth, "k3DStyleSmooth"},
    {k3DStyleBoundingBox, "k3DStyleBoundingBox"},
    {k3DStyleRayTraced, "k3DStyleRaytraced"},
    {k3DStyleUnlitTexture, "k3DStyleUnlitTexture"},
    {k3DStyleFaceIDs, "k3DStyleFaceIDs"},
    {k3DStyleDepth, "k3DStyleDepth"},
    {k3DStyleNormals, "k3DStyleNormals"},
    {k3DStylePaintMask, "k3DStylePaintMask"},
    {k3DProjectScreenCoords, "k3DProjectScreenCoords"},
    {k3DRenderMaterialPreview, "k3DRenderMaterialPreview"},
    {k3DStyleSketched, "k3DStyleSketched"},
    {k3DStyleVolumeFromSurface, "k3DStyleVolumeFromSurface"},
};

} // namespace

void QelInitRenderSettings(QelRenderSettings* settings) {
    *settings = {};
    settings->render_faces = 1;
    settings->face_style = k3DStyleSmooth;
    settings->faceColor = {1, 1, 1};
    settings->qualityFactor = 1;
    settings->trueReflections = 1;
    settings->trueRefractions = 1;
    settings->render_shadows = 1;
    settings->progressiveInterreflection = 1;

    settings->edge_style = k3DStyleConstant;
    settings->lineWidth = 1;
    settings->edgeFlag = 1;

    settings->point_style = k3DStyleConstant;
    settings->pointSize = 1;
    settings->pointFlag = 1;

    settings->volume_style = k3DStyleVolumeNormalBlended;
    settings->volumeOption = 1;
    settings->volumeParameter = 1;
    for (auto& table : settings->transferTables)
        for (int i = 0; i < kQelTransferTableSize; ++i)
            table[i] = static_cast<uint16_t>(i * 32767 / kQelTransferTableSize);

    settings->stereoType = k3DStereoRedBlue;
    settings->eyeSeparation = 5;
    settings->linesPerInch = 40;
    settings->viewSpreadPercent = 100;
}

void QelInitRenderSettingsNoFaces(QelRenderSettings* settings) {
    QelInitRenderSettings(settings);
    settings->render_faces = 0;
}

void QelInitRenderSettingsForMode(int mode, QelRenderSettings* settings) {
    QelInitRenderSettingsNoFaces(settings);
    if (mode < 0 || mode >= kPresetCount) return;

    const Preset& preset = kPresets[mode];
    SwitchOn(preset.faces, &settings->render_faces, &settings->face_style);
    SwitchOn(preset.edges, &settings->render_edges, &settings->edge_style);
    SwitchOn(preset.points, &settings->render_points, &settings->point_style);
    SwitchOn(preset.volume, &settings->renderVolume, &settings->volume_style);
    settings->projection = preset.projection;
    if (mode == kHiddenLinePreset) settings->host76 = settings->edgeFlag = 1;
}

QelRenderSettings* QelGetDefaultRenderSettings() { return defaultBlock.Get(QelInitRenderSettings); }

QelRenderSettings* QelGetEmptyRenderSettings() {
    return emptyBlock.Get(QelInitRenderSettingsNoFaces);
}

void QelSetDefaultRenderSettings(const QelRenderSettings& settings) { defaultBlock.Set(settings); }

void QelSetEmptyRenderSettings(const QelRenderSettings& settings) { emptyBlock.Set(settings); }

bool QelRenderSettingsEqual(const QelRenderSettings& a, const QelRenderSettings& b) {
    return EqualFaces(a, b) && EqualEdges(a, b) && EqualPoints(a, b) && EqualVolume(a, b) &&
           EqualStereo(a, b);
}

bool QelRenderSettingsHaveSameLines(const QelRenderSettings& a, const QelRenderSettings& b) {
    return (EqualEdges(a, b) || (!a.render_edges && !b.render_edges)) &&
           (EqualPoints(a, b) || (!a.render_points && !b.render_points));
}

QelRenderSettings QelInterpolateRenderSettings(const QelRenderSettings& a,
                                               const QelRenderSettings& b, double t) {
    QelRenderSettings blended = a;
    for (const auto value : kBlendedValues)
        blended.*value = QelBlend(a.*value, b.*value, t);
    for (const auto color : kBlendedColors)
        blended.*color = QelBlend(a.*color, b.*color, t);
    blended.stereoViewIndex =
        static_cast<int32_t>(QelLerpDouble(a.stereoViewIndex, b.stereoViewIndex, t));

    if (!UsesTransferTables(a) || !UsesTransferTables(b)) return blended;
    for (int table = 0; table < kQelTransferTables; ++table)
        for (int i = 0; i < kQelTransferTableSize; ++i)
            blended.transferTables[table][i] = static_cast<uint16_t>(static_cast<int>(
                QelLerpDouble(a.transferTables[table][i], b.transferTables[table][i], t)));
    return blended;
}

std::string QelGetRenderStyleName(uint64_t style) {
    const auto found = std::find_if(std::begin(kStyleNames), std::end(kStyleNames),
                                    [&](const StyleName& entry) { return entry.style == style; });
    if (found != std::end(kStyleNames)) return found->name;
    char unknown[40];
    std::snprintf(unknown, sizeof unknown, "k3DStyleUnknown - 0x%X", static_cast<uint32_t>(style));
    return unknown;
}

void QelRenderSettingsClampQualityFactor(QelRenderSettings* settings) {
    settings->qualityFactor = std::min(settings->qualityFactor, 5u);
}
