#include "gl/texturespace/QelUVPrograms.h"

#include "base/QelAssert.h"
#include "base/QelMemory.h"
#include "records/engine/QelErrorCode.h"

namespace {

constexpr char kVertexText[] = R"(#version 120
void main() {
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_TexCoord[2] = gl_MultiTexCoord2; // tangent
    gl_TexCoord[3] = gl_MultiTexCoord3; // binormal
    gl_Position = gl_ModelViewProjectionMatrix * vec4(gl_Vertex.xy, 0.0, 1.0);
}
)";

constexpr char kUnlitText[] = R"(#version 120
uniform sampler2D tex;
uniform vec4 iBaseColor;
uniform vec4 iBlendMode;

void main() {
    vec4 texel = texture2D(tex, gl_TexCoord[0].xy);
    vec3 color = mix(iBaseColor.rgb, texel.rgb, texel.a);
    if (iBlendMode[0] > 0.5) color = texel.rgb * iBaseColor.rgb;
    if (iBlendMode[1] > 0.5) color = texel.aaa * iBaseColor.rgb;
    gl_FragColor = vec4(color, 1.0);
}
)";

constexpr char kNormalMapText[] = R"(#version 120
uniform sampler2D bumpMap;
uniform sampler2D normalMap;
uniform vec4 bumpFloats; // uses the normal map, strength, steps along u and v
uniform mat4 bump_gradient_texture_matrix;
uniform mat4 normal_map_texture_matrix;

vec4 xformTex2DOffset(sampler2D map, vec4 place, mat4 matrix, vec2 offset) {
    return texture2D(map, (matrix * place).xy + offset);
}
vec4 xformTex2D(sampler2D map, vec4 place, mat4 matrix) {
    return xformTex2DOffset(map, place, matrix, vec2(0.0));
}
float height(vec4 place, vec2 offset) {
    return xformTex2DOffset(bumpMap, place, bump_gradient_texture_matrix, offset).r;
}

void main() {
    vec4 place = vec4(gl_TexCoord[0].xy, 0.0, 1.0);
    vec3 normal = vec3(0.0, 0.0, 1.0);
    if (bumpFloats[0] > 0.5) {
        vec4 texel = xformTex2D(normalMap, place, normal_map_texture_matrix);
        normal = normalize(mix(normal, (texel.xyz - 0.5) * 2.0, texel.a));
    }
    vec2 u = vec2(bumpFloats[2], 0.0), v = vec2(0.0, bumpFloats[3]);
    vec2 slope = vec2(height(place, u) - height(place, -u), height(place, v) - height(place, -v));
    float alpha = xformTex2D(bumpMap, place, bump_gradient_texture_matrix).a;
    normal.xy -= slope * (2.0 * bumpFloats[1] * alpha);

    vec3 turned = gl_TexCoord[2].xyz * normal.x + gl_TexCoord[3].xyz * normal.y;
    turned.z += normal.z;
    gl_FragColor = vec4((normalize(turned) + 1.0) * 0.49803921568, 1.0);
}
)";

uint32_t Get(QelGLProgram& program) {
    if (!QEL_ASSERT(program.Prepare(), "GLSL SHADER COMPILATION ERROR!"))
        throw qel_exception(QEL_ERROR_OPENGL);
    return program.ID();
}

} // namespace

QelUVPrograms::QelUVPrograms()
    : fUnlitTexture(kVertexText, kUnlitText), fNormalMap(kVertexText, kNormalMapText) {}

uint32_t QelUVPrograms::UnlitTexture() { return Get(fUnlitTexture); }
uint32_t QelUVPrograms::NormalMap() { return Get(fNormalMap); }
