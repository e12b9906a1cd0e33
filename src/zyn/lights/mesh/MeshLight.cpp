#include "zyn/lights/mesh/MeshLight.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/geometry/Triangle.h"
#include "zyn/lighting/MaterialBRDF.h"
#include "zyn/ray/PreShader.h"
#include "zyn/ray/Shader.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/samplers/SphericalTriangle.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// Samples end just before the triangle, so that it doesn't shade itself.
constexpr float kBeforeTriangle = 0.9999f;

// The approximate solid angle in which a highlight is brighter than half its peak.
float highlightSolidAngle(float exponent) {
    const float cosine = std::pow(0.5f, 1 / exponent);
    return kPi * std::sqrt(1 - cosine * cosine);
}

// The weight of an estimate found with probability `own`, if another estimator finds the same with
// probability `other`.
float balance(float own, float other) { return own / (own + other); }

// The probability that a ray in a highlight hits a triangle.
float gatherProbability(float fraction, float highlight) {
    return 1 - std::exp(-fraction * 2 * kPi / highlight);
}

// Some directions that a smooth surface sees lead below its flat face. Rays from there pass the
// face over, so it must not light itself either: the whole of it would shine on the place.
bool isOwnFace(const ShadingPoint& point, const MeshLightNode& triangle) {
    const Primitive* const own = point.mRay.mpHit;
    return own && own->mpPreShader == triangle.mpPreShader && own->mIndex == triangle.mnFace;
}

// Whether it shines to the other side only, seen in this direction. Rays pass it from behind.
bool turnsAway(const MeshLightNode& triangle, const float4& direction) {
    const PreShader* const surface = triangle.mpPreShader;
    if (!surface || !surface->mpShader || !surface->mpShader->isOneSided()) return false;
    const auto& [a, b, c] = triangle.mpPosition;
    const float along = Dot3(Cross(*b - *a, *c - *a), direction);
    return surface->mpPlaced && surface->mpPlaced->isMirrored() ? along < 0 : along > 0;
}

} // namespace

MeshLight::MeshLight() {
    mbCastsShadows = mbEvaluateHighlights = true;
    mfRadius = 10;
    mnSamples = 4;
    addShadowParameters();
    addBoolParameter("Evaluate Highlights", &mbEvaluateHighlights);
    addBoolParameter("Evaluate Diffuse", &mbEvaluateDiffuse);
    addBoolParameter("Use Gather", &mbUseGather);
    addBoolParameter("Use Virtual Lights", &mbUseVirtualLights);
    addExtentParameters();
    addFloatParameter("Position", &mPosition.x, 3);
    addFloatParameter("Intensity", &mfIntensity);
    parameterChanged(0);
}

int32_t MeshLight::addTriangle(uint32_t face, const float4* p0, const float4* p1, const float4* p2,
                               const PreShader* preShader) {
    const Shader* emitter = preShader ? preShader->mpShader : nullptr;
    if ((mEmitters.empty() || mEmitters.back() != emitter) &&
        std::ranges::find(mEmitters, emitter) == mEmitters.end())
        mEmitters.push_back(emitter);
    return mTree.addTriangle({{p0, p1, p2}, preShader, face});
}

void MeshLight::clear() {
    mTree.clear();
    mEmitters.clear();
    resetGrid();
}

bool MeshLight::resetGrid() {
    mnGridStamp = NextChangeStamp();
    return mGrid.resetGrid();
}

bool MeshLight::rebuildIfDirty() {
    if (mTree.rebuildIfDirty() && resetGrid()) return true;
    clear();
    return false;
}

bool MeshLight::followEmission() {
    const bool changed = std::ranges::any_of(mEmitters, [this](const Shader* emitter) {
        return emitter && IsLaterStamp(emitter->getEmissionStamp(), mnGridStamp);
    });
    return !changed || resetGrid();
}

bool MeshLight::isCulled(const ShadingPoint& point) const {
    return mfIntensity <= 0 || mpSceneTree != point.mContext.mpRayQuery ||
           (mbUseVirtualLights && mTree.isEmpty());
}

void MeshLight::addSampleContribution(float u, float v, const ShadingPoint& point,
                                      const MaterialBRDF& brdf, const LightTerms& terms,
                                      float4* sum) const {
    *sum += brdf.illuminate(
        *this, u, v, point,
        {terms.mbShadows, terms.mbDiffuse, terms.mbSpecular && mbEvaluateHighlights});
}

void MeshLight::addUnorientedSampleContribution(float u, float v, const ShadingPoint& point,
                                                const MaterialBRDF& brdf, bool shadows,
                                                float4* sum) const {
    if (isCulled(point)) return;
    for (const ShadingPoint& side : {point, point.turnedRound()}) {
        for (int estimator = 0; estimator < kEstimators; ++estimator) {
            const LightSample sample = illuminate(u, v, side, estimator);
            if (!isBlack(sample.mColor)) addScatteredLight(sample, side, brdf, shadows, sum);
        }
    }
}

// Traces a ray that looks only for light. With virtual lights only the triangles that they know
// count.
bool MeshLight::traceGatherRay(const ShadingPoint& point, const float4& direction,
                               Found* out) const {
    constexpr float kFootprintSpread = 1e-4f;
    Ray ray(point.mRay, point.mPosition, direction);
    ray.mfFootprintSpread = kFootprintSpread;
    ray.setKind(RAY_EMISSION);
    if (!point.mContext.traceAndShade(&ray, kNoSky) || isBlack(ray.mShaded.mColor)) return false;
    out->mSample = {direction, ray.mfTMax * kBeforeTriangle, ray.mShaded.mColor * mfIntensity};
    if (!mbUseVirtualLights) return true;

    const PreShader* const hit = ray.mpHit ? ray.mpHit->mpPreShader : nullptr;
    if (!hit || !hit->mpPlaced) return false;
    const uint32_t face = ray.mpHit->mIndex;
    out->mpTriangle = mTree.findTriangle(hit->mpPlaced->getMeshLightIndex(face));
    if (!out->mpTriangle) return false;
    out->mfFraction = hit->mpPlaced->getSolidAngle(face, point.mPosition) / (2 * kPi);
    out->mfProbability = mGrid.getProbability(*out->mpTriangle, point.mPosition, point.mContext);
    return true;
}

// The light of a triangle chosen by its share of the power, from a place on it chosen by its solid
// angle.
bool MeshLight::sampleVirtualLight(float u, float v, const ShadingPoint& point, Found* out) const {
    constexpr float kFootprint = 1e-4f;
    const MeshLightNode* triangle =
        mGrid.chooseTriangle(point.mPosition, point.mContext, &u, &out->mfProbability);
    if (!triangle || isOwnFace(point, *triangle)) return false;

    TrianglePlace place;
    out->mfFraction = SampleSphericalTriangle(triangle->mpPosition, point.mPosition, InsideUnit(u),
                                              InsideUnit(v), &place);
    if (out->mfFraction == 0 || Dot4(point.mNormal, place.mDirection) < 1e-6f) return false;
    if (turnsAway(*triangle, place.mDirection)) return false;

    const float4 position = point.mPosition + place.mDirection * place.mfDistance;
    if (!point.mContext.isLampThere(position)) return false;
    const float4 emission =
        triangle->getEmission(place.mWeights, kFootprint, position, point.mContext);
    if (isBlack(emission)) return false;
    out->mpTriangle = triangle;
    out->mSample = {place.mDirection, place.mfDistance * kBeforeTriangle,
                    emission * (mfIntensity * out->mfFraction / out->mfProbability)};
    return true;
}

// Whether a gather ray would find the same place. Only the virtual light reaches places behind
// glass, and culled back faces.
bool MeshLight::canGather(const ShadingPoint& point, const Found& virtualLight) const {
    Found seen;
    return mbUseGather && traceGatherRay(point, virtualLight.mSample.mDirection, &seen) &&
           seen.mpTriangle == virtualLight.mpTriangle;
}

// Both estimators distribute their directions evenly: over the hemisphere, and over a triangle. A
// matt surface reflects twice the mean. Few directions of the hemisphere meet a distant light, so
// there the gather would only add noise.
LightSample MeshLight::illuminate(float u, float v, const ShadingPoint& point, int index) const {
    Found found;
    if (!mbEvaluateDiffuse) return {};
    const bool gathers = mbUseGather && (!mbUseVirtualLights ||
                                         mGrid.isNearTriangle(point.mPosition, point.mContext));
    if (index == GATHER && gathers) {
        if (!traceGatherRay(point, PointOnHemisphere(u, v, point.mNormal), &found)) return {};
        if (mbUseVirtualLights)
            found.mSample.mColor *= balance(found.mfFraction, found.mfProbability);
    } else if (index == VIRTUAL_LIGHT && mbUseVirtualLights) {
        if (!sampleVirtualLight(u, v, point, &found)) return {};
        if (gathers && canGather(point, found))
            found.mSample.mColor *= balance(found.mfProbability, found.mfFraction);
    } else {
        return {};
    }
    found.mSample.mColor *= 2;
    return found.mSample;
}

bool MeshLight::getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                                  float exponent, int index, LightSample* out) const {
    ZYN_QEL_ASSERT(std::isfinite(u) && std::isfinite(v), "The sample coordinates aren't finite");
    if (!mbEvaluateHighlights || !std::isfinite(u) || !std::isfinite(v)) return false;
    ZYN_QEL_ASSERT(!(exponent < 1e-22f), "The highlight's exponent is too small");
    if (exponent < 1e-22f) return false;
    const float highlight = highlightSolidAngle(exponent);
    ZYN_QEL_ASSERT(highlight > 1e-22f, "The highlight has no solid angle");
    if (!(highlight > 1e-22f)) return false;

    Found found;
    if (index == GATHER && mbUseGather) {
        const float4 direction =
            PointOnHemispherePhongWeighted(u, v, axis, exponent, point.mNormal);
        if (!traceGatherRay(point, direction, &found)) return false;
        if (mbUseVirtualLights)
            found.mSample.mColor *=
                balance(gatherProbability(found.mfFraction, highlight), found.mfProbability);
    } else if (index == VIRTUAL_LIGHT && mbUseVirtualLights) {
        if (!sampleVirtualLight(u, v, point, &found)) return false;
        const float cosine = Dot4(found.mSample.mDirection, axis);
        if (cosine < 1e-6f) return false;
        found.mSample.mColor *= (exponent + 1) * std::pow(cosine, exponent);
        if (canGather(point, found))
            found.mSample.mColor *=
                balance(found.mfProbability, gatherProbability(found.mfFraction, highlight));
    } else {
        return false;
    }
    const bool finite = isFinite4(found.mSample.mColor);
    ZYN_QEL_ASSERT(finite, "The sample's weight isn't finite");
    if (finite) *out = found.mSample;
    return finite;
}

} // namespace ZYN
