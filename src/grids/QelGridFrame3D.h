#pragma once

#include "grids/tree/TreeTypes.h"
#include "math/matrix/QelSSEMatrix.h"
#include "records/QelTypes.h"

namespace GRZ {

// Position and division of a 3D grid: the interior root cells fill a box. In grid coordinates,
// interior root cell (i, j, k) covers [i, i + 1) x [j, j + 1) x [k, k + 1).
class QelGridFrame3D {
public:
    QelGridFrame3D(); // a unit cube around the origin, 4 x 4 x 4 cells, a border of 1, 6 levels

    // False for a box without volume, which leaves the conversion to grid coordinates unchanged.
    bool SetFrame(const QelVector3& extent, const QelVector3& centre, uint32_t maxLevel,
                  const CellCounts& rootCells);
    void SetBorder(const CellCounts& border) { fBorder = border; }
    void SetMaxLevel(uint32_t maxLevel) { fMaxLevel = maxLevel; }

    const QelSSEMatrix& GetToWorld() const { return fToWorld; }
    const QelSSEMatrix& GetToGrid() const { return fToGrid; }
    uint32_t GetMaxLevel() const { return fMaxLevel; }
    const CellCounts& GetRootCells() const { return fRootCells; }
    const CellCounts& GetBorder() const { return fBorder; }
    const QelVector3& GetExtent() const { return fExtent; }
    const QelVector3& GetCentre() const { return fCentre; }

    // The longest side of a cell on the deepest level, in world units.
    float FinestCellSize() const;

private:
    bool BuildMatrices();

    QelSSEMatrix fToWorld;
    QelSSEMatrix fToGrid;
    uint32_t fMaxLevel;
    CellCounts fRootCells;
    CellCounts fBorder = {1, 1, 1};
    QelVector3 fExtent;
    QelVector3 fCentre;
};

} // namespace GRZ
