// The parameters of surface programs, apart from those of each map and each light.
#pragma once

#include <span>

#include "platform/cg/QelCgTranslator.h"

enum class QelSurfaceParameter {
    kModelViewProj,
    kModelView,
    kModelViewIT,
    kModelViewCamera,
    kNormalMultiplier,
    kScreenSize,
    kPaintTextureSize,
    kFragmentModelViewCamera,
    kFragmentModelViewIT,
    kFragmentModelViewInverted,
    kInverseMVP,
    kWorldToUV,
    kEyeToWorld,
    kEyeToUnitBox,
    kBoxDiagonal,
    kClippingPlane,
    kMirrorClippingPlane,
    kForceFlatShading,
    kMultipliesByAlpha,
    kAmbient,
    kDiffuse,
    kSpecular,
    kEmission,
    kOwnLight,
    kLightingEffects,
    kShininess,
    kReflectivity,
    kOpacity,
    kIor,
    kRoughness,
    kRefractionFlag,
    kGlobalAmbient,
    kShadowMap,
    kShadowTint,
    kShadowFirst,
    kShadowLookupBudget,
    kShadowMapTexel,
    kShadowNoise,
    kTileOrigin,
    kShadowOpacity,
    kReflectionTransform,
    kRefractionTransform,
    kBackdrop,
    kBackdropPlacement,
    kIrradianceTransform,
    kIrradianceRed,
    kIrradianceGreen,
    kIrradianceBlue,
    kEnvironmentColor,
    kUnscaledLightColor,
    kBlurredEnvironment,
    kBumpTexel,
    kBumpStrength,
    kPrintedBump,
    kBumpPreview,
    kVolumeNoise,
    kVolumeNoiseParameters,
    kTextureSize,
    kMirrorColor,
    kMirrorImage,
    kMirrorDepth,
    kMirrorTransform,
    kGroundPlane,
    kMirrorSize,
    kCount
};

struct QelSurfaceParameterName {
    QelCgStage stage;
    const char* name;
};

// In the order of the enumeration.
std::span<const QelSurfaceParameterName> QelGetSurfaceParameterNames();
