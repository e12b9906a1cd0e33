#include "editing/mesh/QelMeshCopy.h"

#include <algorithm>
#include <memory>

#include "base/QelAssert.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

template <class T>
T* CopyArray(const T* source, int64_t count) {
    if (!source || count < 1) return nullptr;
    return std::copy_n(source, count, QelAllocateArray<T>(count)) - count;
}

// Skips streams that the source counts but doesn't have.
template <class T>
void CopyStream(const T* source, int32_t count, T** array, int32_t* copied) {
    *array = CopyArray(source, count);
    *copied = *array ? count : 0;
}

void CopyStreams(const QelMesh& source, QelMesh* copy) {
    CopyStream(source.vertex, source.vertices, &copy->vertex, &copy->vertices);
    CopyStream(source.attribute, source.attributes, &copy->attribute, &copy->attributes);
    CopyStream(source.texture, source.textures, &copy->texture, &copy->textures);
    CopyStream(source.normal, source.normals, &copy->normal, &copy->normals);
    CopyStream(source.tangent, source.tangents, &copy->tangent, &copy->tangents);
    CopyStream(source.binormal, source.binormals, &copy->binormal, &copy->binormals);
    CopyStream(source.edge, source.numEdges, &copy->edge, &copy->numEdges);
    CopyStream(source.faceMaterials, source.numFaceMaterials, &copy->faceMaterials,
               &copy->numFaceMaterials);
    copy->positionIDs = CopyArray(source.positionIDs, source.vertices);
    copy->triangle = CopyArray(source.triangle, 3 * int64_t(source.triangles));
    copy->triangles = copy->triangle ? source.triangles : 0;
    copy->auxVectorsA = CopyArray(source.auxVectorsA, source.auxCount);
    copy->auxVectorsB = CopyArray(source.auxVectorsB, source.auxCount);
    copy->auxValues = CopyArray(source.auxValues, source.auxCount);
    copy->auxCount = source.auxCount;
}

// Every face gets its own arrays, for the streams that the mesh has.
void CopyFaces(const QelMesh& source, QelMesh* copy) {
    if (!source.face || source.faces < 1) return;
    copy->face = QelAllocateZeroed<QelMeshFace>(source.faces);
    copy->faces = source.faces;
    for (int32_t i = 0; i < source.faces; ++i) {
        const QelMeshFace& from = source.face[i];
        QelMeshFace& to = copy->face[i];
        to = from;
        to.points = to.normals = to.attributes = to.textures = to.triangleCorners = nullptr;
        to.points = CopyArray(from.points, from.numPoints);
        if (source.normals) to.normals = CopyArray(from.normals, from.numPoints);
        if (source.attributes) to.attributes = CopyArray(from.attributes, from.numPoints);
        if (source.textures) to.textures = CopyArray(from.textures, from.numPoints);
        to.triangleCorners = CopyArray(from.triangleCorners, 3 * int64_t(from.numTriangles));
    }
}

void CopyValues(const QelMesh& source, QelMesh* copy) {
    QelMeshCopyIdentity(source, copy);
    copy->untransformedBBox = source.untransformedBBox;
    copy->bbox = source.bbox;
    copy->streamsUnified = source.streamsUnified;
    copy->isVolume = source.isVolume;
    copy->simplifiedVersion = source.simplifiedVersion;
}

void CopyBones(const QelMesh& source, QelMesh* copy) {
    if (source.numBones < 1 || !source.bones) return;
    copy->boneMatrix = source.boneMatrix;
    copy->bones = QelAllocateZeroed<QelMeshBone>(source.numBones);
    copy->numBones = source.numBones;
    for (int32_t i = 0; i < source.numBones; ++i) {
        const QelMeshBone& from = source.bones[i];
        QelMeshBone& to = copy->bones[i];
        to = from;
        to.weights = nullptr;
        to.weights = CopyArray(from.weights, from.weightCount);
    }
    QelMeshNameNode** end = &copy->boneNameList;
    for (const QelMeshNameNode* node = source.boneNameList; node; node = node->next) {
        *end = CopyArray(node, 1);
        (*end)->next = nullptr;
        end = &(*end)->next;
    }
}

} // namespace

QelMesh* QelCopyMesh(const QelMesh& source, bool warn) {
    std::unique_ptr<QelMesh, void (*)(QelMesh*)> copy(QelTryAllocateZeroed<QelMesh>(),
                                                      QelReleaseRecord);
    if (!copy) return nullptr;
    QEL_ASSERT(!warn, "The copy loses the host's extrusion data");
    CopyValues(source, copy.get());
    try {
        CopyStreams(source, copy.get());
        CopyFaces(source, copy.get());
        CopyBones(source, copy.get());
        copy->textInfo = QelCopyExtensionBlock(source.textInfo);
    } catch (const qel_exception&) {
        return nullptr;
    }
    return copy.release();
}

void QelMeshCopyIdentity(const QelMesh& source, QelMesh* mesh) {
    std::copy_n(source.name, sizeof source.name, mesh->name);
    std::copy_n(source.meshID, kQelIdLength, mesh->meshID);
    mesh->host352 = source.host352;
    mesh->hidden = source.hidden;
    mesh->host360 = source.host360;
    mesh->objectMatrix = source.objectMatrix;
    mesh->hasObjectMatrix = source.hasObjectMatrix;
    mesh->transform = source.transform;
    mesh->hasTransform = source.hasTransform;
    mesh->receiveShadows = source.receiveShadows;
    mesh->castShadows = source.castShadows;
    mesh->shadowCatcher = source.shadowCatcher;
    mesh->opacity = source.opacity;
}
