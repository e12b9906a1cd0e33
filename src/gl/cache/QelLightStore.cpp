#include "gl/cache/QelLightStore.h"

#include <algorithm>

#include "base/QelPaths.h"
#include "gl/frame/QelSceneInput.h"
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

bool IsShining(const QelLight& light) {
    return light.type != kQelLightImageBased && light.specularOn && light.intensity > 0;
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

bool QelLightStore::Refresh(const QelSceneInput& scene) {
    const std::vector<QelGLCachedLight> before = std::exchange(fLights, {});
    const QelRenderState& state = *scene.state;
    const float diagonal = Length(Extent(state.initialBoundingBox));

    const auto add = [&](const QelLight& light, double timestamp, const QelVector3& ambient) {
        if (fLights.size() >= kMostLights) return;
        QelGLCachedLight& cached = fLights.emplace_back(QelCacheLight(light));
        cached.timestamp = timestamp;
        cached.ambient = ambient;
        cached.sceneDiagonal = diagonal;
        const auto same = std::ranges::find_if(before, [&](const QelGLCachedLight& old) {
            return old.light.type == light.type && QelIdEquals(old.light.id, light.id);
        });
        if (same != before.end()) cached.shadowMap = same->shadowMap;
    };

    constexpr QelVector3 kPreviewAmbient = {0.1f, 0.1f, 0.1f};
    for (const QelLight* light : scene.lights)
        add(*light, 0, kPreviewAmbient);
    if (scene.lights.empty() && scene.displayList)
        for (const QelDLNode* node : QelDLWalk(scene.displayList->rootNode)) {
            QelLight* light = QelDLLightOf(*node);
            if (!light || !IsShining(*light)) continue;
            light->transform = node->matrix;
            if (!state.lightingEffectsMode) light->spotExponentOn = 0;
            add(*light, node->timestamp, scene.ambientColor);
        }

    const bool withShadows = !scene.lights.empty() || (state.currentRenderSettings.render_shadows &&
                                                       !state.lightingEffectsMode &&
                                                       !QelMagicFileExists(kMarkerDisableShadows));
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
