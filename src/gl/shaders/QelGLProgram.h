// A program from GLSL texts that are built into the engine, made when it is first needed.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

// A context must be current for all but the constructor.
class QelGLProgram {
public:
    QelGLProgram(std::string vertexText, std::string fragmentText);
    ~QelGLProgram() { Release(); }
    QelGLProgram(const QelGLProgram&) = delete;
    QelGLProgram& operator=(const QelGLProgram&) = delete;

    // False when the driver has no program for the texts. If it refuses them, it is asked but once.
    bool Prepare();
    uint32_t ID() const { return *fProgram; } // valid after Prepare()
    void Release();

private:
    const std::string fVertexText, fFragmentText;
    std::optional<uint32_t> fProgram;
};
