// How faces, edges, points or a volume are drawn, and the kinds of stereo output: one bit each.
#pragma once

#include <cstdint>

enum QelRenderStyle : uint64_t {
    k3DStyleConstant = 0x1, // unlit colour
    k3DStyleFlat = 0x2,
    k3DStyleSmooth = 0x4,
    k3DStyleBoundingBox = 0x8,
    k3DStyleRayTraced = 0x10,
    k3DStyleUnlitTexture = 0x20,
    // For picking. Each pixel holds the number of its face, blue being the lowest byte and red the
    // highest; where alpha is 0 there is none. The faces of all meshes are counted from 0, in the
    // order of the display list level by level. Controls have their keys instead.
    k3DStyleFaceIDs = 0x40,
    k3DStyleDepth = 0x80,
    k3DStyleNormals = 0x100,
    k3DStyleVolumeMIP = 0x200, // maximum intensity projection
    k3DStyleVolumeAlphaBlended = 0x400,
    k3DStyleUnlitLines = 0x800,   // edges and points only
    k3DStylePresetEdges = 0x1000, // edge style of some presets
    k3DStyleCartoon = 0x2000,
    k3DStereoRedBlue = 0x4000,
    k3DStereoVerticalInterlaced = 0x8000, // lenticular
    k3DStereoHorizontalInterlaced = 0x10000,
    k3DStyleAllWhite = 0x20000,
    k3DStylePresetFaces = 0x40000, // face style of one preset
    k3DStyleDepthNoColor = 0x80000,
    k3DStyleVolumeTransferFunction = 0x100000,
    k3DStyleVolumeNormalBlended = 0x200000,
    k3DStylePaintMask = 0x400000,
    k3DProjectScreenCoords = 0x800000, // no image: answers where points lie on the screen
    k3DRenderMaterialPreview = 0x1000000,
    k3DStyleGeometryPreview = 0x2000000,
    k3DStyleRaytraceOverlay = 0x4000000, // the OpenGL part over a ray-traced image
    k3DStereoSideBySideParallel = 0x8000000,
    k3DStereoSideBySideCrossEyed = 0x10000000,
    k3DStereoSideBySideMirrorSplit = 0x20000000,
    k3DStereoAlioscopy = 0x40000000, // eight views
    k3DDiffuseLightingOnly = 0x80000000,
    k3DStyleSketched = 0x100000000,
    k3DStyleVolumeFromSurface = 0x200000000,
    k3DStyleVolumeShaded = 0x400000000,
};
