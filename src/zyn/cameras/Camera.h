#pragma once

#include "zyn/cameras/ICamera.h"
#include "zyn/core/objects/Asset.h"
#include "zyn/core/objects/TimeStampedObject.h"
#include "zyn/core/parameters/ParameterCollection.h"
#include "zyn/framebuffer/ChannelWriteMode.h"
#include "zyn/math/BBox.h"
#include "zyn/samplers/ProceduralIrisSampler.h"
#include "zyn/transformers/Transformer.h"

namespace ZYN {

class Frustum;
struct PacketFrustum4;
struct RayPacket4;
class RenderContext;

// Base of the cameras: placement, focus and the views of a stereo or lenticular image. Each kind of
// camera turns image positions into rays. update() runs before a render; all render threads call
// the const operations concurrently.
class Camera : public virtual ICamera,
               public Asset,
               public TimeStampedObject,
               public ParameterCollection {
    ZYN_ASSET_TYPE(Camera, Asset)

public:
    void setTransformer(const Ref<ITransformer>& transformer) override;
    Ref<ITransformer> getTransformer() const override;

    // Computes the geometry for a frame of that size.
    virtual void update(int32_t width, int32_t height) = 0;

    // Stereo views: two if they are merged into an anaglyph, else one.
    int viewCount() const { return mbAnaglyph ? 2 : 1; }

    // The channels that a view writes; "view 2" is the merged alpha of an anaglyph.
    CHANNEL_WRITE_MODE viewChannelSelector(int view) const;

    // Whether neighbouring pixels may show different views, so that no edge between them is one of
    // the scene.
    virtual bool mixesPixels() const { return viewCount() > 1 || interleavedViewCount() > 1; }

    // The position of the eye for a view, from -1 to 1.
    float eyeOffset(int view, int horizontalView) const;

    virtual float4 viewDirection(const float4& point) const = 0;
    float focusDistance() const { return mfFocusDistance; }
    float focalDepth() const { return mfFocusDistance; }
    virtual bool hasSharpFocus() const { return false; }

    // The frustum of the rays through four places in the image. The base does nothing.
    virtual void buildPacketFrustum(const float4& /*filmX*/, const float4& /*filmY*/,
                                    PacketFrustum4* /*out*/) const {}
    virtual void buildFrustum(const float4& /*filmX*/, const float4& /*filmY*/, Frustum* /*out*/,
                              const BBox& /*sceneBounds*/) const {}

    // Turns the packet's film positions into rays for one view.
    void generateViewPacket(RayPacket4* packet, RenderContext& context, int view,
                            int horizontalView) const;
    virtual void generatePacket(RayPacket4* packet, RenderContext& context,
                                float eyeOffset) const = 0;

    // Makes each ray for a view of its own: that of the packet's `mnViews`.
    void generateMixedPacket(RayPacket4* packet, RenderContext& context) const;

    // The number of views that share one image for a lenticular print, at least 1.
    int interleavedViewCount() const {
        return mbHorizontalInterleaving && !mbAnaglyph && mnHorizontalViews > 1 ? mnHorizontalViews
                                                                                : 1;
    }
    bool isSideBySide() const { return mbHorizontalSideBySide; }
    int currentHorizontalView() const { return mnCurrentHorizontalView; } // -1: none
    int horizontalViews() const { return mnHorizontalViews; }

    // The place on the lens for two random numbers, from -0.5 to 0.5 on both axes; always the
    // centre without focal blur.
    float2 lensOffset(float u, float v) const;

protected:
    // All four rays, for one of the views that share the image.
    virtual void generateRaysOfView(RayPacket4* packet, RenderContext& context, int view) const {
        generatePacket(packet, context, eyeOffset(0, view));
    }

    // Builds the lens's aperture, which takes a moment, before the first image with focal blur.
    void prepareAperture();

    // From object space to the world; the identity without a transformer.
    Matrix4 getMatrix() const {
        return mpTransformer ? mpTransformer->getMatrix(0) : Matrix4::identity();
    }
    Matrix4 getInverse() const {
        return mpTransformer ? mpTransformer->getInverse(0) : Matrix4::identity();
    }

    Ref<Transformer> mpTransformer;
    bool mbAnaglyph = false;
    int mnAnaglyphScheme = 0; // 1 yellow and blue, else red and cyan
    float mfFocusDistance = 5;
    float mfFocalBlur = 0;
    int mnHorizontalViews = 1;
    int mnCurrentHorizontalView = -1;
    bool mbHorizontalInterleaving = true;
    bool mbHorizontalSideBySide = false;
    Ref<ProceduralIrisSampler> mpApertureSampler;
};

} // namespace ZYN
