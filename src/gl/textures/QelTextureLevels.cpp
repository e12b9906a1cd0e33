// OpenGL halves the size from level to level and rounds down. Of three texels that become one,
// drivers take but two, and fine patterns turn into one of their colours. So from the first odd
// size on, each texel here is the mean of the area that it covers.
#include "gl/textures/QelTextureLevels.h"

#include <GL/glew.h>

#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/errors/QelGLDiagnostics.h"

namespace {

constexpr char kVertexText[] = R"(#version 130
void main() { gl_Position = gl_Vertex; }
)";

constexpr char kFragmentText[] = R"(#version 130
uniform sampler2D finerLevel;
uniform vec2 finerPerTexel;

void main() {
    vec2 from = floor(gl_FragCoord.xy) * finerPerTexel;
    vec2 to = from + finerPerTexel;
    ivec2 last = textureSize(finerLevel, 0) - 1;
    vec4 sum = vec4(0.0);
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            vec2 texel = floor(from) + vec2(float(column), float(row));
            vec2 covered = max(min(to, texel + 1.0) - max(from, texel), 0.0);
            sum += texelFetch(finerLevel, min(ivec2(texel), last), 0) * (covered.x * covered.y);
        }
    }
    gl_FragColor = sum / (finerPerTexel.x * finerPerTexel.y);
}
)";

struct Size {
    GLint width = 0, height = 0;
    bool IsOdd() const { return (width > 1 && width % 2) || (height > 1 && height % 2); }
    bool IsLast() const { return width <= 1 && height <= 1; }
};

Size SizeOf(GLint level) {
    Size size;
    glGetTexLevelParameteriv(GL_TEXTURE_2D, level, GL_TEXTURE_WIDTH, &size.width);
    glGetTexLevelParameteriv(GL_TEXTURE_2D, level, GL_TEXTURE_HEIGHT, &size.height);
    return size;
}

void ReadOnly(GLint first, GLint last) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_BASE_LEVEL, first);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, last);
}

void DrawLevel(uint32_t texture, uint32_t program, GLint level, const Size& finer) {
    const Size size = SizeOf(level);
    ReadOnly(level - 1, level - 1);
    glFramebufferTexture2DEXT(GL_FRAMEBUFFER_EXT, GL_COLOR_ATTACHMENT0_EXT, GL_TEXTURE_2D, texture,
                              level);
    if (!QelGLIsFramebufferComplete()) return;
    glViewport(0, 0, size.width, size.height);
    glUniform2f(glGetUniformLocation(program, "finerPerTexel"),
                float(finer.width) / float(size.width), float(finer.height) / float(size.height));
    glRectf(-1, -1, 1, 1);
}

void DrawLevelsFrom(GLint firstOdd, uint32_t texture, uint32_t program) {
    const QelGLFramebufferGuard framebufferBefore;
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT);
    for (const GLenum test : {GL_BLEND, GL_CULL_FACE, GL_DEPTH_TEST, GL_STENCIL_TEST, GL_ALPHA_TEST,
                              GL_SCISSOR_TEST, GL_CLIP_PLANE0, GL_CLIP_PLANE1})
        glDisable(test);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    GLint programBefore = 0, unit = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &programBefore);
    glGetIntegerv(GL_ACTIVE_TEXTURE, &unit);

    const QelGLFramebuffer framebuffer;
    framebuffer.bind();
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "finerLevel"), unit - GL_TEXTURE0);
    GLint level = firstOdd;
    for (Size finer = SizeOf(level); !finer.IsLast(); finer = SizeOf(level))
        DrawLevel(texture, program, ++level, finer);
    constexpr GLint kAllLevels = 1000;
    ReadOnly(0, kAllLevels);
    glUseProgram(GLuint(programBefore));
}

} // namespace

QelTextureLevels::QelTextureLevels() : fProgram(kVertexText, kFragmentText) {}

void QelTextureLevels::Make(uint32_t texture) {
    glGenerateMipmap(GL_TEXTURE_2D);
    GLint level = 0;
    Size size = SizeOf(level);
    while (!size.IsLast() && !size.IsOdd())
        size = SizeOf(++level);
    if (size.IsLast()) return;
    if (fProgram.Prepare()) DrawLevelsFrom(level, texture, fProgram.ID());
    QelGLErrorCheckpoint();
}
