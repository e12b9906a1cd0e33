// See-through faces, from the farthest to the nearest across all meshes.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/frame/QelGLPass.h"
#include "gl/frame/QelRenderMode.h"

class QelGLSortedTransparencyHandler {
public:
    // Whether it will draw the see-through faces of the pass; the others are drawn before.
    bool Serves(const QelGLPass& pass, const QelRenderMode& mode) const;
    void Draw(const QelGLPass& pass, const QelRenderMode& mode, const QelFaceFilter& filter);

    // The scene has changed: the next frame collects its faces anew.
    void RequestSort() { Release(); }
    void Release() { *this = {}; }

private:
    using Corners = std::array<uint32_t, 3>; // vertices
    // A point's distances from them are its place before the eye, or its depth alone when there is
    // no eye.
    using Planes = std::array<std::array<float, 4>, 3>;
    struct Source {
        uint32_t item;
        int32_t material;
        bool operator==(const Source&) const = default;
    };

    static std::vector<Planes> DepthPlanesOf(const QelGLView& view,
                                             const std::vector<QelDrawItem>& items);
    void Collect(const std::vector<QelDrawItem>& items, const QelFaceFilter& filter);
    void Sort();
    void DrawRuns(const QelGLPass& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  const std::vector<QelDrawItem>& items) const;

    std::vector<bool> fIsSeeThrough; // by material
    // One of each for a triangle, in the order in which they are drawn.
    std::vector<Corners> fCorners;
    std::vector<Source> fSources;
    std::vector<QelVector3> fCentres; // in the mesh; both halves of a flat quad have the quad's
    std::vector<Planes> fDepthPlanes; // by item, in the mesh; the order holds for these
};
