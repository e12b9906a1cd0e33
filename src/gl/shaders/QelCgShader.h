// One program that the engine draws with, written in Cg or in GLSL.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "gl/shaders/QelVertexArray.h"
#include "math/matrix/QelSSEMatrix.h"
#include "platform/cg/QelCgTranslator.h"
#include "records/QelHostFunctions.h"
#include "records/QelTypes.h"

// Where the text of a program comes from: files that the host serves.
struct QelShaderSource {
    const char* cgFile = nullptr; // null: the program is written in GLSL
    const char* vertex = "";      // an entry of the Cg file, or a GLSL file
    const char* fragment = "";
    std::string defines = {}; // "#define" lines for both. Any text brings in the shared GLSL code
};

// A parameter of one program. Setting one that the program lacks does nothing, since its text may
// have been compiled without it.
struct QelShaderParameter {
    int32_t location = -1;
    uint32_t type = 0; // OpenGL's; a small one takes the first of the values that it is given
    explicit operator bool() const { return location >= 0; }
};

// A context must be current for all of this, the destructor included.
class QelCgShader {
public:
    // Null after a failure. The log says why, and with logging switched on the failing text lies in
    // the Documents folder.
    static std::unique_ptr<QelCgShader> Load(QelShaderProviderCallback provider,
                                             const QelShaderSource& source);
    // The same for texts that are at hand.
    static std::unique_ptr<QelCgShader> FromCg(const std::string& text, const char* vertexEntry,
                                               const char* fragmentEntry);
    static std::unique_ptr<QelCgShader> FromCg(const std::string& vertexText,
                                               const char* vertexEntry,
                                               const std::string& fragmentText,
                                               const char* fragmentEntry);
    static std::unique_ptr<QelCgShader> FromGLSL(const std::string& vertex,
                                                 const std::string& fragment);
    virtual ~QelCgShader();
    QelCgShader(const QelCgShader&) = delete;
    QelCgShader& operator=(const QelCgShader&) = delete;

    // The parameters of the two halves of a Cg program are different ones, even with equal names.
    // GLSL doesn't tell them apart. The driver is asked once for each name.
    QelShaderParameter Find(QelCgStage stage, const std::string& name) const;

    // Values last until they are set anew, whether or not the program is bound.
    void Set(QelShaderParameter parameter, float x, float y = 0, float z = 0, float w = 0);
    void Set(QelShaderParameter parameter, const QelVector3& v) { Set(parameter, v.x, v.y, v.z); }
    void Set(QelShaderParameter parameter, const float4& v) { Set(parameter, v.x, v.y, v.z, v.w); }
    void Set(QelShaderParameter parameter, const QelSSEMatrix& m);

    // Puts a texture on the sampler's own unit and leaves that unit active, so that the texture's
    // filter and wrap can be set next. False for a name that is no texture.
    bool SetTexture(QelShaderParameter sampler, uint32_t texture);
    void ClearTexture(QelShaderParameter sampler);

    // Where the vertex half of a Cg program finds its input of this name, such as "place" or
    // "mesh.place", until it is disabled. False if it has none. For clients.
    bool SetVertexArray(const std::string& input, const QelVertexArray& array) const;
    bool DisableVertexArray(const std::string& input) const;

    void Bind() const;
    // Also takes the program's textures off their units.
    void Unbind() const;

    uint32_t Program() const { return fProgram; }
    bool IsCg() const { return fIsCg; }

protected:
    QelCgShader(uint32_t program, bool isCg);

private:
    // Samplers of different kinds can't share a unit, so each has one from the start.
    struct Sampler {
        int32_t location;
        uint32_t target;
        uint32_t unit;
    };

    void ReadUniforms(); // and gives the samplers their units
    QelShaderParameter FindUniform(const std::string& name) const;
    const Sampler* FindSampler(QelShaderParameter parameter) const;
    // Remembers the values. False when the program has just these already: most are the same from
    // mesh to mesh, and the driver is slower to find that out.
    template <size_t kCount>
    bool Changes(QelShaderParameter parameter, const float (&values)[kCount]);

    uint32_t fProgram;
    const bool fIsCg;
    std::vector<Sampler> fSamplers;
    std::map<std::string, uint32_t> fTypes;     // of the uniforms; arrays without an index
    std::map<std::string, std::string> fInputs; // of Cg programs: OpenGL's names for them
    mutable std::map<std::string, QelShaderParameter> fParameters; // by their names
    std::vector<std::array<float, 16>> fValues;                    // by location
};
