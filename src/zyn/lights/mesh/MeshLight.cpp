#include "zyn/lights/mesh/MeshLight.h"

#include <algorithm>
#include <cmath>

#include "zyn/core/Trace.h"
#include "zyn/geometry/Triangle.h"
#include "zyn/lighting/MaterialBRDF.h"
#include "zyn/ray/TransformedGeometry.h"
#include "zyn/samplers/SphericalTriangle.h"
#include "zyn/samplers/UtilsSampling.h"
#include "zyn/tracing/RenderContext.h"

namespace ZYN {
namespace {

// Samples end just before the triangle, or it would shade itself.
constexpr float kBeforeTriangle = 0.9999f;

// The solid angle, roughly, in which a highlight is brighter than half its peak.
float highlightSolidAngle(float exponent) {
    const float cosine = std::pow(0.5f, 1 / exponent);
    return kPi * std::sqrt(1 - cosine * cosine);
}

// The weight of an estimate that is found with probability `own`, when another estimator finds the
// same with probability `other`.
float balance(float own, float other) { return own / (own + other); }

// How likely a ray within a highlight finds a triangle.
float gatherProbability(float fraction, float highlight) {
    return 1 - std::exp(-fraction * 2 * kPi / highlight);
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
    return mTree.addTriangle({{p0, p1, p2}, preShader, face});
}

void MeshLight::clear() {
    mTree.clear();
    mGrid.resetGrid();
}

bool MeshLight::rebuildIfDirty() {
    if (mTree.rebuildIfDirty() && mGrid.resetGrid()) return true;
    clear();
    return false;
}

bool MeshLight::isCulled(const ShadingPoint&) const {
    return mfIntensity <= 0 || (mbUseVirtualLights && mTree.isEmpty());
}

void MeshLight::addSampleContribution(float u, float v, const ShadingPoint& point,
                                      const MaterialBRDF& brdf, const LightTerms& terms,
                                      float4* sum) const {
    *sum += brdf.illuminate(
        *this, u, v, point,
        {terms.mbShadows, terms.mbDiffuse, terms.mbSpecular && mbEvaluateHighlights});
}

// What a ray meets that looks for light and nothing else. With virtual lights only the triangles
// that they know count.
bool MeshLight::traceGatherRay(const ShadingPoint& point, const float4& direction,
                               Found* out) const {
    constexpr float kFootprintSpread = 1e-4f;
    Ray ray(point.mRay, point.mPosition, direction);
    ray.mfFootprintSpread = kFootprintSpread;
    ray.setKind(RAY_EMISSION);
    if (!point.mContext.traceAndShade(&ray, nullptr) || isBlack(ray.mShaded.mColor)) return false;
    out->mSample = {direction, ray.mfTMax * kBeforeTriangle, ray.mShaded.mColor * mfIntensity};
    if (!mbUseVirtualLights) return true;

    const auto* hit = dynamic_cast<const Triangle*>(ray.mpHit);
    out->mpTriangle = hit ? mTree.findTriangle(hit->mnMeshLightIndex) : nullptr;
    if (!out->mpTriangle) return false;
    out->mfFraction = hit->mpMesh->getSolidAngle(hit->mIndex, point.mPosition) / (2 * kPi);
    out->mfProbability = mGrid.getProbability(*out->mpTriangle, point.mPosition, point.mContext);
    return true;
}

// The light of a triangle that is drawn by its share of the power, from a place on it that is drawn
// as the point sees it.
bool MeshLight::sampleVirtualLight(float u, float v, const ShadingPoint& point, Found* out) const {
    constexpr float kFootprint = 1e-4f;
    const MeshLightNode* triangle =
        mGrid.chooseTriangle(point.mPosition, point.mContext, &u, &out->mfProbability);
    if (!triangle) return false;

    TrianglePlace place;
    out->mfFraction = SampleSphericalTriangle(triangle->mpPosition, point.mPosition, InsideUnit(u),
                                              InsideUnit(v), &place);
    if (out->mfFraction == 0 || Dot4(point.mNormal, place.mDirection) < 1e-6f) return false;

    const float4 position = point.mPosition + place.mDirection * place.mfDistance;
    const float4 emission =
        triangle->getEmission(place.mWeights, kFootprint, position, point.mContext);
    if (isBlack(emission)) return false;
    out->mpTriangle = triangle;
    out->mSample = {place.mDirection, place.mfDistance * kBeforeTriangle,
                    emission * (mfIntensity * out->mfFraction / out->mfProbability)};
    return true;
}

// Whether a gather ray would find the same place. Glass in front of it, or its back when back faces
// are culled, leave it to the virtual light alone.
bool MeshLight::canGather(const ShadingPoint& point, const Found& virtualLight) const {
    Found seen;
    return mbUseGather && traceGatherRay(point, virtualLight.mSample.mDirection, &seen) &&
           seen.mpTriangle == virtualLight.mpTriangle;
}

// Both estimators spread their directions evenly: over the hemisphere, and over a triangle. Twice
// the mean is what a matt surface reflects.
LightSample MeshLight::illuminate(float u, float v, const ShadingPoint& point, int index) const {
    Found found;
    if (!mbEvaluateDiffuse) return {};
    if (index == GATHER && mbUseGather) {
        if (!traceGatherRay(point, PointOnHemisphere(u, v, point.mNormal), &found)) return {};
        if (mbUseVirtualLights)
            found.mSample.mColor *= balance(found.mfFraction, found.mfProbability);
    } else if (index == VIRTUAL_LIGHT && mbUseVirtualLights) {
        if (!sampleVirtualLight(u, v, point, &found)) return {};
        if (canGather(point, found))
            found.mSample.mColor *= balance(found.mfProbability, found.mfFraction);
    } else {
        return {};
    }
    found.mSample.mColor *= 2;
    return found.mSample;
}

bool MeshLight::getSpecularSample(float u, float v, const ShadingPoint& point, const float4& axis,
                                  float exponent, int index, LightSample* out) const {
    ZYN_QEL_ASSERT(std::isfinite(u) && std::isfinite(v), "Bad UVs!");
    if (!mbEvaluateHighlights || !std::isfinite(u) || !std::isfinite(v)) return false;
    ZYN_QEL_ASSERT(!(exponent < 1e-22f), "Bad phongPower ");
    if (exponent < 1e-22f) return false;
    const float highlight = highlightSolidAngle(exponent);
    ZYN_QEL_ASSERT(highlight > 1e-22f, "Bad coneSolidAngle math ");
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
    ZYN_QEL_ASSERT(finite, "Bad colorMultiplier math ");
    if (finite) *out = found.mSample;
    return finite;
}

} // namespace ZYN
