/*
 * Turns a view number into an eye position and a set of colour channels, and leaves the rays
 * themselves to the generatePacket() of the concrete camera. A packet whose rays belong to
 * different views is filled once per distinct view, and the wanted lanes are gathered. The iris
 * behind lensOffset() has to be built by prepareAperture() before rays are drawn with blur, since
 * the const operations only read it.
 */
#include "zyn/cameras/Camera.h"

#include <new>

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

void Camera::setTransformer(const Ref<ITransformer>& transformer) {
    mpTransformer = Ref<Transformer>(transformer);
    markChanged();
}

Ref<ITransformer> Camera::getTransformer() const { return mpTransformer; }

CHANNEL_WRITE_MODE Camera::viewChannelSelector(int view) const {
    static constexpr CHANNEL_WRITE_MODE kRedCyan[] = {WRITE_0, WRITE_12, WRITE_3};
    static constexpr CHANNEL_WRITE_MODE kYellowBlue[] = {WRITE_01, WRITE_2, WRITE_3};
    if (!mbAnaglyph || view < 0 || view > 2) return WRITE_ALL;
    return (mnAnaglyphScheme == 1 ? kYellowBlue : kRedCyan)[view];
}

float Camera::eyeOffset(int view, int horizontalView) const {
    if (mbAnaglyph) return static_cast<float>(2 * view - 1);
    // Spreads the views evenly from 1 down to -1: five views get 1, 0.5, 0, -0.5 and -1. The
    // divisor is at least 1, because interleaving counts only with two or more horizontal views.
    if (interleavedViewCount() > 1) return 1 - 2.0f * horizontalView / (mnHorizontalViews - 1);
    return 0;
}

void Camera::generateViewPacket(RayPacket4* packet, RenderContext& context, int view,
                                int horizontalView) const {
    generatePacket(packet, context, eyeOffset(view, horizontalView));
}

static void copyRay(const CameraRays& from, int ray, CameraRays* to) {
    for (int axis = 0; axis < 3; ++axis) {
        to->mOrigin[axis][ray] = from.mOrigin[axis][ray];
        to->mDirection[axis][ray] = from.mDirection[axis][ray];
        to->mEyePoint[axis][ray] = from.mEyePoint[axis][ray];
    }
    to->mFootprintBase[ray] = from.mFootprintBase[ray];
    to->mFootprintSpread[ray] = from.mFootprintSpread[ray];
}

void Camera::generateMixedPacket(RayPacket4* packet, RenderContext& context) const {
    // Gathered aside, because each generateRaysOfView() call overwrites all four lanes of the
    // packet.
    CameraRays mixed = {};
    // Bit i is set while ray i still has no result. With the views 3, 5, 3, 5 the first pass fills
    // rays 0 and 2 and leaves 10, the second fills 1 and 3 and leaves 0, so two passes are enough.
    uint32_t missing = 15;
    for (int first = 0; first < 4; ++first) {
        if (!(missing >> first & 1)) continue;
        const int32_t view = packet->mnViews[first];
        generateRaysOfView(packet, context, view);
        for (int ray = first; ray < 4; ++ray) {
            if (packet->mnViews[ray] != view) continue;
            copyRay(*packet, ray, &mixed);
            missing &= ~(1u << ray);
        }
    }
    static_cast<CameraRays&>(*packet) = mixed;
}

float2 Camera::lensOffset(float u, float v) const {
    if (!mpApertureSampler) return {0, 0};
    const float2 place = mpApertureSampler->sample(u, v);
    return {place.x - 0.5f, place.y - 0.5f};
}

void Camera::prepareAperture() {
    if (mpApertureSampler) return;
    const Ref<ProceduralIrisSampler> iris(new ProceduralIrisSampler);
    if (!iris) throw std::bad_alloc();
    iris->prepare();
    // Assigned only after prepare(), so the member stays null if an exception ends the function
    // earlier.
    mpApertureSampler = iris;
}

} // namespace ZYN
