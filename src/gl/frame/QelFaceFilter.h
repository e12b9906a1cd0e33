// Decides which faces a pass draws. It can leave out faces that aren't in the host's list, all but
// every n-th face of a huge scene, other materials, and meshes that are outside the tile or aren't
// previewed.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "gl/frame/QelTileScan.h"

struct QelDrawItem;
struct QelGLTarget;
struct QelSceneInput;

class QelFaceFilter {
public:
    QelFaceFilter() = default; // lets everything through
    QelFaceFilter(const QelSceneInput& scene, const QelGLTarget& target);

    // Only nodes that share a bit with these QelDLRenderFlags are drawn; 0: all visible ones.
    uint32_t nodeFlags = 0;
    // None: the picture isn't a tile.
    std::optional<QelMeshesInTile> meshesInTile;

    // False: the item has nothing to draw.
    bool Wants(const QelDrawItem& item) const;
    // Whether every face of the item that Wants() is drawn, so that a vertex buffer may serve.
    bool DrawsWholeMeshes() const;
    // Calls `draw` with the index of each face to draw: in the order of the host's list, else as
    // they stand in the mesh. Faces that are hidden count as left out.
    void ForEachFace(const QelDrawItem& item, const std::function<void(int face)>& draw) const;
    // Those of [first, end) alone. Not for a host's list, which has its own order.
    void ForEachFace(const QelDrawItem& item, int first, int end,
                     const std::function<void(int face)>& draw) const;
    bool HasFaceList() const { return fHasFaceList; }

private:
    struct ListedFace {
        uint32_t id;    // scene-wide
        uint32_t place; // in the host's list
    };
    static std::vector<ListedFace> SortByID(std::span<const uint32_t> ids);
    void DrawIfShown(const QelDrawItem& item, int face,
                     const std::function<void(int face)>& draw) const;

    std::vector<ListedFace> fFaceList; // by id, so that each mesh finds its part at once
    bool fHasFaceList = false;
    int32_t fMaterial = -1;
    const char* fPreviewedMesh = nullptr; // an id; null: all are shown
    uint32_t fStep = 1;                   // every n-th face
};
