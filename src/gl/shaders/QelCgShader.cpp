#include "gl/shaders/QelCgShader.h"

#include <GL/glew.h>

#include <algorithm>
#include <cstring>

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

// All elements of an array have its type.
std::string withoutIndex(const std::string& uniform) {
    return uniform.substr(0, uniform.ends_with(']') ? uniform.rfind('[') : uniform.npos);
}

// Smaller matrices take the upper left part of the values.
void setMatrix(uint32_t program, QelShaderParameter parameter, bool hasRowsAsColumns,
               const float (&values)[16]) {
    struct Small {
        GLenum type;
        int columns, rows;
        PFNGLPROGRAMUNIFORMMATRIX3FVPROC set;
    };
    const Small kinds[] = {{GL_FLOAT_MAT2, 2, 2, glProgramUniformMatrix2fv},
                           {GL_FLOAT_MAT2x3, 2, 3, glProgramUniformMatrix2x3fv},
                           {GL_FLOAT_MAT2x4, 2, 4, glProgramUniformMatrix2x4fv},
                           {GL_FLOAT_MAT3x2, 3, 2, glProgramUniformMatrix3x2fv},
                           {GL_FLOAT_MAT3, 3, 3, glProgramUniformMatrix3fv},
                           {GL_FLOAT_MAT3x4, 3, 4, glProgramUniformMatrix3x4fv},
                           {GL_FLOAT_MAT4x2, 4, 2, glProgramUniformMatrix4x2fv},
                           {GL_FLOAT_MAT4x3, 4, 3, glProgramUniformMatrix4x3fv}};
    const Small* kind = std::ranges::find(kinds, parameter.type, &Small::type);
    if (kind == std::end(kinds))
        return glProgramUniformMatrix4fv(program, parameter.location, 1, hasRowsAsColumns, values);
    float part[12], *next = part;
    for (int column = 0; column < kind->columns; ++column)
        for (int row = 0; row < kind->rows; ++row)
            *next++ = values[hasRowsAsColumns ? 4 * row + column : 4 * column + row];
    kind->set(program, parameter.location, 1, GL_FALSE, part);
}

QelCgTranslation translate(const std::string& text, QelCgStage stage, const char* entry) {
    QelCgTranslation translation = QelTranslateCg(text, stage, entry);
    if (!translation) QelReportCgError(text, entry, translation.listing);
    return translation;
}

} // namespace

std::unique_ptr<QelCgShader> QelCgShader::Load(QelShaderProviderCallback provider,
                                               const QelShaderSource& source) {
    const std::string& defines = source.defines;
    if (source.cgFile) {
        const auto text = QelLoadShaderText(provider, source.cgFile);
        return text ? FromCg(defines + *text, source.vertex, source.fragment) : nullptr;
    }
    const auto load = [&](const char* file, const char* half) {
        auto text = QelLoadShaderText(provider, file);
        if (!text) QelLogPrint("... GLSL %s shader code failed, bailing!..\n", half);
        return text;
    };
    const auto vertex = load(source.vertex, "vertex");
    const auto fragment = vertex ? load(source.fragment, "fragment") : std::nullopt;
    const auto shared = fragment ? load(kSharedGLSL, "SHARED") : std::nullopt;
    if (!shared) return nullptr;
    if (!defines.empty()) return FromGLSL(defines + *vertex, defines + *shared + *fragment);
    QelLogPrint("... No shader prefix, compiling 2 shaders without it...\n");
    return FromGLSL(*vertex, *fragment);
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
    const uint32_t program =
        QelGLSLCreateProgram(vertex.glsl.c_str(), fragment.glsl.c_str()).value_or(kQelGLNoObject);
    if (program == kQelGLNoObject) return nullptr;
    std::unique_ptr<QelCgShader> shader(new QelCgShader(program, true));
    shader->fInputs = vertex.inputs;
    return shader;
}

std::unique_ptr<QelCgShader> QelCgShader::FromGLSL(const std::string& vertex,
                                                   const std::string& fragment) {
    const uint32_t program =
        QelGLSLCreateProgram(vertex.c_str(), fragment.c_str()).value_or(kQelGLNoObject);
    if (program == kQelGLNoObject) return nullptr;
    return std::unique_ptr<QelCgShader>(new QelCgShader(program, false));
}

QelCgShader::QelCgShader(uint32_t program, bool isCg) : fProgram(program), fIsCg(isCg) {
    ReadUniforms();
}

QelCgShader::~QelCgShader() { QelGLSLDeleteProgram(&fProgram); }

void QelCgShader::ReadUniforms() {
    int count = 0;
    glGetProgramiv(fProgram, GL_ACTIVE_UNIFORMS, &count);
    uint32_t unit = 0;
    for (int i = 0; i < count; ++i) {
        char name[1024];
        int size = 0;
        GLenum type = 0;
        glGetActiveUniform(fProgram, i, sizeof name, nullptr, &size, &type, name);
        fTypes[withoutIndex(name)] = type;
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
    const auto [found, isNew] = fParameters.try_emplace(uniform);
    if (!isNew) return found->second;
    found->second = FindUniform(uniform);
    if (fIsCg && !found->second && name.find('.') != std::string::npos)
        found->second = FindUniform(QelCgMemberSamplerName(stage, name));
    return found->second;
}

QelShaderParameter QelCgShader::FindUniform(const std::string& name) const {
    const int location = glGetUniformLocation(fProgram, name.c_str());
    const auto type = fTypes.find(withoutIndex(name));
    if (location < 0 || type == fTypes.end()) return {location};
    return {location, type->second};
}

template <size_t kCount>
bool QelCgShader::Changes(QelShaderParameter parameter, const float (&values)[kCount]) {
    if (!parameter) return false;
    const auto place = static_cast<size_t>(parameter.location);
    if (place >= fValues.size()) {
        std::array<float, 16> unknown;
        std::memset(unknown.data(), 0xFF, sizeof unknown); // equals no number
        fValues.resize(place + 1, unknown);
    }
    float* const known = fValues[place].data();
    if (std::memcmp(known, values, sizeof values) == 0) return false;
    std::memcpy(known, values, sizeof values);
    return true;
}

void QelCgShader::Set(QelShaderParameter parameter, float x, float y, float z, float w) {
    if (!Changes(parameter, {x, y, z, w})) return;
    switch (parameter.type) {
        case GL_FLOAT:
        case GL_BOOL:
            return glProgramUniform1f(fProgram, parameter.location, x);
        case GL_FLOAT_VEC2:
            return glProgramUniform2f(fProgram, parameter.location, x, y);
        case GL_FLOAT_VEC3:
            return glProgramUniform3f(fProgram, parameter.location, x, y, z);
        case GL_INT:
            return glProgramUniform1i(fProgram, parameter.location, GLint(x));
        case GL_INT_VEC2:
            return glProgramUniform2i(fProgram, parameter.location, GLint(x), GLint(y));
        default:
            return glProgramUniform4f(fProgram, parameter.location, x, y, z, w);
    }
}

void QelCgShader::Set(QelShaderParameter parameter, const QelSSEMatrix& m) {
    float values[16];
    std::memcpy(values, m.Data(), sizeof values);
    // A translated program has the rows as its columns.
    if (Changes(parameter, values)) setMatrix(fProgram, parameter, fIsCg, values);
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
        QelLogPrint(fIsCg ? "ERROR: Attempting to bind %d, but it's not a texture!\n"
                          : "ERROR: Texture ID %d passed to ActivateGLSLTexture is not a valid GL "
                            "Texture ID!\n",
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

bool QelCgShader::SetVertexArray(const std::string& input, const QelVertexArray& array) const {
    const auto found = fInputs.find(QelCgInputName(input));
    return found != fInputs.end() && QelSetVertexArray(found->second, array);
}

bool QelCgShader::DisableVertexArray(const std::string& input) const {
    const auto found = fInputs.find(QelCgInputName(input));
    return found != fInputs.end() && QelDisableVertexArray(found->second);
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
