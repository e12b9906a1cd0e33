#pragma once

#include <cstdint>

#include "grids/QelMatrix3x3.h"
#include "grids/tree/TreeTypes.h"
#include "records/QelTypes.h"

namespace GRZ {

// Position and division of a 2D grid. In grid coordinates, interior root cell (i, j) covers [i, i +
// 1) x [j, j + 1).
class QelGridFrame2D {
public:
    // At scale 1 the root cells fill the rectangle; a larger scale shrinks them towards its lower
    // corner. Cells of less than 1e-6 in area leave the conversion to grid coordinates unchanged.
    void SetFrame(const QelVector2& extent, const QelVector2& centre, uint32_t maxLevel,
                  uint32_t rootCellsX, uint32_t rootCellsY, float scale);
    // Leaves the matrices alone.
    void SetLevelAndCounts(uint32_t maxLevel, uint32_t rootCellsX, uint32_t rootCellsY);

    const QelMatrix3x3& GetToPlane() const { return fToPlane; }
    const QelMatrix3x3& GetToGrid() const { return fToGrid; }
    QelVector2 PointToGrid(const QelVector2& point) const;
    QelVector2 VectorToGrid(const QelVector2& vector) const;

    uint32_t GetMaxLevel() const { return fMaxLevel; }
    const CellCounts& GetRootCells() const { return fRootCells; }
    const CellCounts& GetBorder() const { return fBorder; }
    float GetScale() const { return fScale; }
    const QelVector2& GetExtent() const { return fExtent; }
    const QelVector2& GetCentre() const { return fCentre; }

private:
    QelMatrix3x3 fToPlane;
    QelMatrix3x3 fToGrid;
    uint32_t fMaxLevel = 2;
    CellCounts fRootCells = {1, 1, 1};
    CellCounts fBorder = {1, 1, 0};
    float fScale = 1;
    QelVector2 fExtent = {1, 1};
    QelVector2 fCentre = {0, 0};
};

} // namespace GRZ
