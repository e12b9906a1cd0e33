#include "gl/shaders/QelVertexArray.h"

#include <GL/glew.h>

#include <algorithm>
#include <iterator>

#include "gl/errors/QelGLDiagnostics.h"

namespace {

constexpr std::string_view kTexCoord = "gl_MultiTexCoord";

struct Variable {
    std::string_view name;
    GLenum state;
    void (*setPointer)(const QelVertexArray& array, const void* values);
};

const Variable kVariables[] = {
    {"gl_Vertex", GL_VERTEX_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glVertexPointer(a.size, a.type, a.stride, values);
     }},
    {"gl_Normal", GL_NORMAL_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glNormalPointer(a.type, a.stride, values);
     }},
    {"gl_Color", GL_COLOR_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glColorPointer(a.size, a.type, a.stride, values);
     }},
    {"gl_SecondaryColor", GL_SECONDARY_COLOR_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glSecondaryColorPointer(a.size, a.type, a.stride, values);
     }},
    {"gl_FogCoord", GL_FOG_COORD_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glFogCoordPointer(a.type, a.stride, values);
     }},
    {kTexCoord, GL_TEXTURE_COORD_ARRAY,
     [](const QelVertexArray& a, const void* values) {
         glTexCoordPointer(a.size, a.type, a.stride, values);
     }},
};

// Texture coordinates of all units share one name; the active unit tells which are meant.
class VariableScope {
public:
    explicit VariableScope(const std::string& name) {
        glGetIntegerv(GL_CLIENT_ACTIVE_TEXTURE, &fUnitBefore);
        const bool isTexCoord = name.starts_with(kTexCoord);
        if (isTexCoord)
            glClientActiveTexture(GL_TEXTURE0 + GLenum(std::stoi(name.substr(kTexCoord.size()))));
        const auto* found =
            std::ranges::find(kVariables, isTexCoord ? kTexCoord : name, &Variable::name);
        if (found != std::end(kVariables)) fVariable = found;
    }
    ~VariableScope() {
        glClientActiveTexture(GLenum(fUnitBefore));
        QelGLErrorCheckpoint();
    }
    VariableScope(const VariableScope&) = delete;
    VariableScope& operator=(const VariableScope&) = delete;

    const Variable* Get() const { return fVariable; }

private:
    GLint fUnitBefore = GL_TEXTURE0;
    const Variable* fVariable = nullptr;
};

} // namespace

bool QelSetVertexArray(const std::string& variable, const QelVertexArray& array) {
    const VariableScope scope(variable);
    if (!scope.Get()) return false;
    const bool isInBuffer = array.buffer != kQelGLNoObject;
    GLint before = 0;
    glGetIntegerv(GL_ARRAY_BUFFER_BINDING, &before);
    glBindBuffer(GL_ARRAY_BUFFER, isInBuffer ? array.buffer : 0);
    glEnableClientState(scope.Get()->state);
    scope.Get()->setPointer(array, isInBuffer ? nullptr : array.values);
    glBindBuffer(GL_ARRAY_BUFFER, GLuint(before));
    return true;
}

bool QelDisableVertexArray(const std::string& variable) {
    const VariableScope scope(variable);
    if (scope.Get()) glDisableClientState(scope.Get()->state);
    return scope.Get() != nullptr;
}
