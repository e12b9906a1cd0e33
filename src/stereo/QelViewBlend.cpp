#include "stereo/QelViewBlend.h"

#include <GL/glew.h>

#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/shaders/QelShaderText.h"

std::unique_ptr<QelViewBlend> QelViewBlend::Make(QelShaderProviderCallback provider, int width,
                                                 int height) {
    const auto vertex = QelLoadShaderText(provider, "stereo_v.glsl");
    const auto fragment = QelLoadShaderText(provider, "stereo_f.glsl");
    auto program = vertex && fragment ? QelCgShader::FromGLSL(*vertex, *fragment) : nullptr;
    if (!program) return nullptr;
    try {
        return std::unique_ptr<QelViewBlend>(new QelViewBlend(std::move(program), width, height));
    } catch (const ExceptionOGL& error) {
        QelLogPrint(
            "ERROR!!!!!!: Buffer initialization or buffer clearing threw! Bailing out... (%s)\n",
            error.message);
        return nullptr;
    }
}

QelViewBlend::QelViewBlend(std::unique_ptr<QelCgShader> program, int width, int height)
    : fProgram(std::move(program)), fColors(GL_RGBA8, width, height) {
    const QelGLFramebufferGuard before;
    fFramebuffer.bind();
    fFramebuffer.attachTexture2D(fColors);
    if (!QelGLIsFramebufferComplete()) throw ExceptionOGL("Render target is not complete");
}

uint32_t QelViewBlend::Draw(uint32_t left, uint32_t right, float position) {
    const QelGLFramebufferGuard framebuffer;
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT);
    fFramebuffer.bind();
    glViewport(0, 0, width(), height());
    for (const GLenum test : {GL_BLEND, GL_DEPTH_TEST, GL_CULL_FACE})
        glDisable(test);

    fProgram->SetTexture(fProgram->Find(QelCgStage::kFragment, "tex0"), left);
    fProgram->SetTexture(fProgram->Find(QelCgStage::kFragment, "tex1"), right);
    fProgram->Set(fProgram->Find(QelCgStage::kFragment, "offset"), position, position, position,
                  position);
    fProgram->Bind();
    glRectf(-1, -1, 1, 1);
    fProgram->Unbind();
    QelGLErrorCheckpoint();
    return fColors.objectID();
}
