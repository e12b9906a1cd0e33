// Identifies a control. The meaning of an id depends on the widget that is shown, so some ids have
// several names.
#pragma once

#include "records/QelTypes.h"

enum QelOnCanvasControlID : uint32_t {
    kQelNoControl = 0,

    // The axis widget
    kQelScaleUniformly = 1,
    kQelTranslateX = 2,
    kQelRotateX = 3,
    kQelScaleX = 4,
    kQelTranslateY = 5,
    kQelRotateY = 6,
    kQelScaleY = 7,
    kQelTranslateZ = 8,
    kQelRotateZ = 9,
    kQelScaleZ = 10, // 11 to 22 are further translation handles

    // A selected spot light: its cones, and their outlines on a plane
    kQelSpotFalloff = 1,
    kQelSpotInnerAttenuation = 3,
    kQelSpotOuterAttenuation = 4,
    kQelSpotHotspot = 5,
    kQelSpotOutline = 6,
    kQelSpotCentre = 8,
    kQelSpotLongAxis = 9,
    kQelSpotShortAxis = 10,
    kQelSpotHotspotOutline = 11,
    kQelSpotSkirt = 12,

    // A selected point light: its circles on a plane
    kQelPointOuterCircle = 13,
    kQelPointInnerCircle = 14,
    kQelPointCentre = 15,

    // The cage round a selected mesh
    kQelCageFace = 18,
    kQelCageEdge = 19,
    kQelCageRotation = 20,

    kQelDrevaneHandle = 22, // of the extrusion panel, or of the flat cage that goes with it
    kQelLightIcon = 23,
    kQelCanvasDrag = 24, // anywhere: turns the selected infinite or image-based light
    kQelIntensityRing = 25,

    // The model of the image-based light
    kQelImageBasedSphere = 28,
    kQelTranslucentPartFirst = 29,
    kQelTranslucentPartLast = 31,
};
