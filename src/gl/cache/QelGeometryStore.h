// The GPU copies of the display list's meshes, and the edges that were found in them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "gl/draw/QelFaceBlocks.h"
#include "gl/draw/QelGLVertexBuffer.h"
#include "records/QelTypes.h"

struct QelDrawItem;
struct QelSceneInput;

// Lines of a mesh as pairs of vertices, and for which settings they were found.
struct QelEdgeList {
    std::array<float, 4> eye = {}; // silhouettes follow it
    float creaseAngle = -1;
    int32_t materialFilter = -1;
    std::vector<uint32_t> vertices;
};

class QelGeometryStore {
public:
    struct Changes {
        bool content = false; // of a node, or their number
        bool places = false;  // a node was moved
    };

    // Before each frame.
    Changes Refresh(const QelSceneInput& scene);
    void Clear();

    // The mesh of a node, up to date. Null when it has none, as ground planes: their faces are
    // drawn one by one.
    const QelGLVertexBuffer* Get(const QelDrawItem& item);

    // For the pass that finds and draws edges. Emptied when the node changes. Null for ground
    // planes.
    QelEdgeList* Edges(const QelDrawItem& item);

    // The parts of a mesh. None for meshes that bend and for ground planes.
    std::span<const QelFaceBlock> Blocks(const QelDrawItem& item);

private:
    // What a node shows.
    struct Look {
        const QelMesh* mesh = nullptr;
        const void *vertices = nullptr, *faces = nullptr; // the arrays of the mesh
        std::array<int32_t, 3> counts = {};               // of vertices, faces and triangles
        bool isOwn = false;                               // it hides faces or bends the mesh
        bool operator==(const Look&) const = default;
    };
    struct Node {
        Look look;
        double timestamp = 0;
        QelMatrix transform = {};
        std::shared_ptr<QelGLVertexBuffer> buffer; // shared by the uses of a mesh
        QelEdgeList edges;
        QelFaceBlocks blocks;
    };

    static Look LookOf(const QelDrawItem& item);
    Node* Find(const QelDrawItem& item);
    void AssignBuffers();

    QelGLMeshBlocks fBlocks;
    std::vector<Node> fNodes; // by QelDrawItem::geometryIndex
    int fMaterialCount = 0;
    std::vector<QelVector4> fRepairColors;
    bool fUseBuffers = true;
};
