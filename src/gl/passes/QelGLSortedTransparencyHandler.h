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
    using Plane = std::array<float, 4>;
    struct Source {
        uint32_t item;
        int32_t material;
        bool operator==(const Source&) const = default;
    };

    static std::vector<Plane> DepthPlanesOf(const QelGLView& view,
                                            const std::vector<QelDrawItem>& items);
    void Collect(const std::vector<QelDrawItem>& items, const QelFaceFilter& filter);
    void Sort(const std::vector<QelDrawItem>& items);
    void DrawRuns(const QelGLPass& pass, const QelRenderMode& mode, const QelFaceFilter& filter,
                  const std::vector<QelDrawItem>& items) const;

    std::vector<bool> fIsSeeThrough; // by material
    // One of each for a triangle, in the order in which they are drawn.
    std::vector<Corners> fCorners;
    std::vector<Source> fSources;
    // By item: the plane whose distance from a point of the mesh is the point's depth. The order
    // holds for these.
    std::vector<Plane> fDepthPlanes;
};
