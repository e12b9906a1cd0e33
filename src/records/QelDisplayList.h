// The host's render tree of one 3D layer: nodes that place meshes, lights and cameras in scene
// space and override settings of the mesh records. The host builds, links and frees it; the engine
// reads it in place. Fields named host... belong to the host.
#pragma once

#include "records/QelMaterialList.h"

struct QelMesh;
struct QelLight;
struct QelCamera;

// Values of QelDLNode::nodetype. Nodes of any other type only have children.
enum QelDLNodeType : uint32_t {
    QelDLGroupNode = 2,
    QelDLGeometryNode = 3,
    QelDLLightNode = 4,
    QelDLCameraNode = 5,
};

// The bits that QelDLGetNodeRenderFlags returns.
enum QelDLRenderFlags : uint32_t {
    QEL_DL_HIDDEN = 1, // stands alone
    QEL_DL_CASTS_SHADOWS = 2,
    QEL_DL_RECEIVES_SHADOWS = 4,
    QEL_DL_CATCHES_SHADOWS = 8,        // invisible, but shows the shadows that fall on it
    QEL_DL_CATCHER_CASTS_SHADOWS = 16, // invisible, and only casts
};

// The kinds of QelDLVisibility::kind.
enum QelDLVisibilityKind : uint32_t {
    QelDLNodeVisibility = 1,
    QelDLFaceVisibility = 2,
};

struct QelDLVisibility {
    uint32_t kind;
    uint8_t visible; // node visibility: 0 hides the node
    uint8_t pad5[3];
    // Face visibility: bit i % 8 of byte i / 8 belongs to face i of the node's mesh. Despite the
    // name a set bit SHOWS the face, like the face flag 0x40.
    const uint8_t* hiddenFaces;
};

QEL_RECORD_SIZE(QelDLVisibility, 16);
QEL_RECORD_OFFSET(QelDLVisibility, kind, 0);
QEL_RECORD_OFFSET(QelDLVisibility, visible, 4);
QEL_RECORD_OFFSET(QelDLVisibility, hiddenFaces, 8);

// Overrides the mesh's fields of the same names.
struct QelDLShadowSettings {
    uint8_t receiveShadows;
    uint8_t castShadows;
    uint8_t shadowCatcher; // the node is invisible and only catches or casts shadows
    uint8_t pad3;
    float opacity;
};

QEL_RECORD_SIZE(QelDLShadowSettings, 8);
QEL_RECORD_OFFSET(QelDLShadowSettings, receiveShadows, 0);
QEL_RECORD_OFFSET(QelDLShadowSettings, castShadows, 1);
QEL_RECORD_OFFSET(QelDLShadowSettings, shadowCatcher, 2);
QEL_RECORD_OFFSET(QelDLShadowSettings, opacity, 4);

// The host's record may be longer. Both pointers may be null.
struct QelDLOverrides {
    uint8_t host0[16];
    QelDLVisibility* visibility;
    uint8_t host24[8];
    QelDLShadowSettings* shadowSettings;
};

QEL_RECORD_OFFSET(QelDLOverrides, visibility, 16);
QEL_RECORD_OFFSET(QelDLOverrides, shadowSettings, 32);

// The pose of a skinned mesh. The host's record may be longer.
struct QelDLBoneInformation {
    QelMatrix* boneMatrices; // one per bone, in the order of the mesh's bones
};

struct QelDLNode {
    uint32_t nodetype;
    uint8_t pad4[4];
    double timestamp; // changes with the node; only compared for equality
    union {           // by nodetype; not read for other kinds
        void* data;
        QelMesh* mesh;
        QelLight* light;
        QelCamera* camera;
    };
    // From the node's space to scene space; ancestors are already in it. Turns and moves a mesh,
    // and aims a light, which shines along its -z axis.
    QelMatrix matrix;
    QelDLBoneInformation* boneInformation; // null unless the mesh is skinned
    QelDLOverrides* overrides;             // may be null
    uint8_t host104[40];
    QelDLNode* firstChild;
    QelDLNode* nextSibling;
};

QEL_RECORD_SIZE(QelDLNode, 160);
QEL_RECORD_OFFSET(QelDLNode, nodetype, 0);
QEL_RECORD_OFFSET(QelDLNode, timestamp, 8);
QEL_RECORD_OFFSET(QelDLNode, data, 16);
QEL_RECORD_OFFSET(QelDLNode, matrix, 24);
QEL_RECORD_OFFSET(QelDLNode, boneInformation, 88);
QEL_RECORD_OFFSET(QelDLNode, overrides, 96);
QEL_RECORD_OFFSET(QelDLNode, firstChild, 144);
QEL_RECORD_OFFSET(QelDLNode, nextSibling, 152);

// The host's record may be longer.
struct QelDisplayList {
    uint8_t host0[8];
    QelDLNode* rootNode;       // null when the list is empty
    QelMaterialList materials; // a face's materialID is an index into it
    uint8_t host40[8];
    uint8_t recompileShaders; // set by the host: every material shader must be compiled again
    uint8_t pad49[7];
};

QEL_RECORD_OFFSET(QelDisplayList, rootNode, 8);
QEL_RECORD_OFFSET(QelDisplayList, materials, 16);
QEL_RECORD_OFFSET(QelDisplayList, recompileShaders, 48);
