// Surfaces with the materials of the scene: lit, or one of their maps as it is.
#pragma once

#include <vector>

#include "gl/cache/QelGLCacher.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/surface/QelCgSurfaceShader.h"

// Whether each material has its program. Fixed-function OpenGL, which takes over otherwise, knows
// few lights and no shadows.
bool QelHasSurfacePrograms(const QelPassInput& pass);

class QelSurfaceBinder : public QelMaterialBinder {
public:
    QelSurfaceBinder(const QelPassInput& pass, const QelRenderMode& mode, QelMaterialShare share);
    ~QelSurfaceBinder() override;
    void Begin(const QelDrawItem& item) override;
    bool Bind(int material) override;
    bool WantsFaceNormals() const override;

protected:
    // Draws with the program from now on; null: without any.
    void Use(QelCgSurfaceShader* program, const QelGLCachedMaterial& cached);
    virtual QelLightingLook GetLightingLook() const;

private:
    bool IsOnTurn(const QelGLCachedMaterial& cached) const;
    void ChooseParts(const QelGLCachedMaterial& cached) const;
    void PrepareProgram(QelCgSurfaceShader& program);
    void Blend(const QelCgSurfaceShader* program) const; // null: as fixed-function OpenGL needs it
    void SetMaterial(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached);
    // What a 3D printer makes of the material.
    void SetPrint(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached);
    void SetPrintNoise(QelCgSurfaceShader& program);
    // How far paint reaches round the surface.
    void SetPaintSizes(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached);
    void SetMaps(QelCgSurfaceShader& program, const QelGLCachedMaterial& cached);

    const QelPassInput& fPass;
    const QelRenderMode fMode;
    const QelMaterialShare fShare;
    const QelSurfaceVariant fVariant;
    const QelMapType fShownMap;
    const QelSurfaceView fView;
    const QelSurfaceSky fSky; // of materials without surroundings of their own
    const QelSurfaceBackdrop fBackdrop;

    QelSurfaceTransforms fTransforms; // of the mesh
    const QelMesh* fMesh = nullptr;
    float fShadowOpacity = 1;
    bool fHasNormals = true;
    bool fReceivesShadows = true;
    std::vector<const QelCgSurfaceShader*> fPrepared; // they know the view and the lights
    QelCgSurfaceShader* fBound = nullptr;
};
