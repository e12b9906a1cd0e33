// One mesh as the painted view shows it: where its points lie in the stroke, and whose pixels each
// face may take its paint from.
#pragma once

#include <array>
#include <vector>

#include "gl/raster/QelSimpleRasterizer.h"
#include "gl/texturespace/QelUVFaces.h"
#include "scene/skin/QelPosedMesh.h"

struct QelDrawItem;
class QelGLCamera;

// Paint fades on surfaces that turn away. Both are cosines; nothing fades when `start` is 0.
struct QelFacingFalloff {
    float start = 0, end = 0;

    // The share of the paint that sticks.
    float ShareAt(float cosine) const;
};

// Looks at the mesh, which must outlive it.
class QelPaintedMesh {
public:
    QelPaintedMesh(const QelDrawItem& item, const QelGLCamera& camera,
                   const QelFacingFalloff& falloff);

    const QelMesh& Mesh() const { return fMesh; }

    // A corner at its place in the texture, with what QelPaintSource needs to know of it.
    QelRasterVertex<1> GetVertex(const QelMeshFace& face, uint32_t corner,
                                 const QelVector2& uv) const;

    // Whether a pixel with that face id may have the face's paint: it shows the face, or one that
    // touches it and turns the same side to the viewer. A pixel on the border of a face shows one
    // of its neighbours; the far side of an edge shows neither.
    bool IsShownBy(int face, uint32_t word) const;

private:
    bool ShowsFront(int face) const;
    uint32_t PositionOf(uint32_t vertex) const;
    float GetShare(const QelMeshFace& face, uint32_t corner) const;

    const QelMesh& fMesh;
    const uint32_t fFirstFaceID;
    const QelFacingFalloff fFalloff;
    const QelPosedMesh fPosed;
    QelSSEMatrix fToEye, fNormalToEye;
    bool fOrthographic;

    std::vector<float4> fPlaces; // by vertex: s, t and q in the stroke, from its top left corner
};
