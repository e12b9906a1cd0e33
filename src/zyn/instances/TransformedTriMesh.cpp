#include "zyn/instances/TransformedTriMesh.h"

#include <algorithm>
#include <string>

#include "zyn/core/Trace.h"
#include "zyn/geometry/EmissiveTriangles.h"
#include "zyn/geometry/MeshPreShader.h"
#include "zyn/instances/GeometryInst.h"
#include "zyn/log/ILog.h"
#include "zyn/ray/FaceFlag.h"

namespace ZYN {

// Boxes reach so far at most. False for a NaN too, a single one of which would spoil the boxes of
// everything around it.
static bool isInWorld(const float4& position) {
    return std::fabs(position.x) < kBigValuef && std::fabs(position.y) < kBigValuef &&
           std::fabs(position.z) < kBigValuef;
}

static bool canBeHit(const Triangle& triangle) {
    const float4 &a = *triangle.mpVertices[0], &b = *triangle.mpVertices[1],
                 &c = *triangle.mpVertices[2];
    return isInWorld(a) && isInWorld(b) && isInWorld(c) && !Triangle::isDegenerate(a, b, c);
}

TransformedTriMesh::TransformedTriMesh(const TriangleMesh& source, const Matrix4& matrix,
                                       const GeometryInst& owner)
    : mSource(source), mOwner(owner) {
    mbHasInverse = setMatrix(matrix);
    mMatrix = matrix;
    mbComplete = build();
    if (mnElementCount == 0) clear();
}

// False when there is no memory.
bool TransformedTriMesh::build() {
    const int32_t faces = mSource.getFaceCount();
    if (faces <= 0 || !(mSource.getFaceMask() & FACE_INDICES)) return true;
    if (mSource.getVertexCount() <= 0 || !(mSource.getVertexMask() & VERTEX_POSITION)) return true;

    // Elements have to stay where they are.
    if (!mVertices.build(mSource, mMatrix) || !mElements.setCapacity(faces, false)) return false;
    if (const MESH_STATE state = addElements(); state != MESH_READY) return state == MESH_EMPTY;

    if (const int32_t filtered = faces - mElements.getSize(); filtered > 0)
        GlobalLog()->log(SEVERITY_INFO, "Filtered Tris: " + std::to_string(filtered));
    if (mElements.isEmpty()) return true;

    const TriTreeNode* root = mTreeBuilder.build(mElements.getSize(), mElements.begin());
    if (!root) return false;
    mpRoot = root;
    mBounds = root->mBounds;
    mnElementCount = mElements.getSize();
    return true;
}

TransformedTriMesh::MESH_STATE TransformedTriMesh::addElements() {
    const StreamDesc& flags = mSource.getFaceStream(FACE_FLAGS);
    Triangle triangle;
    triangle.mpMesh = this;
    for (int32_t i = 0; i < mSource.getFaceCount(); ++i) {
        const FaceShader& shader = getFaceShader(i);
        if (!shader.mpShader) return MESH_EMPTY;
        if (!shader.mpPreShader) return MESH_WITHOUT_MEMORY;
        triangle.mpPreShader = shader.mpPreShader.get();

        const uint32_t* face = mSource.getFace(i);
        if (!mVertices.hasVerticesOf(face)) continue;
        for (int k = 0; k < 3; ++k)
            triangle.mpVertices[k] = mVertices.getVertex(face[k]);
        if (!canBeHit(triangle)) continue;

        triangle.mIndex = i;
        triangle.mFlags =
            flags.isValid() ? *static_cast<const uint8_t*>(flags.at(i)) : kDefaultFaceFlags;
        mElements.push(triangle);
    }
    return MESH_READY;
}

void TransformedTriMesh::clear() {
    mpRoot = &mEmptyRoot;
    mTreeBuilder.clear();
    mElements.clear();
    mShaders.clear();
    mVertices.clear();
}

const TransformedTriMesh::FaceShader& TransformedTriMesh::getFaceShader(int32_t face) {
    const StreamDesc& shaders = mSource.getFaceStream(FACE_SHADER);
    IShader* shader =
        shaders.isValid() ? *static_cast<IShader* const*>(shaders.at(face)) : mOwner.getShader();
    const auto [place, isNew] = mShaders.try_emplace(shader);
    FaceShader& found = place->second;
    if (isNew) {
        found.mpShader = dynamic_cast<Shader*>(shader);
        found.mpPreShader = createPreShader(found.mpShader);
    }
    return found;
}

std::unique_ptr<PreShader> TransformedTriMesh::createPreShader(const Shader* shader) const {
    return CreateMeshPreShader(shader, mSource, mVertices, *this);
}

void TransformedTriMesh::countSplitPrimitives(int axis, float lowerPlane, float upperPlane,
                                              float minExtent, uint32_t* below,
                                              uint32_t* above) const {
    mpRoot->countSplitPrimitives(axis, lowerPlane, upperPlane, minExtent, below, above);
}

const StreamDesc* TransformedTriMesh::getFaceStream(uint32_t faceAttribute) const {
    return &mSource.getFaceStream(faceAttribute);
}

const LightCollection* TransformedTriMesh::getLightCollection() const {
    return mOwner.getLightCollection();
}

const LightCollection* TransformedTriMesh::getSecondLightCollection() const {
    return mOwner.getSecondLightCollection();
}

int32_t TransformedTriMesh::getElementFace(int32_t nFaceID) const {
    ZYN_QEL_ASSERT(nFaceID >= 0 && nFaceID < mnElementCount);
    return nFaceID >= 0 && nFaceID < mnElementCount ? int32_t(mElements[nFaceID].mIndex) : -1;
}

bool TransformedTriMesh::pollShaderChanges() {
    bool changed = false;
    for (const auto& [key, shader] : mShaders)
        changed |= shader.mpShader->checkAndClearChanged(); // each, so that all are cleared
    return changed;
}

void TransformedTriMesh::addEmissiveTriangles(EmissiveTriangles* light) {
    if (mnElementCount == 0) return;
    Triangle* element = mElements.begin();
    for (int32_t i = 0; i < mSource.getFaceCount(); ++i) {
        const uint32_t* face = mSource.getFace(i);
        if (!mVertices.hasVerticesOf(face)) continue;
        const FaceShader& shader = getFaceShader(i);
        int32_t id = -1;
        if (shader.mpShader->isEmissive())
            id = light->addTriangle(i, mVertices.getVertex(face[0]), mVertices.getVertex(face[1]),
                                    mVertices.getVertex(face[2]), shader.mpPreShader.get());
        if (element != mElements.end() && element->mIndex == uint32_t(i))
            element++->mnMeshLightIndex = id;
    }
}

} // namespace ZYN
