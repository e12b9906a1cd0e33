// The parameters of a surface program, apart from those of each map and each light.
#pragma once

#include "gl/shaders/QelCgShader.h"

class QelSurfaceParameters {
    const QelCgShader& fProgram; // the first member: all others are looked up in it

    QelShaderParameter Vertex(const char* name) const {
        return fProgram.Find(QelCgStage::kVertex, name);
    }
    QelShaderParameter Fragment(const char* name) const {
        return fProgram.Find(QelCgStage::kFragment, name);
    }

public:
    explicit QelSurfaceParameters(const QelCgShader& program) : fProgram(program) {}

    const QelShaderParameter modelViewProj = Vertex("modelViewProj");
    const QelShaderParameter modelView = Vertex("modelView");
    const QelShaderParameter modelViewIT = Vertex("modelViewIT");
    const QelShaderParameter modelViewCamera = Vertex("modelViewCamera");
    const QelShaderParameter normalMultiplier = Vertex("normalMultiplier");
    const QelShaderParameter screenSize = Vertex("uivScreenSize");
    const QelShaderParameter paintTextureSize = Vertex("uivTextureSize");
    const QelShaderParameter fragmentModelViewCamera = Fragment("fmodelViewCamera");
    const QelShaderParameter fragmentModelViewIT = Fragment("fmodelViewIT");
    const QelShaderParameter fragmentModelViewInverted = Fragment("fmodelViewInverted");
    const QelShaderParameter inverseMVP = Fragment("inverseMVPMatrix");
    const QelShaderParameter worldToUV = Fragment("worldToUV");
    const QelShaderParameter eyeToWorld = Fragment("iEyeToWorldMatrix");
    const QelShaderParameter eyeToUnitBox = Fragment("iEyeToNormalizedBBOXMatrix");
    const QelShaderParameter boxDiagonal = Fragment("gBBOXDiagonal");
    const QelShaderParameter clippingPlane = Fragment("clippingPlane");
    const QelShaderParameter mirrorClippingPlane = Fragment("extraReflectionClippingPlane");
    const QelShaderParameter forceFlatShading = Fragment("qel_force_flat_shading");
    const QelShaderParameter multipliesByAlpha = Fragment("gMultipliesByAlpha");
    const QelShaderParameter ambient = Fragment("material.Ka");
    const QelShaderParameter diffuse = Fragment("material.Kd");
    const QelShaderParameter specular = Fragment("material.Ks");
    const QelShaderParameter emission = Fragment("material.Ke");
    const QelShaderParameter ownLight = Fragment("material.selfillum");
    const QelShaderParameter lightingEffects = Fragment("material.le_params");
    const QelShaderParameter shininess = Fragment("material.shininess");
    const QelShaderParameter reflectivity = Fragment("material.reflectivity");
    const QelShaderParameter opacity = Fragment("material.opacity");
    const QelShaderParameter ior = Fragment("material.ior");
    const QelShaderParameter roughness = Fragment("roughness");
    const QelShaderParameter refractionFlag = Fragment("refraction_flag");
    const QelShaderParameter globalAmbient = Fragment("iGlobalAmbientColor");
    const QelShaderParameter shadowMap = Fragment("gShadowMap");
    const QelShaderParameter shadowTint = Fragment("gShadowTint");
    const QelShaderParameter shadowFirst = Fragment("gShadowFirst");
    const QelShaderParameter shadowLookupBudget = Fragment("gShadowLookupBudget");
    const QelShaderParameter shadowMapTexel = Fragment("gShadowMapTextureNormalizers");
    const QelShaderParameter shadowNoise = Fragment("noiseTexture");
    const QelShaderParameter tileOrigin = Fragment("gTileOrigin");
    const QelShaderParameter shadowOpacity = Fragment("meshShadowOpacity");
    const QelShaderParameter reflectionTransform = Fragment("reflectionTransformationMatrix");
    const QelShaderParameter refractionTransform = Fragment("refractionTransformationMatrix");
    const QelShaderParameter backdrop = Fragment("background_texture");
    const QelShaderParameter backdropPlacement = Fragment("background_texture_matrix");
    const QelShaderParameter irradianceTransform =
        Fragment("sphericalHarmonicsTransformationMatrix");
    const QelShaderParameter irradianceRed = Fragment("sphericalHarmonicMatrixRed");
    const QelShaderParameter irradianceGreen = Fragment("sphericalHarmonicMatrixGreen");
    const QelShaderParameter irradianceBlue = Fragment("sphericalHarmonicMatrixBlue");
    const QelShaderParameter environmentColor = Fragment("environmentColor");
    const QelShaderParameter mirroredColor = Fragment("mirroredColor");
    const QelShaderParameter unscaledLightColor = Fragment("unscaledIBLColor");
    const QelShaderParameter blurredEnvironment = Fragment("discreteShininess3DTex");
    const QelShaderParameter hasBlurredEnvironment = Fragment("gHasBlurredSurroundings");
    const QelShaderParameter bumpTexel = Fragment("bumpTextureNormalizer");
    const QelShaderParameter bumpStrength = Fragment("bumpStrength");
    const QelShaderParameter printedBump = Fragment("qel_bump_2_params");
    const QelShaderParameter bumpPreview = Fragment("bumpNormalPreviewFlags");
    const QelShaderParameter volumeNoise = Fragment("volumeNoiseTexture");
    const QelShaderParameter volumeNoiseParameters = Fragment("volumeNoiseBumpParams");
    const QelShaderParameter textureSize = Fragment("textureSize");
    const QelShaderParameter mirrorColor = Fragment("reflectionColorOpacity");
    const QelShaderParameter mirrorImage = Fragment("reflectionTexture");
    const QelShaderParameter mirrorDepth = Fragment("reflectionDepthTexture");
    const QelShaderParameter mirrorTransform = Fragment("objectUVtoReflectionUV");
    const QelShaderParameter groundPlane = Fragment("groundPlaneWorldEquation");
    const QelShaderParameter mirrorSize = Fragment("reflectionBufferDimensions");
    const QelShaderParameter mirrorBlur = Fragment("reflectionBlur");
};
