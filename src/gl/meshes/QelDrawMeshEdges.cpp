#include "gl/meshes/QelDrawMeshEdges.h"

void QelDrawMeshEdges(const QelGLPass&, const QelRenderMode&, const QelFaceFilter&,
                      const QelDrawItem&, QelMaterialBinder&) {}
