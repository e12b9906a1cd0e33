// Carries a stroke that the host painted over its view back into the texture of the model.
#pragma once

struct QelDrawBuffer;
struct QelSceneInput;
class QelGLCamera;

// Draws each visible face where it lies in the texture, with the paint that is found where the view
// shows it. `camera` stands where the view was painted and sees the tile of the render state's
// paintBuffer. The texture has dense rows from the top down and the paint's bits for each channel.
// It is cleared first.
void QelProjectPaint(const QelSceneInput& scene, const QelGLCamera& camera,
                     const QelDrawBuffer& texture);
