// A link in the list of bone names of a mesh.
#pragma once

#include "records/QelTypes.h"

struct QelMeshNameNode {
    char name[256];
    QelMeshNameNode* next;
};

QEL_RECORD_SIZE(QelMeshNameNode, 264);
QEL_RECORD_OFFSET(QelMeshNameNode, name, 0);
QEL_RECORD_OFFSET(QelMeshNameNode, next, 256);
