// A bone of a skinned mesh and the positions that follow it.
#pragma once

#include "records/QelTypes.h"

struct QelMeshBoneWeight {
    int32_t position; // index into QelMesh::vertex
    float weight;
};

struct QelMeshBone {
    char name[256];
    int32_t weightCount;
    uint8_t pad260[4];
    QelMeshBoneWeight* weights; // owned
    QelMatrix hostMatrix1;      // the host's
    QelMatrix hostMatrix2;
};

QEL_RECORD_SIZE(QelMeshBoneWeight, 8);
QEL_RECORD_OFFSET(QelMeshBoneWeight, position, 0);
QEL_RECORD_OFFSET(QelMeshBoneWeight, weight, 4);
QEL_RECORD_SIZE(QelMeshBone, 400);
QEL_RECORD_OFFSET(QelMeshBone, name, 0);
QEL_RECORD_OFFSET(QelMeshBone, weightCount, 256);
QEL_RECORD_OFFSET(QelMeshBone, weights, 264);
QEL_RECORD_OFFSET(QelMeshBone, hostMatrix1, 272);
QEL_RECORD_OFFSET(QelMeshBone, hostMatrix2, 336);
