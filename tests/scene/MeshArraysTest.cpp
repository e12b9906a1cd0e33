#include <gtest/gtest.h>

#include "HostMemory.h"
#include "scene/displaylist/QelBits.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "tests/base/LogCapture.h"

namespace {

QelMeshFace Triangle(bool ownArrays) {
    QelMeshFace face = {};
    face.numPoints = 3;
    face.points = QelAllocateZeroed<uint32_t>(3);
    face.normals = face.textures = face.attributes = face.points;
    if (ownArrays) face.textures = QelAllocateZeroed<uint32_t>(3);
    return face;
}

TEST(MeshArrays, ReleaseFreesSharedIndexArraysOnce) {
    HostMemory memory;
    QelMesh* mesh = QelCreateMesh("box", 8, 2, 4, 8, 2, 0);
    ASSERT_TRUE(mesh);
    EXPECT_EQ(mesh->host352, 87u);
    EXPECT_EQ(mesh->host808, -1);
    EXPECT_EQ(mesh->attribute, nullptr);
    EXPECT_TRUE(mesh->auxVectorsB && mesh->auxValues);
    mesh->face[0] = Triangle(false);
    mesh->face[1] = Triangle(true);
    mesh->face[1].triangleCorners = QelAllocateZeroed<uint32_t>(3);
    mesh->textInfo = QelAllocateZeroed<QelExtensionBlock>();
    mesh->textInfo->text7 = QelAllocateZeroed<char>(4);
    mesh->edge = QelAllocateZeroed<QelMeshEdge>(3);
    mesh->numBones = 2;
    mesh->bones = QelAllocateZeroed<QelMeshBone>(2);
    mesh->bones[1].weights = QelAllocateZeroed<QelMeshBoneWeight>(5);
    for (int i = 0; i < 2; ++i)
        QelAppendRecord(&mesh->boneNameList, QelAllocateZeroed<QelMeshNameNode>());
    int extrusion = 0;
    mesh->extraMeshData = &extrusion;

    LogCapture log;
    QelKillMesh(mesh);
    EXPECT_TRUE(log.Contains("You must delete any drevane data before calling QelKillMesh"));
    EXPECT_EQ(mesh->extraMeshData, nullptr);
    EXPECT_EQ(memory.BlocksOut(), 1u); // the record
    QelMemoryFree(mesh);
}

TEST(MeshArrays, CreationLeavesNothingBehindWhenMemoryRunsOut) {
    HostMemory memory;
    for (int allocations = 0; allocations < 9; ++allocations) {
        memory.FailAfter(allocations);
        EXPECT_EQ(QelCreateMesh("box", 8, 6, 4, 8, 2, 8), nullptr) << allocations;
        EXPECT_EQ(memory.BlocksOut(), 0u) << allocations;
    }
}

TEST(MeshArrays, AppendingDoublesTheCapacity) {
    HostMemory memory;
    QelMesh* mesh = QelCreateMesh("points", 0, 0, 0, 0, 0, 0);
    int32_t capacity = 0; // room for the first element must be made all the same
    for (int i = 0; i < 5; ++i)
        ASSERT_TRUE(QelMeshAddVertex(mesh, {float(i), 0, 0}, &capacity));
    EXPECT_EQ(capacity, 8);
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(mesh->vertex[i].x, i);

    // An element of the array itself stays valid while the array moves.
    for (int i = 5; i < 9; ++i)
        ASSERT_TRUE(QelMeshAddVertex(mesh, mesh->vertex[4], &capacity));
    EXPECT_EQ(mesh->vertex[8].x, 4);

    capacity = 9; // pretends that the array is full
    memory.FailAfter(0);
    EXPECT_FALSE(QelMeshAddVertex(mesh, {}, &capacity));
    EXPECT_EQ(capacity, 9);
    EXPECT_EQ(mesh->vertices, 9);
    EXPECT_EQ(mesh->vertex[4].x, 4);
    QelReleaseRecord(mesh);
}

TEST(MeshArrays, ReadsElementsAndCounts) {
    QelMesh* mesh = QelCreateMesh("quad", 4, 2, 0, 1, 0, 0);
    mesh->triangles = 2;
    EXPECT_EQ(QelMeshGetVertexBufferSize(mesh), 248u);
    EXPECT_EQ(QelMeshGetVertexBufferSize(nullptr), 0u);
    mesh->face[0].numPoints = 3;
    mesh->face[1].numPoints = 5;
    EXPECT_EQ(QelMeshCountFacePoints(*mesh), 8);

    mesh->normal[0] = {1, 2, 3};
    EXPECT_EQ(QelMeshGetNormal4(mesh, 0).z, 3);
    EXPECT_EQ(QelMeshGetNormal4(mesh, 0).w, 0);
    EXPECT_EQ(QelMeshGetTexCoord4(mesh, 0).x, 0);
    EXPECT_EQ(QelMeshGetTexCoord4(mesh, 0).w, 1);

    mesh->face[1].halfEdgeIndexes[2] = kQelHalfEdgeSideBit | 5;
    QelMeshReleaseEdges(mesh);
    EXPECT_EQ(mesh->face[0].halfEdgeIndexes[0], kQelNoHalfEdge);
    EXPECT_EQ(mesh->face[1].halfEdgeIndexes[2], kQelHalfEdgeSideBit | kQelNoHalfEdge);
    QelReleaseRecord(mesh);
}

TEST(Bits, SetAndClearOneBit) {
    uint8_t bytes[2] = {0xFF, 0};
    QelSetBit(3, false, bytes);
    QelSetBit(9, true, bytes);
    EXPECT_EQ(bytes[0], 0xF7);
    EXPECT_EQ(bytes[1], 2);
    EXPECT_TRUE(QelTestBit(9, bytes));
    EXPECT_FALSE(QelTestBit(3, bytes));
}

} // namespace
