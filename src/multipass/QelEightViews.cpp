#include "multipass/QelEightViews.h"

#include <GL/glew.h>

#include "multipass/QelMultiPassTile.h"

namespace {

constexpr char kVertex[] = R"(
void main() {
    gl_Position = gl_Vertex;
    gl_TexCoord[0] = gl_MultiTexCoord0;
})";

// The directions go on by one from colour to colour, and back by one from row to row:
// QelGetViewOfColor. The opacity is that of QelMixOpacities.
constexpr char kFragment[] = R"(
uniform sampler2D views;
uniform vec4 place; // of the square's first pixel, its size, and whether alpha is what is left of
                    // the background
vec4 viewAt(float number) {
    vec2 uv = gl_TexCoord[0].xy;
    return texture2D(views, vec2(uv.x, (uv.y + mod(number, 8.0)) / 8.0));
}

void main() {
    vec2 pixel = floor(place.xy + place.z * gl_TexCoord[0].xy);
    float first = mod(3.0 * pixel.x - pixel.y, 8.0);
    vec4 red = viewAt(first), green = viewAt(first + 1.0), blue = viewAt(first + 2.0);
    float alpha = red.a + green.a + blue.a;
    float sum = place.w > 0.5 ? 3.0 - alpha : alpha;
    vec3 color = vec3(red.r, green.g, blue.b);
    float brightest = max(color.r, max(color.g, color.b));
    float covered = clamp(min(0.75 * sum, max(sum / 3.0, brightest)), 0.0, 1.0);
    gl_FragColor = vec4(color, place.w > 0.5 ? 1.0 - covered : covered);
})";

} // namespace

QelEightViews::QelEightViews() : fProgram(kVertex, kFragment) {}

bool QelEightViews::Bind(uint32_t views, const QelMultiPassTile& tile, bool keepsTransmittance) {
    if (!fProgram.Prepare()) return false;
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, views);
    glUseProgram(fProgram.ID());
    glUniform4f(glGetUniformLocation(fProgram.ID(), "place"), float(tile.square.left),
                float(tile.square.top), float(QEL_MULTI_PASS_BUFFER_SIZE),
                keepsTransmittance ? 1 : 0);
    return true;
}

void QelEightViews::Unbind() {
    glUseProgram(0);
    glBindTexture(GL_TEXTURE_2D, 0);
}
