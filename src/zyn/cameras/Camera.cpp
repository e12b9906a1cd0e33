#include "zyn/cameras/Camera.h"

#include <new>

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
    if (interleavedViewCount() > 1) return 1 - 2.0f * horizontalView / (mnHorizontalViews - 1);
    return 0;
}

void Camera::generateViewPacket(RayPacket4* packet, RenderContext& context, int view,
                                int horizontalView) const {
    generatePacket(packet, context, eyeOffset(view, horizontalView));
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
    mpApertureSampler = iris;
}

} // namespace ZYN
