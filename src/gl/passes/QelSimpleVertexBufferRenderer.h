// Draws every visible mesh from its vertex buffer, with the current colour, program and model-view
// matrix. It needs neither materials nor lights.
#pragma once

#include "records/engine/QelErrorCode.h"

class QelGeometryStore;
struct QelDisplayList;
struct QelGLSupports;

class QelSimpleVertexBufferRenderer {
public:
    // After QelGeometryStore::Refresh() with the same display list. QEL_ERROR_MEMORY without one,
    // or when a mesh can't be prepared: those that follow it are missing, and from then on nothing
    // is drawn.
    QelErrorCode Draw(const QelDisplayList* displayList, const QelGLSupports& supports,
                      QelGeometryStore& geometry);

private:
    bool fIsBroken = false;
};

// Fixed-function faces as they come: nothing smoothed, blended or lit.
void QelGLResetRasterState();
