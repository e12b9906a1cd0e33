// How the controls look: colours, and sizes in the pixels that controls are designed in. The host
// may serve a file, "oncanvascontrols.xml", with any part of it; what it leaves out keeps the
// values here.
//
// A second colour for a part under the pointer is called selected, highlighted or hovered.
#pragma once

#include <vector>

#include "math/float4.h"
#include "records/QelLight.h"

class TiXmlDocument;

struct QelSpotLightColorTable {
    float4 centerLine = {1, 1, 1, 1};
    float4 falloffSide = {1, 1, 1, 1};
    float4 falloffPoint = {1, 1, 0, 1};
    float4 hotspotSide = {1, 1, 1, 1};
    float4 hotspotPoint = {1, 1, 0, 1};
    float4 innerCoil = {0, 1, 0, 1}; // where the light begins to fade
    float4 outerCoil = {0, 1, 1, 1}; // where it ends
    float4 noAttenuationCoil = {1, 0, 0, 1};
    float4 sourceCoil = {0, 1, 0, 1};
    float4 falloffSideSelected = {0, 0, 1, 1};
    float4 hotspotSideSelected = {0, 0, 1, 1};
    float4 coilSelected = {0, 0, 1, 0.15f};
    float4 pointSelected = {1, 1, 1, 1};

    // The outline of the cone on a plane
    float4 outline = {0, 1, 0, 1};
    float4 hotspotOutline = {0, 0, 1, 1};
    float4 outlineCenter = {1, 0, 0, 1};
    float4 longAxis = {0, 0, 1, 1};
    float4 shortAxis = {0, 1, 0, 1};
    float4 skirt = {0, 1, 0, 0.4f};

    float unselectedConeSize = 30;
};

struct QelAxisWidgetColorTable {
    float4 selected = {1, 1, 0, 1};
    float4 coils[3] = {{1, 1, 0, 1}, {1, 1, 0, 1}, {1, 1, 0, 1}}; // x, y, z
    float4 sectors[3] = {{0, 0, 1, 1}, {0, 0, 1, 1}, {0, 0, 1, 1}};
    float size = 400;
    float highlightScaling = 1.06f;
};

struct QelPointLightColorTable {
    float4 selected = {1, 1, 0, 1};
    float4 sphere = {1, 1, 0, 1};
    float sphereRadius = 25;
    float4 coils[3] = {{0.8f, 0.8f, 0.8f, 1}, {0.8f, 0.8f, 0.8f, 1}, {0.8f, 0.8f, 0.8f, 1}};
    float4 pointSelected = {1, 1, 0, 1};

    // The circles in which its range cuts a plane
    float4 outerCircle = {0, 0, 1, 1};
    float4 innerCircle = {0, 0, 1, 1};
    float4 center = {0.8f, 0.2f, 0, 1};
    float4 outerPoint = {0, 0.8f, 0.2f, 1};
    float4 innerPoint = {0, 0.2f, 0.8f, 1};
};

struct GroundPlaneWidgetColorScheme {
    float4 axes[3] = {{1, 0, 0, 1}, {0, 1, 0, 1}, {0, 0, 1, 1}};
    float4 colorFactor = {1, 1, 1, 1};
    // How much one sees of lights behind the scene: red, green and blue of the small cones of spot
    // lights, and alpha of all others.
    float4 hiddenLinesFactor = {0.1f, 0.1f, 0.1f, 0.2f};
    float4 buildVolume = {1, 1, 1, 1};
    float lineWidth = 1;
    float axisWidth = 3;
    float gridSpacingFactor = 1;
    float farOpacity = 0.07f;
    std::vector<QelLight> printPreviewLights;
};

struct MeshCageWidgetColorScheme {
    float4 band = {1, 0, 0, 1}; // inside a face, along its edges
    float4 bandHighlighted = {0.8f, 0.8f, 0.8f, 1};
    float4 edge = {1, 1, 0, 1};
    float4 edgeHighlighted = {0.8f, 0.8f, 0, 1};
    float4 face = {0, 0, 0.8f, 0.05f};
    float4 faceHighlighted = {0, 0, 0.8f, 0.3f};
    float4 tile = {0, 1, 0, 0.3f}; // of the flat cage
    float4 tileHighlighted = {0, 1, 0, 0.9f};
    float4 cornerTile = {0, 0, 0.4f, 0.6f};
    float4 cornerTileHighlighted = {0, 0, 0.4f, 0.95f};
    float4 inactive = {0.2f, 0.2f, 0.2f, 1};
};

struct InfiniteLightWidgetColorScheme {
    float4 line = {0.7f, 0, 0, 1};
    float4 icon = {0.5f, 0, 0, 1};
    float4 iconHovered = {0.9f, 0, 0, 1};
    float4 outline = {0, 1, 0, 1};
    float iconSize = 45;
    float iconPercentage = 1; // of the smaller side of the view
    float outlineThickness = 5;
    bool contrastOutline = false;
    bool outlineForHover = true;
    bool iconInLightColor = true;
    bool percentageForIconSize = false;
};

struct ImageBasedLightWidgetColorScheme {
    float backgroundOpacity = 0.7f;
};

struct MaterialOverlayColorScheme {
    float4 selected = {0, 0, 0, 0};
    float4 unselected = {1, 1, 1, 0.3f};
    float4 hovered = {1, 1, 1, 0.3f};
};

// How a face was repaired, by the kind of repair.
struct MeshRepairTypeColorScheme {
    float4 original = {1, 0, 0, 0.5f};
    float4 implicit = {0, 1, 0, 0.5f};
    float4 geometryRepair = {0, 0, 1, 0.5f};
    float4 holeFill = {1, 1, 1, 0.5f};
    float4 thinShell = {0, 1, 1, 0.5f};
    float4 minWallThickness = {1, 0, 1, 0.5f};
};

// The usual colour of a part and the one under the pointer.
struct QelColorPair {
    float4 usual, hovered;
};

struct LightIntensityRingStyleSheet {
    float size = 120;
    float rotatorSize = 15;
    float zeroTickLength = 5;
    float outerDiameter = 96;
    float innerDiameter = 77;
    float outlineModeOpacity = 1;
    QelColorPair edge = {{0, 0, 0, 0.4f}, {0, 0, 0, 1}};
    QelColorPair background = {{0, 0, 0, 0.4f}, {0, 0, 0, 1}};
    QelColorPair positive = {{1, 1, 1, 0.4f}, {1, 1, 1, 1}};
    QelColorPair negative = {{1, 1, 1, 0.4f}, {1, 1, 1, 1}};
};

// The panel of an extrusion. Places are in its own units, 180 on each side.
struct DrevaneControlStyleSheet {
    struct Ring {
        QelVector3 center;
        float outerDiameter = 96;
        float innerDiameter = 77;
        QelColorPair full, degrees, outline, rotatorOutline;
    };
    struct Icon {
        QelVector3 position;
        float size;
        QelColorPair fill, outline, base;
    };

    DrevaneControlStyleSheet();

    float size = 256;
    float4 wash = {1, 1, 1, 0.15f};
    Ring twist, bevelRing, inflateRing;
    Icon bend, shear, taper, bevel, inflate; // shear has a place only: it looks like bend
    QelColorPair extrudeArrow, extrudeOutline, extrudeBackground;
    float extrudeArrowSize = 22;
    float taperInnerScale = 0.55f;
    float rotatorSize = 15;
    float zeroTickLength = 5;
    QelVector3 arrowStrokeOffset = {1, 1, 0};
    float inactiveOpacity = 0.25f;
    bool fadeWash = true;
};

struct QelControlStyles {
    QelSpotLightColorTable spotLight;
    QelAxisWidgetColorTable axisWidget;
    QelPointLightColorTable pointLight;
    GroundPlaneWidgetColorScheme groundPlane;
    MeshCageWidgetColorScheme meshCage;
    InfiniteLightWidgetColorScheme infiniteLight;
    ImageBasedLightWidgetColorScheme imageBasedLight;
    MaterialOverlayColorScheme materialOverlay;
    LightIntensityRingStyleSheet intensityRing;
    DrevaneControlStyleSheet drevane;
    MeshRepairTypeColorScheme meshRepair;
};

// Null: there is no file.
QelControlStyles QelReadControlStyles(const TiXmlDocument* file);

// The same as a file, without the lights.
TiXmlDocument QelWriteControlStyles(const QelControlStyles& styles); // for clients
