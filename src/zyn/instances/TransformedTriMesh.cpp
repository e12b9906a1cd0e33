#include "zyn/instances/TransformedTriMesh.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "zyn/core/Trace.h"
#include "zyn/geometry/EmissiveTriangles.h"
#include "zyn/geometry/MeshPreShader.h"
#include "zyn/instances/GeometryInst.h"
#include "zyn/log/ILog.h"
#include "zyn/rayquery/GridTreeBuilder.h"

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
    if (const MESH_STATE state = addPreShaders(); state != MESH_READY) return state == MESH_EMPTY;
    addElements();
    mnElementCount = mElements.getSize();
    if (const int32_t filtered = faces - mnElementCount; filtered > 0)
        GlobalLog()->log(SEVERITY_INFO, "Filtered Tris: " + std::to_string(filtered));
    return true;
}

TransformedTriMesh::MESH_STATE TransformedTriMesh::addPreShaders() {
    const int32_t faces = mSource.getFaceStream(FACE_SHADER).isValid() ? mSource.getFaceCount() : 1;
    IShader* last = nullptr;
    for (int32_t i = 0; i < faces; ++i) {
        IShader* const shader = getShader(i);
        if (shader == std::exchange(last, shader) && i > 0) continue;
        const auto [place, isNew] = mShaders.try_emplace(shader);
        if (!isNew) continue;
        FaceShader& added = place->second;
        added.mpShader = dynamic_cast<Shader*>(shader);
        added.mpPreShader = createPreShader(added.mpShader);
        if (!added.mpShader) return MESH_EMPTY;
        if (!added.mpPreShader) return MESH_WITHOUT_MEMORY;
    }
    return MESH_READY;
}

// Counts the faces that rays can hit, and writes their triangles in the same order.
void TransformedTriMesh::addElements() {
    struct Run {
        int32_t mnBegin, mnEnd, mnFirst;
        BBox mBounds;
    };
    constexpr int32_t kRun = 4096; // faces
    std::vector<Run> runs;
    for (int32_t begin = 0; begin < mSource.getFaceCount(); begin += kRun)
        runs.push_back({begin, std::min(begin + kRun, mSource.getFaceCount()), 0, {}});

    const auto forEachElement = [this](const Run& run, const auto& visit) {
        Triangle triangle;
        for (int32_t i = run.mnBegin; i < run.mnEnd; ++i) {
            const uint32_t* face = mSource.getFace(i);
            if (!mVertices.hasVerticesOf(face) || getFaceFlags(i) & FACE_ABSENT) continue;
            for (int k = 0; k < 3; ++k)
                triangle.mpVertices[k] = mVertices.getVertex(face[k]);
            if (canBeHit(triangle)) visit(i, triangle);
        }
    };
    tbb::parallel_for(size_t(0), runs.size(), [&](size_t i) {
        forEachElement(runs[i], [&](int32_t, const Triangle& triangle) {
            ++runs[i].mnFirst;
            runs[i].mBounds.extend(triangle.getBounds());
        });
    });
    int32_t count = 0;
    for (Run& run : runs) {
        count += std::exchange(run.mnFirst, count);
        mBounds.extend(run.mBounds);
    }

    tbb::parallel_for(size_t(0), runs.size(), [&](size_t i) {
        Triangle* element = mElements.begin() + runs[i].mnFirst;
        const IShader* last = nullptr;
        const PreShader* preShader = nullptr;
        forEachElement(runs[i], [&](int32_t face, Triangle triangle) {
            IShader* const shader = getShader(face);
            if (shader != std::exchange(last, shader))
                preShader = mShaders.find(shader)->second.mpPreShader.get();
            triangle.mpPreShader = preShader;
            triangle.mIndex = face;
            triangle.mFlags = getFaceFlags(face);
            if (preShader && preShader->mpShader->isOneSided()) triangle.mFlags |= FACE_ONE_SIDED;
            std::construct_at(element++, triangle);
        });
    });
    mElements.adopt(count);
}

void TransformedTriMesh::clear() {
    mElements.clear();
    mShaders.clear();
    mVertices.clear();
}

IShader* TransformedTriMesh::getShader(int32_t face) const {
    const StreamDesc& shaders = mSource.getFaceStream(FACE_SHADER);
    return shaders.isValid() ? *static_cast<IShader* const*>(shaders.at(face)) : mOwner.getShader();
}

std::unique_ptr<PreShader> TransformedTriMesh::createPreShader(const Shader* shader) const {
    return CreateMeshPreShader(shader, mSource, mVertices, *this);
}

void TransformedTriMesh::countSplitPrimitives(int axis, float lowerPlane, float upperPlane,
                                              float minExtent, uint32_t* below,
                                              uint32_t* above) const {
    GridTreeBuilder builder;
    const TriTreeNode* root = builder.build(mnElementCount, mElements.begin());
    if (root) root->countSplitPrimitives(axis, lowerPlane, upperPlane, minExtent, below, above);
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

bool TransformedTriMesh::hasOneSidedFaces() const {
    return std::ranges::any_of(
        mShaders, [](const auto& shader) { return shader.second.mpShader->isOneSided(); });
}

bool TransformedTriMesh::hasSwitchedSince(uint32_t stamp) const {
    return std::ranges::any_of(mShaders, [stamp](const auto& shader) {
        return shader.second.mpShader->hasSwitchedSince(stamp);
    });
}

void TransformedTriMesh::addEmissiveTriangles(EmissiveTriangles* light) {
    mLightIndices.clear();
    const bool glows = std::ranges::any_of(
        mShaders, [](const auto& shader) { return shader.second.mpShader->isEmissive(); });
    if (mnElementCount == 0 || !glows) return;
    mLightIndices.resize(mSource.getFaceCount(), -1);
    for (int32_t i = 0; i < mSource.getFaceCount(); ++i) {
        const uint32_t* face = mSource.getFace(i);
        if (!mVertices.hasVerticesOf(face)) continue;
        const FaceShader& shader = mShaders.find(getShader(i))->second;
        if (!shader.mpShader->isEmissive() || getFaceFlags(i) & FACE_ABSENT) continue;
        mLightIndices[i] =
            light->addTriangle(i, mVertices.getVertex(face[0]), mVertices.getVertex(face[1]),
                               mVertices.getVertex(face[2]), shader.mpPreShader.get());
    }
}

} // namespace ZYN
