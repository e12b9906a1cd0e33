// Keeps the GPU copy of one mesh and draws its visible triangles, one run for each material.
//
// Instances of a mesh share one buffer unless a node hides faces or bends the mesh, since both are
// part of the copy.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "gl/draw/QelGLVertexAttributeStreamState.h"
#include "records/QelMesh.h"

struct QelDLNode;
class QelMaterialBinder;
class QelSkinTransformer;

class QelGLVertexBuffer {
public:
    QelGLVertexBuffer();
    ~QelGLVertexBuffer();

    // The mesh, the node's pose, or which faces are shown has changed.
    void Invalidate() { fValid = false; }

    // Brings the copy up to date if it is out of date or if the mesh record differs from the last
    // one. The mesh's arrays must live until the next call. Faces whose material isn't below
    // `materialCount` are left out. `repairColors`, by the kind of repair, colour the vertices;
    // empty: no colours. Returns the bytes sent. Without room on the card the buffer draws from
    // memory.
    size_t Update(const QelMesh& mesh, const QelDLNode* node, int materialCount,
                  std::span<const QelVector4> repairColors = {});

    // Valid after Update(), as all that follows. Draws the runs whose material the binder accepts.
    void Draw(QelMaterialBinder& materials) const;
    // All of it, with whatever is bound.
    void DrawAll() const;
    // Three indices for each triangle, from memory: triangles sorted by depth.
    void DrawTriangles(std::span<const uint32_t> indices) const;

private:
    // Triangles [first, first + count) of the index list have one material.
    struct MaterialRun {
        int material;
        size_t first, count;
    };

    void BuildIndices(const QelMesh& mesh, const QelDLNode* node, int materialCount);
    void BuildRepairColors(const QelMesh& mesh, std::span<const QelVector4> repairColors);
    void SetStreams(const QelMesh& mesh, const QelDLNode* node);
    size_t Upload();
    void Bind() const;
    void Unbind() const;

    bool fValid = false;
    bool fRepairView = false;
    int fMaterialCount = 0;
    QelMesh fSnapshot = {}; // the record at the last update
    std::unique_ptr<QelSkinTransformer> fSkin;
    std::vector<uint32_t> fIndices;
    std::vector<MaterialRun> fRuns;
    std::vector<uint8_t> fColors; // red, green and blue of each vertex

    QelGLVertexAttributeStreamState fTriangles{QelStreamType::kTriangleIndex};
    QelGLVertexAttributeStreamState fAttributes[6] = {
        QelGLVertexAttributeStreamState(QelStreamType::kVertex),
        QelGLVertexAttributeStreamState(QelStreamType::kNormal),
        QelGLVertexAttributeStreamState(QelStreamType::kTexCoord),
        QelGLVertexAttributeStreamState(QelStreamType::kTangent),
        QelGLVertexAttributeStreamState(QelStreamType::kBinormal),
        QelGLVertexAttributeStreamState(QelStreamType::kColor3_8Bit)};
};
