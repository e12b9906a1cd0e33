// All that the host has set in its own context. While this object lives, OpenGL is as in a new
// context, but for the framebuffer that is drawn into; afterwards the host finds everything again.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "gl/context/QelGLGuards.h"

class QelGLHostState {
public:
    QelGLHostState();
    ~QelGLHostState();
    QelGLHostState(const QelGLHostState&) = delete;
    QelGLHostState& operator=(const QelGLHostState&) = delete;

    uint32_t Framebuffer() const { return fFramebuffers.Saved(); }

private:
    using Matrix = std::array<float, 16>;
    struct Blending {
        bool isOn;
        std::array<int, 6> settings;
    };

    // Of all viewports: who sets the scissor of the first sets them all.
    class Scissors {
    public:
        Scissors();
        ~Scissors();

    private:
        struct Scissor {
            bool isOn;
            std::array<int, 4> box;
        };
        std::vector<Scissor> fScissors;
    };

    void SaveUnits();
    void RestoreUnits() const;
    void SaveBuffers();
    void RestoreBuffers() const;

    const Scissors fScissors; // before the next one changes them
    const QelGLFramebufferGuard fFramebuffers;
    int fRenderbuffer = 0, fVertexArray = 0, fArrayBuffer = 0;
    int fProgram = 0, fPipeline = 0, fVertexProgram = 0, fFragmentProgram = 0;
    int fClipOrigin = 0, fClipDepth = 0;
    int fProvokingVertex = 0, fMatrixMode = 0;
    Matrix fProjection = {}, fModelView = {};
    std::vector<bool> fSwitches;
    std::array<float, 4> fColor = {}, fSecondaryColor = {}, fNormal = {};
    int fActiveUnit = 0;
    std::vector<Matrix> fTextureMatrices; // of each unit
    std::vector<std::array<float, 4>> fTextureCoordinates;
    std::vector<float> fLevelBiases;
    std::vector<int> fSamplers;
    std::vector<Blending> fBlending; // of each draw buffer: OpenGL's stack only keeps the first
};
