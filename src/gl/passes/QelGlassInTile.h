// Tells whether a tile needs the picture around it: glass shows what lies beside the tile.
#pragma once

struct QelPassInput;

// Whether the tile may show glass that bends the view.
bool QelMayShowGlass(const QelPassInput& pass);
