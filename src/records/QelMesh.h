// A mesh of the host's scene, a link of the scene's mesh list. Host and engine work on it in place.
//
// To be drawn, a mesh has one vertex stream: a normal for each vertex, a texture coordinate for
// each or none at all, and faces whose corners have the same indices into all of them. The host
// also delivers the triangles: `triangle` for the mesh, and `triangleCorners` for each face of more
// than three corners. `faceMaterials`, `untransformedBBox`, `bbox` and the scene's
// `globalBoundingBox` belong to it. No selector makes any of this; the log names the mesh and what
// it lacks.
//
// An array is null if its count is 0. Tangents and binormals may be missing, and edges: the ray
// tracer finds those of triangular faces itself, and draws no lines around others.
// Fields named host... belong to the host; the engine keeps, copies and moves them.
#pragma once

#include "records/QelBoundingBox9.h"
#include "records/QelMeshFace.h"
#include "records/animation/QelMeshBone.h"
#include "records/engine/QelExtensionBlock.h"
#include "records/engine/QelMeshEdge.h"
#include "records/engine/QelMeshNameNode.h"

enum QelMeshKind : uint32_t {
    kQelMeshOrdinary = 0,
    kQelMeshExtrusion = 1,   // extraMeshData is set
    kQelMeshGroundPlane = 3, // shadowCatcher is set
};

struct QelMesh {
    char name[256];
    QelMesh* next;

    int32_t vertices;
    uint8_t pad268[4];
    QelVector3* vertex;
    uint32_t* positionIDs; // per vertex: the first vertex made from the same position; or null
    int32_t textures;
    uint8_t pad292[4];
    QelVector2* texture;
    int32_t faces;
    uint8_t pad308[4];
    QelMeshFace* face;

    int32_t auxCount;
    uint8_t pad324[4];
    QelVector3* auxVectorsA;
    QelVector3* auxVectorsB;
    uint32_t* auxValues;

    uint32_t host352;
    uint32_t hidden; // hides ground planes; of other meshes the points style shows all vertices
    uint32_t host360;
    QelMatrix objectMatrix; // to scene space, when hasObjectMatrix is set
    uint8_t hasObjectMatrix;
    uint8_t pad429[3];
    QelMatrix transform;
    uint8_t hasTransform;
    uint8_t pad497[3];

    int32_t normals;
    QelVector3* normal;
    int32_t attributes;
    uint8_t pad516[4];
    QelVector3* attribute; // per-vertex colours
    int32_t tangents;
    uint8_t pad532[4];
    QelVector3* tangent;
    int32_t binormals;
    uint8_t pad548[4];
    QelVector3* binormal;
    int32_t triangles;
    uint8_t pad564[4];
    uint32_t* triangle; // three vertex indices each, face after face

    QelBoundingBox9 untransformedBBox; // of the positions as they are
    QelBoundingBox9 bbox;              // of the positions in scene space
    uint8_t streamsUnified;            // every corner has one index for all streams
    uint8_t isVolume;                  // the mesh stands for a volume
    uint8_t receiveShadows;
    uint8_t castShadows;
    uint8_t shadowCatcher; // shows only shadows, in its diffuse colour
    uint8_t pad653[3];

    int32_t numFaceMaterials; // runs of equal materialID along the faces
    uint8_t pad660[4];
    uint32_t* faceMaterials;     // the material of each run
    QelExtensionBlock* textInfo; // owned, may be null
    uint32_t meshKind;           // QelMeshKind
    uint8_t pad684[4];
    void* extraMeshData; // the host's extrusion data; never freed by the engine
    float opacity;
    char meshID[37]; // compared over 36 characters
    uint8_t pad737[7];
    // Nothing simple: the same faces with the new texture layout, while the host moves its textures
    // from the old one; not owned.
    QelMesh* simplifiedVersion;
    uint8_t host752[36];
    uint32_t host788;
    uint32_t edgesSupplied; // non-zero: the host made the edges, they aren't rebuilt
    uint8_t pad796[4];
    void* host800;
    int32_t host808;
    uint8_t isInstance; // shares the data of instanceSource
    uint8_t pad813[3];
    QelMesh* instanceSource;
    void* host824;
    void* printerCode; // a QelPrinterCode of the host, or null

    int32_t numBones;
    QelMatrix boneMatrix;
    uint8_t pad908[4];
    QelMeshNameNode* boneNameList;
    QelMeshBone* bones;
    int32_t numEdges;
    uint8_t pad932[4];
    QelMeshEdge* edge;
};

QEL_RECORD_SIZE(QelMesh, 944);
QEL_RECORD_OFFSET(QelMesh, name, 0);
QEL_RECORD_OFFSET(QelMesh, next, 256);
QEL_RECORD_OFFSET(QelMesh, vertices, 264);
QEL_RECORD_OFFSET(QelMesh, vertex, 272);
QEL_RECORD_OFFSET(QelMesh, positionIDs, 280);
QEL_RECORD_OFFSET(QelMesh, textures, 288);
QEL_RECORD_OFFSET(QelMesh, texture, 296);
QEL_RECORD_OFFSET(QelMesh, faces, 304);
QEL_RECORD_OFFSET(QelMesh, face, 312);
QEL_RECORD_OFFSET(QelMesh, auxCount, 320);
QEL_RECORD_OFFSET(QelMesh, auxVectorsA, 328);
QEL_RECORD_OFFSET(QelMesh, auxVectorsB, 336);
QEL_RECORD_OFFSET(QelMesh, auxValues, 344);
QEL_RECORD_OFFSET(QelMesh, host352, 352);
QEL_RECORD_OFFSET(QelMesh, hidden, 356);
QEL_RECORD_OFFSET(QelMesh, host360, 360);
QEL_RECORD_OFFSET(QelMesh, objectMatrix, 364);
QEL_RECORD_OFFSET(QelMesh, hasObjectMatrix, 428);
QEL_RECORD_OFFSET(QelMesh, transform, 432);
QEL_RECORD_OFFSET(QelMesh, hasTransform, 496);
QEL_RECORD_OFFSET(QelMesh, normals, 500);
QEL_RECORD_OFFSET(QelMesh, normal, 504);
QEL_RECORD_OFFSET(QelMesh, attributes, 512);
QEL_RECORD_OFFSET(QelMesh, attribute, 520);
QEL_RECORD_OFFSET(QelMesh, tangents, 528);
QEL_RECORD_OFFSET(QelMesh, tangent, 536);
QEL_RECORD_OFFSET(QelMesh, binormals, 544);
QEL_RECORD_OFFSET(QelMesh, binormal, 552);
QEL_RECORD_OFFSET(QelMesh, triangles, 560);
QEL_RECORD_OFFSET(QelMesh, triangle, 568);
QEL_RECORD_OFFSET(QelMesh, untransformedBBox, 576);
QEL_RECORD_OFFSET(QelMesh, bbox, 612);
QEL_RECORD_OFFSET(QelMesh, streamsUnified, 648);
QEL_RECORD_OFFSET(QelMesh, isVolume, 649);
QEL_RECORD_OFFSET(QelMesh, receiveShadows, 650);
QEL_RECORD_OFFSET(QelMesh, castShadows, 651);
QEL_RECORD_OFFSET(QelMesh, shadowCatcher, 652);
QEL_RECORD_OFFSET(QelMesh, numFaceMaterials, 656);
QEL_RECORD_OFFSET(QelMesh, faceMaterials, 664);
QEL_RECORD_OFFSET(QelMesh, textInfo, 672);
QEL_RECORD_OFFSET(QelMesh, meshKind, 680);
QEL_RECORD_OFFSET(QelMesh, extraMeshData, 688);
QEL_RECORD_OFFSET(QelMesh, opacity, 696);
QEL_RECORD_OFFSET(QelMesh, meshID, 700);
QEL_RECORD_OFFSET(QelMesh, simplifiedVersion, 744);
QEL_RECORD_OFFSET(QelMesh, host752, 752);
QEL_RECORD_OFFSET(QelMesh, host788, 788);
QEL_RECORD_OFFSET(QelMesh, edgesSupplied, 792);
QEL_RECORD_OFFSET(QelMesh, host800, 800);
QEL_RECORD_OFFSET(QelMesh, host808, 808);
QEL_RECORD_OFFSET(QelMesh, isInstance, 812);
QEL_RECORD_OFFSET(QelMesh, instanceSource, 816);
QEL_RECORD_OFFSET(QelMesh, host824, 824);
QEL_RECORD_OFFSET(QelMesh, printerCode, 832);
QEL_RECORD_OFFSET(QelMesh, numBones, 840);
QEL_RECORD_OFFSET(QelMesh, boneMatrix, 844);
QEL_RECORD_OFFSET(QelMesh, boneNameList, 912);
QEL_RECORD_OFFSET(QelMesh, bones, 920);
QEL_RECORD_OFFSET(QelMesh, numEdges, 928);
QEL_RECORD_OFFSET(QelMesh, edge, 936);
