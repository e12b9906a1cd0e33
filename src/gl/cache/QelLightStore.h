// The lights of the scene, and their shadow maps.
#pragma once

#include <span>
#include <vector>

#include "gl/surface/QelGLCachedLight.h"
#include "gl/surface/QelLightTally.h"

struct QelSceneInput;

class QelLightStore {
public:
    // Before each frame. Takes the lights that `scene.lights` names, else those of the display list
    // that are on. Where a program has no room for all, those that matter most. Writes the
    // transform of their nodes into the host's records. `sun` throws the shadows of the
    // surroundings; it may be null. Returns whether their number or kinds changed.
    bool Refresh(const QelSceneInput& scene, const QelLight* sun = nullptr);
    void Clear();

    std::span<const QelGLCachedLight> Lights() const { return fLights; }
    const QelLightTally& Tally() const { return fTally; }

    // Where the shadow maps of light `index` lie now. They stay with the light from frame to frame.
    void SetShadowMap(size_t index, const QelGLLightShadowMap& map);
    void ForgetShadowMaps();

private:
    std::vector<QelGLCachedLight> fLights;
    QelLightTally fTally;
};
