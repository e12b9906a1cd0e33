#include "glsl_dialect.inc"
#include "style_outlines.inc"

uniform sampler2D colors; // without any light
uniform sampler2D pen;    // squares of strokes: 4 x 4 tones, paper first
uniform mat4 qel_TileUVToDocumentUV;

const vec3 kInk = vec3(0.13, 0.13, 0.17);
const vec3 kPaper = vec3(0.99, 0.985, 0.965);
const float kSquare = 128.0; // pixels

// In pixels of the whole picture: strokes go on from tile to tile.
vec2 documentPixel(vec2 place) {
    return (qel_TileUVToDocumentUV * vec4(place, 0.0, 1.0)).xy /
           (vec2(qel_TileUVToDocumentUV[0][0], qel_TileUVToDocumentUV[1][1]) * TEXEL);
}

float penTexel(vec2 corner, vec2 texel) {
    return texture2D(pen, (corner + (mod(texel, kSquare) + 0.5) / kSquare) / 4.0).r;
}

// A square goes on in itself.
float strokesOf(float tone, vec2 pixel) {
    float cell = clamp(tone, 0.0, 15.0);
    vec2 corner = vec2(mod(cell, 4.0), floor((15.0 - cell) / 4.0));
    vec2 texel = floor(pixel - 0.5), part = pixel - 0.5 - texel;
    return mix(mix(penTexel(corner, texel), penTexel(corner, texel + vec2(1.0, 0.0)), part.x),
               mix(penTexel(corner, texel + vec2(0.0, 1.0)), penTexel(corner, texel + 1.0), part.x), part.y);
}

// Strokes at an angle. Between two tones they grow darker without steps.
float hatching(float light, vec2 pixel, float angle) {
    float tone = 15.0 * clamp(light, 0.0, 1.0), lower = floor(tone);
    vec2 along = vec2(cos(angle), sin(angle));
    vec2 turned = vec2(dot(pixel, along), dot(pixel, vec2(-along.y, along.x)));
    return mix(strokesOf(lower, turned), strokesOf(lower + 1.0, turned), tone - lower);
}

// Each side of a thing has its own direction of strokes.
float hatchingOn(vec3 normal, float light, vec2 pixel) {
    vec3 sides = pow(abs(normal), vec3(12.0));
    sides /= sides.x + sides.y + sides.z;
    return sides.x * hatching(light, pixel, 1.15) + sides.y * hatching(light, pixel, 0.12) +
           sides.z * hatching(light, pixel, -0.75);
}

// A hand doesn't press evenly.
float pressureAt(vec2 pixel) {
    return 1.0 + 0.25 * sin(pixel.x * 0.043 + pixel.y * 0.017) + 0.2 * sin(pixel.y * 0.061 - pixel.x * 0.023);
}

void main() {
    vec2 place = gl_TexCoord[0].xy, pixel = documentPixel(place);
    Surface surface = surfaceAt(place);
    vec4 color = texture2D(colors, place);
    float covered = coveredBy(color.a);
    float brightness = brightnessAround(surface);
    if (surface.nearness > 0.0) {
        float own = dot(color.rgb, vec3(0.3, 0.59, 0.11));
        float light = hatchingOn(surface.normal, brightness * (0.5 + 0.6 * own), pixel);
        color.rgb = covered * mix(kInk, kPaper, light);
    } else {
        float ink = 1.0 - hatching(0.4 + 0.6 * brightness, pixel, 0.12);
        color.rgb = mix(color.rgb, kInk, ink);
        covered = mix(covered, 1.0, ink);
    }
    float line = 0.92 * lineThrough(surface, qel_LineWidth * pressureAt(pixel));
    gl_FragColor = finished(mix(color.rgb, qel_LineColorOpacity.rgb, line), mix(covered, 1.0, line));
}
