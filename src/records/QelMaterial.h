// A surface material. Host and engine share it in place, and either side may free it.
// Fields named host... belong to the host; the engine keeps, copies and compares them.
#pragma once

#include "records/QelMapType.h"
#include "records/QelTextureMatProp.h"
#include "records/engine/QelExtensionBlock.h"
#include "records/engine/QelMaterialUVBounds.h"

struct QelMaterial {
    char name[256];
    QelVector3 ambient; // multiplied by the scene's ambient light
    QelVector3 diffuse;
    QelVector3 specular;
    QelVector3 emissive;
    float shininess;    // slider 0..1; the specular exponent is 2^(1 + 8 * shininess)
    float roughness;    // 0..1
    float transparency; // 0 opaque .. 1 clear
    float reflection;   // 0..1; of the ground plane's material: how much the plane catches
    int32_t hostInt1;
    int32_t hostInt2;
    QelTextureMatProp maps[kMax3DMapTypes]; // indexed by QelMapType
    uint8_t twoSided;                       // 0: back faces may be culled, also those inside a cut
    uint8_t hostFlag1;
    uint8_t hostFlag2;
    uint8_t pad93643;
    float hostFloat1;
    int32_t hostInt3;
    float ior;                    // index of refraction
    QelExtensionBlock* extension; // owned, may be null
    char id[36];                  // fills all 36 characters: there may be no terminator
    int32_t host93700;
    QelMaterialUVBounds uvBounds[kMax3DMapTypes];
    int32_t hostInt4;
    float leParams[4]; // lighting effects, sliders: ambient percentage, then three from -100 up
    uint8_t isGroundPlaneMaterial; // it also carries the scene's environment and light maps
    uint8_t noSelectionHighlight;  // when selected: no highlight on any selected material
    uint8_t pad94366[2];
};

QEL_RECORD_SIZE(QelMaterial, 94368);
QEL_RECORD_OFFSET(QelMaterial, name, 0);
QEL_RECORD_OFFSET(QelMaterial, ambient, 256);
QEL_RECORD_OFFSET(QelMaterial, diffuse, 268);
QEL_RECORD_OFFSET(QelMaterial, specular, 280);
QEL_RECORD_OFFSET(QelMaterial, emissive, 292);
QEL_RECORD_OFFSET(QelMaterial, shininess, 304);
QEL_RECORD_OFFSET(QelMaterial, roughness, 308);
QEL_RECORD_OFFSET(QelMaterial, transparency, 312);
QEL_RECORD_OFFSET(QelMaterial, reflection, 316);
QEL_RECORD_OFFSET(QelMaterial, hostInt1, 320);
QEL_RECORD_OFFSET(QelMaterial, hostInt2, 324);
QEL_RECORD_OFFSET(QelMaterial, maps, 328);
QEL_RECORD_OFFSET(QelMaterial, twoSided, 93640);
QEL_RECORD_OFFSET(QelMaterial, hostFlag1, 93641);
QEL_RECORD_OFFSET(QelMaterial, hostFlag2, 93642);
QEL_RECORD_OFFSET(QelMaterial, hostFloat1, 93644);
QEL_RECORD_OFFSET(QelMaterial, hostInt3, 93648);
QEL_RECORD_OFFSET(QelMaterial, ior, 93652);
QEL_RECORD_OFFSET(QelMaterial, extension, 93656);
QEL_RECORD_OFFSET(QelMaterial, id, 93664);
QEL_RECORD_OFFSET(QelMaterial, uvBounds, 93704);
QEL_RECORD_OFFSET(QelMaterial, hostInt4, 94344);
QEL_RECORD_OFFSET(QelMaterial, leParams, 94348);
QEL_RECORD_OFFSET(QelMaterial, isGroundPlaneMaterial, 94364);
QEL_RECORD_OFFSET(QelMaterial, noSelectionHighlight, 94365);
