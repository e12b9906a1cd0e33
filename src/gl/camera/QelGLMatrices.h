// The camera as OpenGL has it. For clients; nothing in the library calls it.
#pragma once

struct QelPositionRecord;

// The matrices and the viewport {x, y, width, height} that OpenGL draws with now, and the direction
// in which the position looks. A context must be current.
void QelCameraGetGLMatrices(const QelPositionRecord& position, double modelView[16],
                            double projection[16], int viewport[4], float viewDirection[3]);
