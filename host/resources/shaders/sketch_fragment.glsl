#include "style_outlines.inc"

uniform sampler2D colors; // without any light
uniform sampler2D light;  // on a white model
uniform sampler2D pen;    // squares of strokes: 4 x 4 tones, paper first
uniform mat4 qel_TileUVToDocumentUV;
uniform vec4 qel_PostProcessAlphaFlags;
uniform vec4 qel_LineColorOpacity;
uniform float qel_LineWidth;

float strokesOf(float tone, vec2 place) {
    float cell = clamp(floor(tone + 0.5), 0.0, 15.0);
    float fromPaper = 15.0 - cell;
    vec2 corner = vec2(mod(cell, 4.0), floor(fromPaper / 4.0));
    return texture2D(pen, (corner + 0.004 + 0.992 * fract(place)) / 4.0).r;
}

// Between two tones, so that strokes grow thicker without steps.
float hatchingAt(float tone, vec2 place) {
    float lower = floor(tone);
    return mix(strokesOf(lower, place), strokesOf(lower + 1.0, place), tone - lower);
}

vec2 turned(vec2 v, float angle) {
    float c = cos(angle), s = sin(angle);
    return vec2(c * v.x - s * v.y, s * v.x + c * v.y);
}

void main() {
    vec2 place = gl_TexCoord[0].xy;
    vec4 color = texture2D(colors, place);
    if (nearnessAt(place) > 0.0) {
        // Pixels of the whole picture: the strokes go on from tile to tile.
        vec2 pixel = (qel_TileUVToDocumentUV * vec4(place, 0.0, 1.0)).xy * 512.0 /
                     vec2(qel_TileUVToDocumentUV[0][0], qel_TileUVToDocumentUV[1][1]);
        vec3 lit = texture2D(light, place).rgb;
        float own = dot(color.rgb, vec3(0.3, 0.59, 0.11));
        float tone = 15.0 * clamp(max(lit.r, max(lit.g, lit.b)) * (0.45 + 0.65 * own), 0.0, 1.0);

        // Each side of a thing has its own direction of strokes.
        vec3 sides = abs(normalAt(place).xyz);
        sides = sides * sides * sides * sides;
        sides /= sides.x + sides.y + sides.z + 1e-4;
        vec2 unit = pixel / 64.0;
        float paper = sides.x * hatchingAt(tone, turned(unit, 0.9)) +
                      sides.y * hatchingAt(tone, turned(unit, -0.65)) +
                      sides.z * hatchingAt(tone, unit);
        color.rgb = mix(vec3(0.16, 0.16, 0.19), vec3(0.99, 0.985, 0.97), paper);
    }
    float line = 0.85 * outlineAt(place, max(qel_LineWidth, 1.0) * 0.6) * qel_LineColorOpacity.a;
    color.rgb = mix(color.rgb, qel_LineColorOpacity.rgb, line);
    float covered = qel_PostProcessAlphaFlags.x > 0.5 ? color.a * (1.0 - line) : mix(color.a, 1.0, line);
    gl_FragColor = vec4(color.rgb, covered);
}
