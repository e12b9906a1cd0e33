#include "gl/frame/QelStrokeMargin.h"

#include <GL/glew.h>

#include <algorithm>

#include "math/shapes/QelRectangle.h"

QelStrokeMargin::QelStrokeMargin(const QelGLCamera& camera, float strokeWidth)
    : fCamera(camera), fAttributes(GL_VIEWPORT_BIT | GL_SCISSOR_BIT) {
    const QelRect tile = camera.GetTileRect();
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    const auto [x, y, width, height] = viewport;
    // The screen may show the picture at another size, but no tiles.
    if (width != WidthOf(tile) || height != HeightOf(tile)) return;

    // OpenGL drops a dot with its middle, and cuts a line before it makes it wide.
    constexpr float kNarrowest = 1, kWidest = 256;
    const int margin = int(std::max(std::min(kWidest, strokeWidth), kNarrowest) / 2) + 1;
    fCamera.SetTileRect(
        {tile.top - margin, tile.left - margin, tile.bottom + margin, tile.right + margin});
    glViewport(x - margin, y - margin, width + 2 * margin, height + 2 * margin);
    if (glIsEnabled(GL_SCISSOR_TEST)) return;
    glScissor(x, y, width, height);
    glEnable(GL_SCISSOR_TEST);
}
