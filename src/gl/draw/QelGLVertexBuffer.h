// Keeps the GPU copy of one mesh and draws its visible triangles, one run for each material.
//
// Instances of a mesh share one buffer unless a node hides faces or bends the mesh, since both are
// part of the copy.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "gl/draw/QelGLMeshBlocks.h"
#include "gl/draw/QelGLStreams.h"
#include "records/QelMesh.h"

struct QelDLNode;
class QelMaterialBinder;
class QelPosedMesh;

class QelGLVertexBuffer {
public:
    // `blocks`, which must outlive this, take the mesh if it is small. Null: it has its own
    // buffers.
    explicit QelGLVertexBuffer(QelGLMeshBlocks* blocks = nullptr);
    ~QelGLVertexBuffer();

    // Something of the mesh or of the node's pose has changed.
    void Invalidate() { fStreamsValid = fFacesValid = false; }
    // Only which faces are shown, or their materials.
    void InvalidateFaces() { fFacesValid = false; }

    // Brings the copy up to date if it is out of date or if the mesh has other arrays now. The
    // mesh's arrays must live until the next call. Faces whose material isn't below `materialCount`
    // are left out. `repairColors`, by the kind of repair, colour the vertices; empty: no colours.
    // Returns the bytes sent. Without room on the card the buffer draws from memory.
    size_t Update(const QelMesh& mesh, const QelDLNode* node, int materialCount,
                  std::span<const QelVector4> repairColors = {});
    // Draw from memory in any case, or no longer.
    void StayInMemory(bool staysInMemory);

    // Valid after Update(), as all that follows. Draws the runs whose material the binder accepts.
    void Draw(QelMaterialBinder& materials) const;
    // All of it, with whatever is bound.
    void DrawAll() const;
    // Vertices of the mesh as GL_TRIANGLES, GL_LINES or GL_POINTS, by indices from memory.
    void DrawPrimitives(uint32_t primitive, std::span<const uint32_t> indices) const;
    // What the binder has bound decides about the normals.
    void DrawTriangles(std::span<const uint32_t> indices, const QelMaterialBinder& materials) const;

private:
    // Triangles [first, first + count) of the index list have one material.
    struct MaterialRun {
        int material;
        size_t first, count;
    };

    // The arrays that the copy was made from. Instances of a mesh have the same.
    struct Source {
        const void* arrays[8];
        int32_t counts[8];
        bool operator==(const Source&) const = default;
    };
    static Source SourceOf(const QelMesh& mesh);

    void BuildIndices(const QelMesh& mesh, const QelDLNode* node, int materialCount);
    void BuildRepairColors(const QelMesh& mesh, std::span<const QelVector4> repairColors);
    void SetStreams(const QelMesh& mesh, const QelDLNode* node);
    size_t Upload(bool withStreams);
    const QelGLStreams& Streams() const { return fPlace.block ? *fPlace.block : fOwn; }
    // While the streams are bound.
    void DrawRun(size_t first, size_t count) const; // of triangles
    void DrawFlat(std::span<const uint32_t> indices) const;

    bool fStreamsValid = false;
    bool fFacesValid = false;
    bool fRepairView = false;
    bool fStaysInMemory = false;
    int fMaterialCount = 0;
    Source fSource = {};
    std::vector<MaterialRun> fRuns;
    QelGLMeshBlocks* const fBlocks;
    QelGLMeshBlocks::Place fPlace; // on the card, if it lies among others
    QelGLStreams fOwn;             // in memory, and on the card unless it lies there

    // The shown triangles, ordered by their materials. Mostly that is a part of the mesh's own
    // list; otherwise they are in fSorted.
    std::span<const uint32_t> fIndices;
    std::vector<uint32_t> fSorted;
    std::vector<uint8_t> fColors; // red, green and blue of each vertex
    std::unique_ptr<QelPosedMesh> fPosed;
};
