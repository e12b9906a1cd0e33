// For diagnosis: the normals of all meshes, and the faces on which they point the wrong way.
#pragma once

struct QelDisplayList;

// `size` is that of the scene. The camera's matrices must be loaded.
void QelDrawNormals(const QelDisplayList& displayList, float size);
