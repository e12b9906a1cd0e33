// What is drawn: the host's records as they are bound now, and what the engine adds to them.
#pragma once

#include <cstdint>
#include <span>

#include "records/QelTypes.h"

struct QelDisplayList;
struct QelLight;
struct QelMesh;
struct QelPrintSettings;
struct QelRenderState;
struct QelScene;
class QelGLInBetweenImages;

// A texture of the engine that materials wear in place of an image of the host, such as one that
// the user is painting on.
struct QelTextureOverride {
    const char* map = nullptr; // QelTextureMatProp::map of the image
    uint32_t texture = 0;      // lies on the texture coordinates as they are
};

struct QelSceneInput {
    QelScene* scene = nullptr;
    const QelDisplayList* displayList = nullptr;
    QelRenderState* state = nullptr;
    const QelPrintSettings* print = nullptr;

    bool printVolumeView = false; // in the room of a 3D printer, which prints flat faces
    bool withoutShadows = false;  // nor mirror images: what lies over a picture that has them
    QelVector3 ambientColor = {0, 0, 0};
    const QelMesh* groundPlane = nullptr;          // null unless it is visible
    std::span<const QelVector4> repairColors = {}; // by the kind of repair; empty: not shown
    std::span<const QelLight* const> lights = {};  // in place of the scene's, for previews
    const QelTextureOverride* textureOverride = nullptr;
    QelGLInBetweenImages* inBetween = nullptr; // for views that the host has no background of
};
