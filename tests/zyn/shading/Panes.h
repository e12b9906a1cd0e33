// Panes across the x axis that remember which rays they met, to see where rays go.
#pragma once

#include <array>
#include <vector>

#include "ShadingParts.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/ray/FaceFlag.h"

// The same colour and opacity everywhere. It remembers the rays that it shaded.
class PaneShader : public PlainShader {
public:
    PaneShader(const ZYN::float4& color, float opacity) : mColor(color), mfOpacity(opacity) {}
    ZYN::ShadedColor shade(const ZYN::Ray& ray, const ZYN::HitAttributes&,
                           ZYN::RenderContext&) const override {
        mRays.push_back(ray);
        return {mColor, {mfOpacity, mfOpacity, mfOpacity, 0}};
    }
    bool isTransparent() const override { return mfOpacity < 1; }

    mutable std::vector<ZYN::Ray> mRays;

private:
    const ZYN::float4 mColor;
    const float mfOpacity;
};

inline ZYN::Ref<PaneShader> glass(float opacity) { return new PaneShader({1, 1, 1, 0}, opacity); }

struct Pane {
    float mfX;
    ZYN::Ref<ZYN::IShader> mpShader;
    uint32_t mnFlags = ZYN::kDefaultFaceFlags;
    float mfUserOpacity = 1;
    float mfThickness = 0; // of a slab whose other face looks the other way
};

// Large triangles that stand across the x axis and face its far end, before three backgrounds: red,
// green and blue.
class Panes {
public:
    explicit Panes(const std::vector<Pane>& panes) {
        const ZYN::Ref<ZYN::GeometryGroupInst> group(new ZYN::GeometryGroupInst);
        mFlags.reserve(panes.size());
        for (const Pane& pane : panes) {
            const float x = pane.mfX, back = x - pane.mfThickness;
            std::vector<float> corners = {x, -10, -10, x, 30, -10, x, -10, 30};
            std::vector<uint32_t> faces = {0, 1, 2};
            if (back < x) {
                corners.insert(corners.end(), {back, -10, -10, back, 30, -10, back, -10, 30});
                faces.insert(faces.end(), {3, 5, 4});
            }
            const ZYN::Ref<OwnedMesh> mesh(new OwnedMesh(corners, faces));
            mFlags.push_back({pane.mnFlags, pane.mnFlags});
            mesh->setFaceStream(ZYN::FACE_FLAGS, 1, ZYN::UINT, mFlags.back().data());
            mesh->setUserScalar(pane.mfUserOpacity);
            group->addChild(Place(mesh, pane.mpShader));
        }
        mpScene->setRoot(group);
        mContext.mpRayQuery = mpScene->prepareRayQuery();
        for (int i = 0; i < 3; ++i) {
            float color[4] = {0, 0, 0, 1};
            color[i] = 1;
            mBackgrounds[i]->setParameter("Background Color", color[0], color[1], color[2], 1.0f);
            mContext.mpBackground[i] = mBackgrounds[i].get();
        }
    }

    // From x = 0 along the axis.
    ZYN::ShadedColor look(const ZYN::Ray& parent = ZYN::Ray()) {
        return mContext.traceTransmittedRay(parent, {0, 0, 0, 1}, {1, 0, 0, 0});
    }
    float lightFrom(float distance) {
        ZYN::Ray ray({0, 0, 0, 1}, {1, 0, 0, 0});
        ray.mfTMax = distance;
        return float4(mContext.traceTransparentShadowRay(ray)).x;
    }

    std::vector<std::array<uint32_t, 2>> mFlags;
    const ZYN::Ref<ZYN::Scene> mpScene = new ZYN::Scene;
    const ZYN::Ref<ZYN::ConstantColorBackground> mBackgrounds[3] = {
        new ZYN::ConstantColorBackground, new ZYN::ConstantColorBackground,
        new ZYN::ConstantColorBackground};
    ZYN::RenderContext mContext;
};
