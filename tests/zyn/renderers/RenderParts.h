// What the tests of renders are built from: a camera right above the image, and a renderer with a
// framebuffer of its own.
#pragma once

#include "../SceneParts.h"
#include "zyn/cameras/Camera.h"
#include "zyn/context/ObjectFactory.h"
#include "zyn/film/Film.h"
#include "zyn/framebuffer/Framebuffer.h"
#include "zyn/ray/RayPacket4.h"
#include "zyn/renderers/DefaultRayTracer.h"
#include "zyn/renderers/tiles/TilePixels.h"
#include "zyn/scene/Scene.h"

// Looks straight down from z = 1: place (x, y) of the image shows the scene's (x, y).
class MapCamera : public ZYN::Camera {
    ZYN_ASSET_TYPE(MapCamera, ZYN::Camera)

public:
    void update(int32_t width, int32_t height) override { mSize = {0, 0, width, height}; }
    ZYN::float4 viewDirection(const ZYN::float4&) const override { return {0, 0, -1, 0}; }
    // All rays are parallel, and each has its own origin as its eye point. The arrays hold one
    // component for four rays at a time: x and y come from the film, z and w are 1. A footprint of
    // zero gives the rays no width.
    void generatePacket(ZYN::RayPacket4* packet, ZYN::RenderContext&, float) const override {
        const ZYN::float4 zero(0.0f), one(1.0f);
        const ZYN::float4 origin[] = {packet->mFilmX, packet->mFilmY, one, one};
        const ZYN::float4 direction[] = {zero, zero, -one, zero};
        for (int i = 0; i < 4; ++i) {
            packet->mOrigin[i] = packet->mEyePoint[i] = origin[i];
            packet->mDirection[i] = direction[i];
        }
        packet->mFootprintBase = packet->mFootprintSpread = zero;
    }
    // Opens the flag inherited from Camera to the tests.
    void setAnaglyph(bool on) { mbAnaglyph = on; }

    ZYN::IRect2D mSize;
};

class RenderParts {
public:
    // The members are built by their own initializers, so they can be connected here. The default
    // background differs in its three color channels, which makes a swapped channel show up in a
    // pixel.
    RenderParts(int32_t width, int32_t height, ZYN::DATA_TYPE type = ZYN::FLOAT) {
        mpFramebuffer->setSizeAndFormat(width, height, ZYN::LAYOUT_RGBA, type);
        mpRenderer->setFramebuffer(mpFramebuffer);
        mpScene->setCamera(mpCamera);
        setBackground(0.25f, 0.5f, 0.75f, 1);
    }

    void setBackground(float r, float g, float b, float a) {
        mpScene->getBackground0()->setParameter("Background Color", r, g, b, a);
    }

    // One pass of a progressive render.
    ZYN::RenderResult renderPass(int32_t pass) {
        // The film is made on the first pass and kept for the later ones, which change only its
        // iteration. From then on a plain render() uses this film too, with the blending last set.
        if (!mpFilm) {
            mpFilm = ZYN::Ref<ZYN::IFilm>(ZYN::ObjectFactory().create("FilmBoxFilter1x1Inc"));
            mpRenderer->setFilm(mpFilm);
        }
        mpFilm->setBlending(true);
        mpFilm->setBlendIteration(pass);
        return render();
    }
    ZYN::RenderResult render(const ZYN::Ref<ZYN::IProgressCallback>& progress = nullptr) {
        // The renderer gets bare pointers: the scene is kept alive by this object, and the
        // callback by the caller's reference during the call.
        return mpRenderer->render({.mpScene = mpScene.get(), .mpProgress = progress.get()});
    }

    const ZYN::float4& pixel(int32_t x, int32_t y) const {
        // Holds only for a framebuffer of type FLOAT, where a pixel is four floats. With another
        // type given to the constructor this would read wrong values.
        return *reinterpret_cast<const ZYN::float4*>(mpFramebuffer->getPixel(x, y));
    }

    const ZYN::Ref<ZYN::Scene> mpScene = new ZYN::Scene;
    const ZYN::Ref<MapCamera> mpCamera = new MapCamera;
    const ZYN::Ref<ZYN::Framebuffer> mpFramebuffer = new ZYN::Framebuffer;
    const ZYN::Ref<ZYN::IRenderer> mpRenderer{
        ZYN::Ref<ZYN::Asset>(ZYN::ObjectFactory().create("DefaultRayTracer"))};
    ZYN::Ref<ZYN::IFilm> mpFilm; // the renderer's own until the first pass
};
