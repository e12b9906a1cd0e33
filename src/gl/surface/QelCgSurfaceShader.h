#pragma once

#include <memory>
#include <span>
#include <vector>

#include "gl/shaders/QelCgShader.h"
#include "gl/surface/QelGLCachedLight.h"
#include "gl/surface/QelShaderKey.h"
#include "gl/surface/QelSurfaceParameters.h"
#include "gl/surface/QelSurfaceValues.h"

// The program of a lit surface. Each setter hands over one group of values, in any order, before
// anything is drawn; they last until they are set anew.
class QelCgSurfaceShader {
public:
    // Null when the program can't be built. With `useCg` the lit surface is the Cg one too.
    static std::unique_ptr<QelCgSurfaceShader> Generate(QelShaderProviderCallback provider,
                                                        const QelShaderKey& key,
                                                        bool useCg = false);

    // Programs that draw surfaces but don't come from a key alone, such as a shadow catcher.
    // `program` must not be null.
    QelCgSurfaceShader(std::unique_ptr<QelCgShader> program, const QelShaderKey& key);

    const QelShaderKey& Key() const { return fKey; }
    QelCgShader& Program() { return *fProgram; }
    void Bind() const { fProgram->Bind(); }
    void Unbind() const { fProgram->Unbind(); }

    void SetTransforms(const QelSurfaceTransforms& transforms);
    void SetView(const QelSurfaceView& view);
    void SetMaterial(const QelMaterial& material, const QelMaterialLook& look);
    void SetLights(std::span<const QelGLCachedLight> lights, const QelLightingLook& look);
    // Alone when another program was bound since: it took the textures off their units.
    void BindShadowMaps(std::span<const QelGLCachedLight> lights, const QelLightingLook& look);
    void SetSky(const QelSurfaceSky& sky);
    void SetBackdrop(const QelSurfaceBackdrop& backdrop);
    // Whether QelSurfaceView::multipliesByAlpha reaches the program.
    bool CanMultiplyByAlpha() const;
    // Whether flat shading reaches the program, or doesn't matter to it. Older ones expect the
    // normals of faces instead.
    bool CanShadeFlat() const;
    void SetMirror(const QelSurfaceMirror& mirror);

    // `placement` maps texture coordinates into the image, `range` is what black and white mean.
    void SetMap(QelMapType slot, uint32_t texture, const QelSSEMatrix& placement,
                QelVector2 range = {0, 1});
    void ClearMap(QelMapType slot);
    void SetBump(int width, int height, float strength);
    // Steps of a printed surface: half the range of the heights, their mean, and how far they
    // reach.
    void SetPrintedBump(float halfRange, float mean, float lowest, float highest);
    void SetVolumeNoise(uint32_t texture, const float4& parameters);
    void SetShadowOpacity(float opacity); // of what throws a shadow
    void SetShadowNoise(uint32_t texture);
    void SetPaintSizes(QelVector2 screen, QelVector2 texture, float falloffStart, float falloffEnd);
    void SetBumpPreview(bool showBumps, bool showNormals);

private:
    struct ShadowMapParameters {
        QelShaderParameter worldToMap, mapToWorld, mapToAtlas, bounds;
    };
    struct LightParameters {
        QelShaderParameter position, specular, direction, cone, attenuation;
        QelShaderParameter color, shadow;         // in our own texts
        QelShaderParameter diffuse, shadowFactor; // in those of hosts
        std::vector<ShadowMapParameters> maps = {}, hostMaps = {};
    };
    struct MapParameters {
        QelShaderParameter sampler, placement, range;
    };

    LightParameters FindLight(const char* kind, int index, int faceCount);
    void SetLight(const LightParameters& parameters, const QelGLCachedLight& light,
                  const QelLightingLook& look);
    void SetShadow(const LightParameters& parameters, const QelGLCachedLight& light,
                   bool isReceived);
    void SetShadowAtlas(const QelGLLightShadowMap& map, bool hurries);

    template <typename... Values>
    void Set(QelShaderParameter parameter, const Values&... values) {
        fProgram->Set(parameter, values...);
    }

    const std::unique_ptr<QelCgShader> fProgram;
    const QelShaderKey fKey;
    const QelSurfaceParameters fParameters;
    float4 fRefractionFlag = {0, -1, 0, 0};
    std::array<MapParameters, kMax3DMapTypes> fMaps;
    std::vector<LightParameters> fInfiniteLights, fSpotLights, fPointLights;
    std::vector<QelShaderParameter> fLightShadowMaps; // of programs that want one for each light
};
