// The root of the host's 3D scene. The host owns it; the engine works on it in place.
//
// Lights, cameras, meshes and animation nodes are linked lists: each record starts with its name
// and has `next` at byte 256. Materials are in an array.
// Fields named host... belong to the host; the engine only initialises them.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/QelCamera.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "records/QelMaterialList.h"
#include "records/QelMesh.h"
#include "records/animation/QelAnimation.h"

enum QelUpAxis : uint32_t { kQelYUp = 0, kQelZUp = 1 };

// Four lists of host records that are released with the scene.
struct QelSceneAuxiliaryLists {
    struct Entry {
        void* host0;
        QelMeshNameNode* list; // of the records the engine knows no more than name and link
    };
    Entry entry[4];
};

struct QelScene {
    QelLight* lightList;
    QelCamera* cameraList;
    QelMesh* meshList;
    QelMaterialList matPropList;
    QelAnimation* animationList;
    QelVector3 ambientColor; // the scene's ambient light is the sum of this and the one below
    float host68;
    char host72[256];
    uint8_t host328[8];
    float host336;
    QelVector3 extraAmbientColor;
    char sceneName[256];
    QelBoundingBox9 globalBoundingBox;      // of all meshes; what lies outside may be cut off
    uint32_t totalFaceCount;                // of all meshes
    void* host648;                          // owned by the scene
    QelSceneAuxiliaryLists* auxiliaryLists; // owned, may be null
    uint8_t host664;
    uint8_t tiledRender; // the document is rendered in tiles
    uint8_t host666[2];
    uint8_t host668;
    uint8_t pad669[3];
    uint32_t upAxis; // QelUpAxis
    uint8_t host676;
    uint8_t pad677[3];
    uint8_t host680[8];
    char host688[256];
};

QEL_RECORD_SIZE(QelSceneAuxiliaryLists, 64);
QEL_RECORD_OFFSET(QelSceneAuxiliaryLists, entry[3].list, 56);
QEL_RECORD_SIZE(QelScene, 944);
QEL_RECORD_OFFSET(QelScene, lightList, 0);
QEL_RECORD_OFFSET(QelScene, cameraList, 8);
QEL_RECORD_OFFSET(QelScene, meshList, 16);
QEL_RECORD_OFFSET(QelScene, matPropList, 24);
QEL_RECORD_OFFSET(QelScene, animationList, 48);
QEL_RECORD_OFFSET(QelScene, ambientColor, 56);
QEL_RECORD_OFFSET(QelScene, host68, 68);
QEL_RECORD_OFFSET(QelScene, host72, 72);
QEL_RECORD_OFFSET(QelScene, host328, 328);
QEL_RECORD_OFFSET(QelScene, host336, 336);
QEL_RECORD_OFFSET(QelScene, extraAmbientColor, 340);
QEL_RECORD_OFFSET(QelScene, sceneName, 352);
QEL_RECORD_OFFSET(QelScene, globalBoundingBox, 608);
QEL_RECORD_OFFSET(QelScene, totalFaceCount, 644);
QEL_RECORD_OFFSET(QelScene, host648, 648);
QEL_RECORD_OFFSET(QelScene, auxiliaryLists, 656);
QEL_RECORD_OFFSET(QelScene, host664, 664);
QEL_RECORD_OFFSET(QelScene, tiledRender, 665);
QEL_RECORD_OFFSET(QelScene, host668, 668);
QEL_RECORD_OFFSET(QelScene, upAxis, 672);
QEL_RECORD_OFFSET(QelScene, host676, 676);
QEL_RECORD_OFFSET(QelScene, host680, 680);
QEL_RECORD_OFFSET(QelScene, host688, 688);
