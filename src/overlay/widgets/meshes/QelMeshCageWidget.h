// The box round a selected mesh. A face or an edge moves the mesh in the plane of a face; the bands
// along the edges and the patches in the corners of the faces turn it.
#pragma once

#include <array>

#include "overlay/controls/QelControlShapes.h"
#include "overlay/styles/QelControlStyles.h"
#include "records/QelBoundingBox9.h"

enum class QelCageKind {
    kFull,
    kFlat,     // of an extrusion: tiles on the far side of the z axis
    kInactive, // only the edges, without handles
};

class QelMeshCageWidget {
public:
    // The box is the mesh's own; the matrix puts it into the world.
    QelMeshCageWidget(const QelControlFrame& frame, const QelBoundingBox9& box,
                      const QelSSEMatrix& matrix, const MeshCageWidgetColorScheme& colors,
                      QelCageKind kind);

    void Draw() const;

    // The directions of the mesh's axes, and the middle of the box.
    const QelSSEMatrix& Frame() const { return fAxes; }

    // The handles of the axis widget that do the same as the part under the pointer: bit n stands
    // for control id n.
    uint32_t LitHandles() const;

private:
    using Corners = std::array<float4, 4>;

    Corners FaceCorners(int face) const;
    float4 Axis(int axis) const;

    bool IsFaceLit(int face) const;                     // to be moved
    bool IsTurning(int axis, uint32_t firstPart) const; // by the parts of that kind
    float4 FaceColor(int face) const;

    void AddFace(int face);
    void AddCornerPatches(int face, float size, const float4& color);
    void AddBands(int face, float cornerSize);
    void AddEdges();
    void AddPlainEdges();
    void AddTiles();
    void RegisterParts(const float4& pivot) const;
    float WorldSize(const float4& point, float pixels) const;

    const QelControlFrame& fFrame;
    const MeshCageWidgetColorScheme& fColors;
    const QelControlParts fParts;
    const QelCageKind fKind;
    uint32_t fHovered; // part; 0 while something is dragged
    QelSSEMatrix fAxes;
    std::array<float4, 8> fCorners; // bit 0 of the index selects high x, bit 1 y, bit 2 z
    QelControlShapes fShapes;       // its lines are the wide ones
    GLTriangleCache fHandles;       // lie on the faces
    GLLineCache fThinLines;
};
