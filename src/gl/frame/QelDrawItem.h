// One use of a mesh in the display list, as the passes draw it.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "records/QelTypes.h"

struct QelDLNode;
struct QelDisplayList;
struct QelMesh;

struct QelDrawItem {
    const QelMesh* mesh = nullptr;
    const QelDLNode* node = nullptr;
    QelMatrix transform;      // from the mesh to the world
    uint32_t firstFaceID = 0; // scene-wide id of the mesh's first face
    // Place among the nodes whose mesh isn't a ground plane, which is how the geometry store
    // counts. -1 for a ground plane.
    int geometryIndex = -1;
    float shadowOpacity = 1;  // of the shadows that fall on it
    uint32_t renderFlags = 0; // QelDLRenderFlags
    bool isVisible = true;
    bool isVolume = false;
    // The ground, and whatever else shows nothing but shadows: it has a pass of its own, and no
    // part in pictures of face ids.
    bool onlyCatchesShadows = false;
};

// Red, green and blue that name a face of the item in pictures of face ids.
std::array<uint8_t, 3> QelGetFaceColor(const QelDrawItem& item, int face);

// Every geometry node in the order of the display list, hidden ones too, since they take part in
// the numbering of faces. `start` is the root, or the node below which to look.
std::vector<QelDrawItem> QelWalkScene(QelDLNode* start);
