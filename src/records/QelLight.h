// A light of the host's scene, a link of the scene's light list.
#pragma once

#include "records/engine/QelExtensionBlock.h"

enum QelLightType : uint32_t {
    kQelLightSpot = 1,
    kQelLightPoint = 2,
    kQelLightInfinite = 3,
    kQelLightNew = 4, // the host hasn't chosen a type yet
    kQelLightImageBased = 5,
};

struct QelLight {
    char name[256];
    QelLight* next;
    uint32_t type;       // QelLightType
    QelVector3 position; // for the host: the matrix of its node places and aims a light
    QelVector3 target;   // what spot and infinite lights aim at; as position
    QelVector3 color;
    float hotspot; // inner angle of a spot light's cone, degrees
    float falloff; // outer angle, degrees
    int32_t isOn;  // shadow switch: non-zero casts shadows
    uint8_t attenuationOn;
    uint8_t pad317[3];
    int32_t hostAttenuation[4]; // the host's; cleared with the attenuation
    float attenuationOuter;     // radius where the light ends
    float attenuationInner;     // radius where it begins to fade
    float intensity;
    uint8_t castShadows; // eye-space flag: position and target are relative to the camera
    uint8_t specularOn;  // the light is on
    uint8_t pad350[2];
    float softness; // of the shadows
    uint8_t pad356[4];
    QelExtensionBlock* extension; // owned, may be null
    char id[37];                  // compared over 36 characters
    uint8_t pad405[3];
    QelMatrix transform; // light to world, as the matrix of its node, which is the one that counts
    uint8_t spotExponentOn;
    uint8_t pad473[3];
    float spotExponent;
    uint8_t host480[36];
    uint8_t pad516[4];
};

QEL_RECORD_SIZE(QelLight, 520);
QEL_RECORD_OFFSET(QelLight, name, 0);
QEL_RECORD_OFFSET(QelLight, next, 256);
QEL_RECORD_OFFSET(QelLight, type, 264);
QEL_RECORD_OFFSET(QelLight, position, 268);
QEL_RECORD_OFFSET(QelLight, target, 280);
QEL_RECORD_OFFSET(QelLight, color, 292);
QEL_RECORD_OFFSET(QelLight, hotspot, 304);
QEL_RECORD_OFFSET(QelLight, falloff, 308);
QEL_RECORD_OFFSET(QelLight, isOn, 312);
QEL_RECORD_OFFSET(QelLight, attenuationOn, 316);
QEL_RECORD_OFFSET(QelLight, hostAttenuation, 320);
QEL_RECORD_OFFSET(QelLight, attenuationOuter, 336);
QEL_RECORD_OFFSET(QelLight, attenuationInner, 340);
QEL_RECORD_OFFSET(QelLight, intensity, 344);
QEL_RECORD_OFFSET(QelLight, castShadows, 348);
QEL_RECORD_OFFSET(QelLight, specularOn, 349);
QEL_RECORD_OFFSET(QelLight, softness, 352);
QEL_RECORD_OFFSET(QelLight, extension, 360);
QEL_RECORD_OFFSET(QelLight, id, 368);
QEL_RECORD_OFFSET(QelLight, transform, 408);
QEL_RECORD_OFFSET(QelLight, spotExponentOn, 472);
QEL_RECORD_OFFSET(QelLight, spotExponent, 476);
QEL_RECORD_OFFSET(QelLight, host480, 480);
