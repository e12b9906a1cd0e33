// What the graphics card and its driver can do. Asked once for each context, then read by every
// pass and cache.
#pragma once

#include <cstdint>
#include <string>

struct QelGLSupports {
    bool fOpenGL12 = false;
    bool fOpenGL14 = false;
    bool fOpenGL15 = false;
    bool fOpenGL20 = false;
    bool fOpenGL21 = false;
    bool fUseFBO = false;
    bool fProgrammableShading = false; // assembly programs for vertices and fragments
    bool fTextureRectangles = false;
    bool fFramebufferObjects = false;
    bool fVertexBufferObjects = false;
    bool fFloatTextures = false;
    bool fOcclusionQuery = false;
    bool fPointSprites = false;
    bool fNonPowerOfTwoTextures = false;
    bool fDepthPeelingSupported = false; // never detected, though programs have a variant for it
    bool fCubeMaps = false;
    bool fGLSL = false;
    bool fNeedsCgSurfaces = false; // the driver can't be trusted with the GLSL surface programs
    int32_t fMaxTextureWidth = 0;
    int32_t fMaxTextureHeight = 0;
    float fAliasedPointSizeRange[2] = {0, 0};
    float fAliasedLineWidthRange[2] = {0, 0};
    bool fMinimalGLMode = false; // the engine then offers fewer render styles
    bool fDisableOpenGL = false; // it can't be used: nothing may be drawn
    uint32_t fTotalVRAM = 0;     // bytes

    // Textures are asked for at this fraction of their size, so that they fit the card's memory.
    int32_t fXTextureShrinkFactor = 1;
    int32_t fYTextureShrinkFactor = 1;

    std::string fVendorLowerCase;
    std::string fRendererLowerCase;
};

bool QelGLIsIntelRenderer(const QelGLSupports& supports); // for clients
bool QelGLIsNvidiaRenderer(const QelGLSupports& supports);

// The functions that the probe calls. Tests replace them to simulate another card.
struct QelGLDriver {
    const char* (*getString)(uint32_t name);
    bool (*isSupported)(const char* extension); // versions and extensions, as "GL_VERSION_2_0"
};
extern const QelGLDriver kQelGLCurrentDriver;

// Loads OpenGL's functions for the context that is current. False when that fails.
bool QelGLLoadFunctions();

// Nothing is supported on a card that the engine can't use.
QelGLSupports QelGLProbeCapabilities(uint32_t totalVRAM,
                                     const QelGLDriver& driver = kQelGLCurrentDriver);
