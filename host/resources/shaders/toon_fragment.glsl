#include "style_outlines.inc"

uniform sampler2D colors; // without any light
uniform sampler2D light;  // on a white model
uniform vec4 qel_PostProcessAlphaFlags;
uniform vec4 qel_LineColorOpacity;
uniform float qel_LineWidth;

// Three tones, with a narrow ramp between them so that their border isn't jagged.
float toneOf(float brightness) {
    return 0.45 + 0.3 * smoothstep(0.22, 0.25, brightness) +
           0.25 * smoothstep(0.50, 0.53, brightness);
}

void main() {
    vec2 place = gl_TexCoord[0].xy;
    vec4 color = texture2D(colors, place);
    vec3 lit = texture2D(light, place).rgb;
    float brightness = max(lit.r, max(lit.g, lit.b));
    // The background keeps its colours.
    if (nearnessAt(place) > 0.0) color.rgb *= toneOf(brightness);

    float line = outlineAt(place, max(qel_LineWidth, 1.0) * 0.75) * qel_LineColorOpacity.a;
    color.rgb = mix(color.rgb, qel_LineColorOpacity.rgb, line);
    // Either the share of the background that is left, or the opacity.
    float covered = qel_PostProcessAlphaFlags.x > 0.5 ? color.a * (1.0 - line) : mix(color.a, 1.0, line);
    gl_FragColor = vec4(color.rgb, covered);
}
