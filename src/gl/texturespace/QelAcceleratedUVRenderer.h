// Draws the scene with OpenGL over the unit square: each face where its texture coordinates are, so
// that the picture is a map of the texture that the host is painting. QelSoftwareUVRenderer makes
// the same picture without OpenGL.
#pragma once

#include "gl/texturespace/QelUVPrograms.h"
#include "gl/texturespace/QelUVTriangles.h"

struct QelGLCachedMaterial;
struct QelPassInput;

// A context must be current for all of this, the destructor included.
class QelAcceleratedUVRenderer {
public:
    QelAcceleratedUVRenderer() = default;
    ~QelAcceleratedUVRenderer();
    QelAcceleratedUVRenderer(const QelAcceleratedUVRenderer&) = delete;
    QelAcceleratedUVRenderer& operator=(const QelAcceleratedUVRenderer&) = delete;

    // The numbers of the faces, or with k3DStyleUnlitTexture the painted map at new coordinates.
    void Draw(const QelPassInput& pass);

private:
    QelTexturedLook MakeLook(const QelPassInput& pass, const QelGLCachedMaterial& material);
    uint32_t NoImage();

    QelUVTriangles fTriangles;
    QelUVPrograms fPrograms;
    uint32_t fNoImage = kQelGLNoObject; // transparent
};
