#include "multipass/QelMultiPassTile.h"

#include "base/QelAssert.h"
#include "math/shapes/QelRectangle.h"

QelMultiPassTile::QelMultiPassTile(const QelRect& tile) : tile(tile) {
    const int wide = QEL_MULTI_PASS_BUFFER_SIZE - WidthOf(tile);
    const int high = QEL_MULTI_PASS_BUFFER_SIZE - HeightOf(tile);
    QEL_ASSERT(wide >= 0 && high >= 0, "The tile is larger than its buffer");
    square.left = tile.left - wide / 2;
    square.top = tile.top - high / 2;
    square.right = square.left + QEL_MULTI_PASS_BUFFER_SIZE;
    square.bottom = square.top + QEL_MULTI_PASS_BUFFER_SIZE;
}

QelSSEMatrix QelMultiPassTile::ToDocument(const QelRect& area) const {
    const float width = float(WidthOf(area)), height = float(HeightOf(area));
    if (!(width > 0 && height > 0)) return QelSSEMatrix::Identity();
    return {
        {{float(QEL_MULTI_PASS_BUFFER_SIZE) / width, 0, 0, 0},
         {0, float(QEL_MULTI_PASS_BUFFER_SIZE) / height, 0, 0},
         {0, 0, 1, 0},
         {float(square.left - area.left) / width, float(square.top - area.top) / height, 0, 1}}};
}
