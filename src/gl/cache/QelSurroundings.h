// What lies around and behind the scene: the light that comes from an image, and the pictures in
// the background.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "gl/cache/QelGLInBetweenImages.h"
#include "gl/cache/QelSkySun.h"
#include "gl/cache/QelTextureStore.h"
#include "records/QelLight.h"
#include "scene/lights/QelHarmonics.h"

struct QelGLView;
struct QelSceneInput;

struct QelImageBasedLight {
    QelLight light = {};          // a copy
    bool isOn = false;            // otherwise it is black
    QelTextureStore::Ref image;   // null: it shines in its colour alone
    QelHarmonics irradiance = {}; // for an intensity of 1
    QelSkySun sun = {};           // the part of it that throws shadows
};

class QelSurroundings {
public:
    // Before each frame.
    void Refresh(const QelSceneInput& scene, QelTextureStore& textures,
                 const QelGLSupports& supports);
    void Clear();

    // Null when the scene has no such light.
    const QelImageBasedLight* Light() const { return fLight ? &*fLight : nullptr; }

    // Whether the background is seen all around, as that light's image is, and not like a painting.
    bool AreAllAround(const QelRenderState& state) const;

    // What throws the shadows of that light, if it throws any.
    std::optional<QelLight> Sun() const;

    // The background, from the leftmost view to the rightmost. One picture serves all views.
    std::span<const QelTextureStore::Ref> Pictures() const { return fPictures; }

    // What lies behind the scene in a view. Where the host has no picture for just this view, one
    // is made; without `inBetween` the nearest one serves. None: the background is empty.
    std::optional<QelGLInBetweenImage> Behind(const QelSceneInput& scene, const QelGLView& view,
                                              QelGLInBetweenImages* inBetween = nullptr) const;

private:
    void RefreshLight(const QelSceneInput& scene, QelTextureStore& textures,
                      const QelGLSupports& supports);
    void RefreshPictures(const QelSceneInput& scene, QelTextureStore& textures,
                         const QelGLSupports& supports);

    std::optional<QelImageBasedLight> fLight;
    std::vector<QelTextureStore::Ref> fPictures;
};
