#pragma once

// Mesa's driver for machines without a graphics card collects the triangles of a picture in
// thousands of blocks, and frees them when they are drawn. Where they lay at the end of the heap,
// the C library gave them back to the system each time, and it took longer to get them anew than to
// draw. From now on the process keeps them. Changes nothing for other drivers. A context must be
// current.
void QelGLKeepDriverMemory();
