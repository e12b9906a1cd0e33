// What is drawn: the host's records as they are bound now, and what the engine adds to them.
#pragma once

#include <span>

#include "records/QelTypes.h"

struct QelDisplayList;
struct QelLight;
struct QelMesh;
struct QelPrintSettings;
struct QelRenderState;
struct QelScene;
class QelGLInBetweenImages;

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
    QelGLInBetweenImages* inBetween = nullptr;     // for views that the host has no background of
};
