#include "gl/shaders/QelCgShader.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelCgErrorReport.h"
#include "gl/shaders/QelGLSL.h"
#include "gl/shaders/QelShaderText.h"

namespace {

constexpr const char* kSharedGLSL = "shared_glsl_functions.glsl";

// 0 for parameters that aren't samplers.
uint32_t textureTarget(GLenum uniformType) {
    switch (uniformType) {
        case GL_SAMPLER_1D:
            return GL_TEXTURE_1D;
        case GL_SAMPLER_2D:
            return GL_TEXTURE_2D;
        case GL_SAMPLER_3D:
            return GL_TEXTURE_3D;
        case GL_SAMPLER_CUBE:
            return GL_TEXTURE_CUBE_MAP;
        case GL_SAMPLER_2D_RECT:
            return GL_TEXTURE_RECTANGLE;
        default:
            return 0;
    }
}

QelCgTranslation translate(const std::string& text, QelCgStage stage, const char* entry) {
    QelCgTranslation translation = QelTranslateCg(text, stage, entry);
    if (!translation) QelReportCgError(text, entry, translation.listing);
    return translation;
}

void setWholeNumbers(uint32_t program, int location, const std::vector<int>& values) {
    constexpr decltype(&glProgramUniform1iv) kSetters[] = {
        &glProgramUniform1iv, &glProgramUniform2iv, &glProgramUniform3iv, &glProgramUniform4iv};
    (*kSetters[values.size() - 1])(program, location, 1, values.data());
}

void setDefaults(uint32_t program, const std::vector<QelCgDefault>& defaults) {
    for (const auto& [uniform, values, isInteger] : defaults) {
        const int location = glGetUniformLocation(program, uniform.c_str());
        if (location < 0) continue;
        if (isInteger) {
            setWholeNumbers(program, location, {values.begin(), values.end()});
            continue;
        }
        switch (values.size()) {
            case 1:
                glProgramUniform1fv(program, location, 1, values.data());
                break;
            case 2:
                glProgramUniform2fv(program, location, 1, values.data());
                break;
            case 3:
                glProgramUniform3fv(program, location, 1, values.data());
                break;
            default:
                glProgramUniform4fv(program, location, 1, values.data());
                break;
        }
    }
}

} // namespace

std::unique_ptr<QelCgShader> QelCgShader::Load(QelShaderProviderCallback provider,
                                               const QelShaderSource& source) {
    const std::string& defines = source.defines;
    if (source.cgFile) {
        const auto text = QelLoadShaderText(provider, source.cgFile);
        return text ? FromCg(defines + *text, source.vertex, source.fragment) : nullptr;
    }
    const auto vertex = QelLoadShaderText(provider, source.vertex);
    const auto fragment = QelLoadShaderText(provider, source.fragment);
    const auto shared = QelLoadShaderText(provider, kSharedGLSL);
    if (!vertex || !fragment || !shared) return nullptr;
    return FromGLSL(defines + *vertex, defines.empty() ? *fragment : defines + *shared + *fragment);
}

std::unique_ptr<QelCgShader> QelCgShader::FromCg(const std::string& text, const char* vertexEntry,
                                                 const char* fragmentEntry) {
    return FromCg(text, vertexEntry, text, fragmentEntry);
}

std::unique_ptr<QelCgShader> QelCgShader::FromCg(const std::string& vertexText,
                                                 const char* vertexEntry,
                                                 const std::string& fragmentText,
                                                 const char* fragmentEntry) {
    const QelCgTranslation vertex = translate(vertexText, QelCgStage::kVertex, vertexEntry);
    const QelCgTranslation fragment = translate(fragmentText, QelCgStage::kFragment, fragmentEntry);
    if (!vertex || !fragment) return nullptr;
    const uint32_t program = QelGLSLCreateProgram(vertex.glsl.c_str(), fragment.glsl.c_str());
    if (program == kQelGLNoObject) return nullptr;
    setDefaults(program, vertex.defaults);
    setDefaults(program, fragment.defaults);
    return std::unique_ptr<QelCgShader>(new QelCgShader(program, true));
}

std::unique_ptr<QelCgShader> QelCgShader::FromGLSL(const std::string& vertex,
                                                   const std::string& fragment) {
    const uint32_t program = QelGLSLCreateProgram(vertex.c_str(), fragment.c_str());
    if (program == kQelGLNoObject) return nullptr;
    return std::unique_ptr<QelCgShader>(new QelCgShader(program, false));
}

QelCgShader::QelCgShader(uint32_t program, bool isCg) : fProgram(program), fIsCg(isCg) {
    AssignUnits();
}

QelCgShader::~QelCgShader() { glDeleteProgram(fProgram); }

void QelCgShader::AssignUnits() {
    int count = 0;
    glGetProgramiv(fProgram, GL_ACTIVE_UNIFORMS, &count);
    uint32_t unit = 0;
    for (int i = 0; i < count; ++i) {
        char name[256];
        int size = 0;
        GLenum type = 0;
        glGetActiveUniform(fProgram, i, sizeof name, nullptr, &size, &type, name);
        const uint32_t target = textureTarget(type);
        if (!target) continue;
        // An array is reported once, as "name[0]".
        const std::string first = name, array = first.substr(0, first.rfind('['));
        for (int element = 0; element < size; ++element) {
            const std::string sampler =
                element == 0 ? first : array + "[" + std::to_string(element) + "]";
            const int location = glGetUniformLocation(fProgram, sampler.c_str());
            if (location < 0) continue;
            fSamplers.push_back({location, target, unit});
            glProgramUniform1i(fProgram, location, static_cast<int>(unit++));
        }
    }
    QelGLErrorCheckpoint();
}

QelShaderParameter QelCgShader::Find(QelCgStage stage, const std::string& name) const {
    const std::string uniform = fIsCg ? QelCgUniformName(stage, name) : name;
    return {glGetUniformLocation(fProgram, uniform.c_str())};
}

void QelCgShader::Set(QelShaderParameter parameter, float x) {
    if (parameter) glProgramUniform1f(fProgram, parameter.location, x);
}

void QelCgShader::Set(QelShaderParameter parameter, float x, float y) {
    if (parameter) glProgramUniform2f(fProgram, parameter.location, x, y);
}

void QelCgShader::Set(QelShaderParameter parameter, float x, float y, float z) {
    if (parameter) glProgramUniform3f(fProgram, parameter.location, x, y, z);
}

void QelCgShader::Set(QelShaderParameter parameter, float x, float y, float z, float w) {
    if (parameter) glProgramUniform4f(fProgram, parameter.location, x, y, z, w);
}

void QelCgShader::Set(QelShaderParameter parameter, const QelSSEMatrix& m) {
    if (parameter) glProgramUniformMatrix4fv(fProgram, parameter.location, 1, GL_FALSE, m.Data());
}

const QelCgShader::Sampler* QelCgShader::FindSampler(QelShaderParameter parameter) const {
    if (!parameter) return nullptr;
    const auto found = std::ranges::find(fSamplers, parameter.location, &Sampler::location);
    return found == fSamplers.end() ? nullptr : &*found;
}

bool QelCgShader::SetTexture(QelShaderParameter parameter, uint32_t texture) {
    const Sampler* sampler = FindSampler(parameter);
    if (!sampler || texture == kQelGLNoObject) return false;
    if (!QEL_ASSERT(glIsTexture(texture), "The name doesn't belong to a texture")) {
        QelLogPrint("ERROR: Attempting to bind %d, but it's not a texture!\n",
                    static_cast<int>(texture));
        return false;
    }
    glActiveTexture(GL_TEXTURE0 + sampler->unit);
    glBindTexture(sampler->target, texture);
    QelGLErrorCheckpoint();
    return true;
}

void QelCgShader::ClearTexture(QelShaderParameter parameter) {
    const Sampler* sampler = FindSampler(parameter);
    if (!sampler) return;
    glActiveTexture(GL_TEXTURE0 + sampler->unit);
    glBindTexture(sampler->target, 0);
}

void QelCgShader::Bind() const { glUseProgram(fProgram); }

void QelCgShader::Unbind() const {
    glUseProgram(0);
    for (const Sampler& sampler : fSamplers) {
        glActiveTexture(GL_TEXTURE0 + sampler.unit);
        glBindTexture(sampler.target, 0);
    }
    glActiveTexture(GL_TEXTURE0);
    QelGLErrorCheckpoint();
}
