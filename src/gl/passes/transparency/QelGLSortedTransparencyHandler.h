// See-through faces, from the farthest to the nearest across all meshes.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/passes/transparency/QelMeshParts.h"
#include "gl/passes/transparency/QelPaneTree.h"
#include "math/matrix/QelMatrix.h"

class QelGLSortedTransparencyHandler {
public:
    // What a pass draws of its faces before it calls Draw().
    static QelMaterialShare ShareBefore(const QelPassInput& pass, const QelRenderMode& mode);
    // Draws the rest: the see-through faces, when all that one sees through them is there. In
    // interactive frames they keep the order of the scene.
    void Draw(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter);

    // The scene has changed, or the place of something in it: the next frame collects its faces
    // anew.
    void RequestSort() { *this = {}; }

private:
    using Corners = std::array<uint32_t, 3>; // vertices
    struct Source {
        uint32_t item;
        int32_t material;
        bool isPart; // the vertices are those of the item's parts
        bool operator==(const Source&) const = default;
    };

    static bool ComesLast(const QelPassInput& pass,
                          const QelRenderMode& mode); // what is see-through
    static bool IsSorted(const QelPassInput& pass);
    void DrawSorted(const QelPassInput& pass, const QelRenderMode& mode,
                    const QelFaceFilter& filter);
    void Collect(const std::vector<QelDrawItem>& items, const QelFaceFilter& filter);
    void CollectItem(uint32_t index, const QelDrawItem& item, const QelFaceFilter& filter,
                     std::vector<QelSeeThroughFace>* faces);
    // Returns false when no panes cross.
    bool CutWhereCrossing(const std::vector<QelDrawItem>& items, std::span<const uint32_t> panes,
                          std::vector<QelSeeThroughFace>* faces);
    void Sort(bool isOrthographic);
    void DrawRuns(const QelPassInput& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  const std::vector<QelDrawItem>& items) const;

    std::vector<bool> fIsSeeThrough; // by material
    // One of each for a triangle, in the order in which they are drawn.
    std::vector<Corners> fCorners;
    std::vector<Source> fSources;
    std::vector<QelVector3> fCentres; // in the scene; both halves of a flat quad have the quad's
    std::vector<uint32_t> fCells;     // of the tree
    QelPaneTree fTree;
    std::vector<std::unique_ptr<QelMeshParts>> fParts; // by item; null for most
    std::optional<QelSSEMatrix> fSceneToEye;           // that the order holds for
};
