#include "gl/cache/QelLightStore.h"

#include <GL/glew.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <numeric>
#include <utility>
#include <vector>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/surface/QelLightEffect.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lists/QelRecordList.h"

namespace {

constexpr size_t kMostLights = 512;

// A light that may get a place in the programs.
struct Candidate {
    const QelLight* light;
    double timestamp;
    float effect; // how much it matters
};

bool IsShining(const QelLight& light) {
    return light.type != kQelLightImageBased && light.specularOn && light.intensity > 0;
}

// The numbers that a program needs of a light, with those of its shadow maps.
int SizeOf(const QelLight& light) {
    constexpr int kColors = 20, kDirection = 12, kShadowMap = 52;
    if (light.type == kQelLightPoint) return kColors + 6 * kShadowMap;
    return kColors + kShadowMap + (light.type == kQelLightSpot ? kDirection : 0);
}

// A program that asks for more than the card can hold isn't compiled at all, so the lights that
// matter least go. The others keep their order.
void KeepWhatFits(std::vector<Candidate>* lights, int taken) {
    constexpr int kForTheRest = 640; // the material, its maps and the surroundings
    GLint space = 0;
    glGetIntegerv(GL_MAX_FRAGMENT_UNIFORM_COMPONENTS, &space);
    space -= kForTheRest + taken;

    std::vector<size_t> byEffect(lights->size());
    std::iota(byEffect.begin(), byEffect.end(), size_t{0});
    std::ranges::stable_sort(byEffect, std::greater(),
                             [&](size_t i) { return (*lights)[i].effect; });
    std::vector<size_t> kept;
    for (const size_t i : byEffect) {
        const int size = SizeOf(*(*lights)[i].light);
        if (kept.size() == kMostLights || (!kept.empty() && size > space)) continue;
        space -= size;
        kept.push_back(i);
    }
    if (kept.size() == lights->size()) return;
    QelLogPrint("WARNING: %d lights are too many, the strongest %d shine.\n", int(lights->size()),
                int(kept.size()));
    std::ranges::sort(kept);
    std::vector<Candidate> left;
    for (const size_t i : kept)
        left.push_back((*lights)[i]);
    *lights = std::move(left);
}

// Lights may share an id, so the one that stood in the same place of the list comes first. One that
// replaces another and shines from the same point has its shadows, too.
const QelGLCachedLight* FindSame(const std::vector<QelGLCachedLight>& lights, size_t place,
                                 const QelLight& light) {
    const auto isSame = [&](const QelGLCachedLight& old) {
        return old.light.type == light.type && QelIdEquals(old.light.id, light.id);
    };
    if (place < lights.size() && isSame(lights[place])) return &lights[place];
    const auto found = std::ranges::find_if(lights, isSame);
    if (found != lights.end()) return &*found;
    const bool isReplaced =
        place < lights.size() && lights[place].light.type == light.type &&
        std::memcmp(&lights[place].light.transform, &light.transform, sizeof light.transform) == 0;
    return isReplaced ? &lights[place] : nullptr;
}

void Count(const QelLight& light, bool withShadows, QelLightTally* tally) {
    if (light.type == kQelLightInfinite) ++tally->infinite;
    if (light.type == kQelLightSpot) ++tally->spot;
    if (light.type == kQelLightPoint) ++tally->point;
    if (!withShadows || !QelLightCastsShadows(light)) return;
    tally->shadows = true;
    if (light.softness > 0) tally->softShadows = true;
}

} // namespace

bool QelLightStore::Refresh(const QelSceneInput& scene, const QelLight* sun) {
    const std::vector<QelGLCachedLight> before = std::exchange(fLights, {});
    const QelRenderState& state = *scene.state;
    const float diagonal = Length(Extent(state.initialBoundingBox));

    std::vector<Candidate> candidates;
    const auto add = [&](const QelLight& light, double timestamp) {
        candidates.push_back(
            {&light, timestamp, QelGetLightEffect(QelCacheLight(light), state.initialBoundingBox)});
    };
    for (const QelLight* light : scene.lights)
        add(*light, 0);
    if (scene.lights.empty() && scene.displayList)
        for (const QelDLNode* node : QelDLWalk(scene.displayList->rootNode)) {
            QelLight* light = QelDLLightOf(*node);
            if (!light || !IsShining(*light)) continue;
            light->transform = node->matrix;
            if (!state.lightingEffectsMode) light->spotExponentOn = 0;
            add(*light, node->timestamp);
        }
    const bool withShadows = !scene.lights.empty() || (state.currentRenderSettings.render_shadows &&
                                                       !state.lightingEffectsMode &&
                                                       !QelMagicFileExists(kMarkerDisableShadows));
    const bool hasSun = sun && withShadows && scene.lights.empty() && IsShining(*sun);
    KeepWhatFits(&candidates, hasSun ? SizeOf(*sun) : 0);
    if (hasSun) candidates.push_back({sun, 0, 0});

    constexpr QelVector3 kPreviewAmbient = {0.1f, 0.1f, 0.1f};
    for (const auto& [light, timestamp, effect] : candidates) {
        const QelGLCachedLight* same = FindSame(before, fLights.size(), *light);
        QelGLCachedLight& cached = fLights.emplace_back(QelCacheLight(*light));
        cached.timestamp = timestamp;
        cached.effect = effect;
        cached.ambient = scene.lights.empty() ? scene.ambientColor : kPreviewAmbient;
        cached.sceneDiagonal = diagonal;
        if (same) cached.shadowMap = same->shadowMap;
    }

    if (hasSun) fLights.back().isOfSky = true;

    QelLightTally tally;
    for (const QelGLCachedLight& cached : fLights)
        Count(cached.light, withShadows, &tally);
    const bool changed = tally != fTally;
    fTally = tally;
    return changed;
}

void QelLightStore::Clear() {
    fLights.clear();
    fTally = {};
}

void QelLightStore::SetShadowMap(size_t index, const QelGLLightShadowMap& map) {
    if (index < fLights.size()) fLights[index].shadowMap = map;
}

void QelLightStore::ForgetShadowMaps() {
    for (QelGLCachedLight& light : fLights)
        light.shadowMap = {};
}
