#include "scene/mesh/QelMeshArrays.h"

#include <algorithm>
#include <limits>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

constexpr float4 kNothing4(0, 0, 0, 1);

template <class T>
void MakeArray(T** array, int32_t* count, int wanted) {
    if (wanted > 0) *array = QelAllocateArray<T>(wanted);
    *count = wanted;
}

// The next capacity of a full array: the caller's estimate, then doubled each time.
template <class T>
T* Grow(int32_t count, int32_t* capacity) {
    constexpr int64_t kMost = std::numeric_limits<int32_t>::max();
    int64_t wanted = count ? std::max<int64_t>(*capacity * int64_t(2), count + int64_t(1))
                           : std::max(*capacity, 1);
    wanted = std::min(wanted, kMost);
    if (wanted <= count) return nullptr;
    T* array = QelTryAllocateZeroed<T>(wanted);
    if (!array && count) {
        wanted = std::min(count + int64_t(100), kMost);
        array = QelTryAllocateZeroed<T>(wanted);
    }
    if (array) *capacity = int32_t(wanted);
    return array;
}

template <class T>
bool Append(T** array, int32_t* count, const T& element, int32_t* capacity) {
    const T added = element; // it may lie in the array that is replaced
    if (*count == 0 || *count >= *capacity) {
        T* larger = Grow<T>(*count, capacity);
        if (!larger) return false;
        std::copy_n(*array, *count, larger);
        QelRelease(array);
        *array = larger;
    }
    (*array)[(*count)++] = added;
    return true;
}

void ReleaseBones(QelMesh* mesh) {
    if (!mesh->numBones) return;
    QelFreeRecordList(&mesh->boneNameList);
    for (int i = 0; mesh->bones && i < mesh->numBones; ++i)
        QelRelease(&mesh->bones[i].weights);
    QelRelease(&mesh->bones);
    mesh->numBones = 0;
}

} // namespace

QelMesh* QelCreateMesh(const char* name, int vertices, int faces, int textures, int normals,
                       int auxCount, int attributes) {
    auto* mesh = QelTryAllocateZeroed<QelMesh>();
    if (!mesh) return nullptr;

    strncpy(mesh->name, name, sizeof(mesh->name) - 1);
    mesh->host352 = 87;
    mesh->host360 = 1;
    mesh->host808 = -1;
    mesh->transform = kQelIdentity;
    mesh->receiveShadows = mesh->castShadows = 1;
    mesh->opacity = 1.0f;
    try {
        MakeArray(&mesh->vertex, &mesh->vertices, vertices);
        MakeArray(&mesh->attribute, &mesh->attributes, attributes);
        MakeArray(&mesh->texture, &mesh->textures, textures);
        MakeArray(&mesh->normal, &mesh->normals, normals);
        if (faces > 0) mesh->face = QelAllocateZeroed<QelMeshFace>(faces);
        mesh->faces = faces;
        MakeArray(&mesh->auxVectorsA, &mesh->auxCount, auxCount);
        MakeArray(&mesh->auxVectorsB, &mesh->auxCount, auxCount);
        MakeArray(&mesh->auxValues, &mesh->auxCount, auxCount);
    } catch (const qel_exception&) {
        QelReleaseRecord(mesh);
        return nullptr;
    }
    return mesh;
}

void QelReleaseRecord(QelMesh* mesh) {
    QelKillMesh(mesh);
    QelMemoryFree(mesh);
}

void QelKillMesh(QelMesh* mesh) {
    if (!mesh) return;
    QelRelease(&mesh->vertex);
    QelRelease(&mesh->positionIDs);
    QelRelease(&mesh->normal);
    QelRelease(&mesh->tangent);
    QelRelease(&mesh->binormal);
    QelRelease(&mesh->triangle);
    for (QelMeshFace& face : QelMeshGetFaces(*mesh))
        QelMeshReleaseFaceArrays(&face);
    QelRelease(&mesh->face);
    QelRelease(&mesh->texture);
    QelRelease(&mesh->attribute);
    QelRelease(&mesh->auxVectorsA);
    QelRelease(&mesh->auxVectorsB);
    QelRelease(&mesh->auxValues);
    QelMeshReleaseEdges(mesh);
    QelRelease(&mesh->faceMaterials);
    QelFreeExtensionBlock(mesh->textInfo);
    mesh->textInfo = nullptr;
    QEL_ASSERT(!mesh->extraMeshData, "You must delete any drevane data before calling QelKillMesh");
    mesh->extraMeshData = nullptr;
    ReleaseBones(mesh);
}

bool QelMeshIsBorrowed(const QelMesh& mesh) {
    return mesh.isInstance && mesh.instanceSource && !mesh.vertex;
}

std::span<const QelVector3> QelMeshGetPositions(const QelMesh& mesh) {
    const QelMesh& source = QelMeshIsBorrowed(mesh) ? *mesh.instanceSource : mesh;
    if (!source.vertex || source.vertices < 1) return {};
    return {source.vertex, size_t(source.vertices)};
}

std::span<QelMeshFace> QelMeshGetFaces(const QelMesh& mesh) {
    if (!mesh.face || mesh.faces < 1) return {};
    return {mesh.face, size_t(mesh.faces)};
}

bool QelMeshHasFace(const QelMesh& mesh, int32_t face) {
    return mesh.face && face >= 0 && face < mesh.faces;
}

void QelMeshDropMissingStreams(QelMesh* mesh) {
    const auto drop = [](auto** array, int32_t* count) {
        if (*array && *count > 0) return;
        QelRelease(array);
        *count = 0;
    };
    drop(&mesh->normal, &mesh->normals);
    drop(&mesh->texture, &mesh->textures);
    drop(&mesh->attribute, &mesh->attributes);
    if (!mesh->face || mesh->faces < 0) mesh->faces = 0;
    mesh->vertices = std::max(mesh->vertices, 0);
}

void QelMeshReleaseFaceArrays(QelMeshFace* face) {
    for (uint32_t** indices : {&face->normals, &face->textures, &face->attributes}) {
        if (*indices != face->points) QelRelease(indices);
        *indices = nullptr;
    }
    QelRelease(&face->points);
    QelRelease(&face->triangleCorners);
}

bool QelMeshAddVertex(QelMesh* mesh, const QelVector3& vertex, int32_t* capacity) {
    return Append(&mesh->vertex, &mesh->vertices, vertex, capacity);
}

bool QelMeshAddNormal(QelMesh* mesh, const QelVector3& normal, int32_t* capacity) {
    return Append(&mesh->normal, &mesh->normals, normal, capacity);
}

bool QelMeshAddTexCoord(QelMesh* mesh, const QelVector2& texCoord, int32_t* capacity) {
    return Append(&mesh->texture, &mesh->textures, texCoord, capacity);
}

bool QelMeshAddFace(QelMesh* mesh, const QelMeshFace& face, int32_t* capacity) {
    return Append(&mesh->face, &mesh->faces, face, capacity);
}

float4 QelMeshGetVertex4(const QelMesh* mesh, int index) {
    return mesh && mesh->vertex ? ToPoint(mesh->vertex[index]) : kNothing4;
}

float4 QelMeshGetNormal4(const QelMesh* mesh, int index) {
    return mesh && mesh->normal ? ToDirection(mesh->normal[index]) : kNothing4;
}

float4 QelMeshGetTexCoord4(const QelMesh* mesh, int index) {
    if (!mesh || !mesh->texture) return kNothing4;
    return float4(mesh->texture[index].x, mesh->texture[index].y, 0, 1);
}

uint64_t QelMeshGetVertexBufferSize(const QelMesh* mesh) {
    // Position, normal, texture coordinate, tangent and binormal; three indices per triangle.
    constexpr int64_t kFloatsPerVertex = 14, kIndicesPerTriangle = 3, kBytes = 4;
    if (!mesh) return 0;
    return uint64_t(mesh->vertices * kFloatsPerVertex + mesh->triangles * kIndicesPerTriangle) *
           kBytes;
}

int QelMeshCountFacePoints(const QelMesh& mesh) {
    int count = 0;
    for (const QelMeshFace& face : QelMeshGetFaces(mesh))
        count += std::max(face.numPoints, 0);
    return count;
}

void QelMeshReleaseEdges(QelMesh* mesh) {
    QelRelease(&mesh->edge);
    mesh->numEdges = 0;
    for (QelMeshFace& face : QelMeshGetFaces(*mesh)) {
        for (uint32_t& halfEdge : face.halfEdgeIndexes)
            halfEdge |= kQelNoHalfEdge;
    }
}
