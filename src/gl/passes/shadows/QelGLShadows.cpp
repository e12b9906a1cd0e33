#include "gl/passes/shadows/QelGLShadows.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/context/QelGLSupports.h"
#include "gl/cut/QelShownHalf.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelFaceFilter.h"
#include "gl/materials/QelCasterBinder.h"
#include "gl/meshes/QelDrawMeshFaces.h"
#include "gl/passes/shadows/QelLightView.h"
#include "gl/passes/view/QelShowTexture.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

constexpr uint64_t kShadedStyles = k3DStyleSmooth | k3DStyleFlat | k3DStyleCartoon |
                                   k3DStyleSketched | k3DDiffuseLightingOnly |
                                   k3DStyleGeometryPreview;

bool ShowsShadows(const QelSceneInput& scene) {
    const QelRenderState& state = *scene.state;
    const QelRenderSettings& current = state.currentRenderSettings;
    const auto isShaded = [](const QelRenderSettings& settings) {
        return settings.render_faces && (settings.face_style & kShadedStyles);
    };
    return current.render_shadows && !scene.withoutShadows && !state.lightingEffectsMode &&
           !QelRenderStatePreviewsMesh(state) && !QelMagicFileExists(kMarkerDisableShadows) &&
           (isShaded(current) || // below a ray-traced half, the ground may be drawn
            (state.clipPlane.enabled && (isShaded(state.contextRenderSettings) ||
                                         QelDrawsFacesIn(current, k3DStyleRayTraced))));
}

std::vector<QelDrawItem> FindCasters(const QelPassInput& pass) {
    std::vector<QelDrawItem> items = QelWalkScene(pass.scene.displayList->rootNode);
    std::erase_if(items, [](const QelDrawItem& item) {
        constexpr uint32_t kCasting = QEL_DL_CASTS_SHADOWS | QEL_DL_CATCHER_CASTS_SHADOWS;
        return item.geometryIndex < 0 || item.isVolume || !(item.renderFlags & kCasting);
    });
    return items;
}

void DrawCasters(const QelPassInput& pass, const std::vector<QelDrawItem>& items,
                 QelCasters casters, const QelLightView& view) {
    QelCasterBinder binder(pass, casters, view.worldToLight, view.projection);
    for (const QelDrawItem& item : items)
        QelDrawMeshFaces(pass, QelFaceFilter(), item, binder);
}

// Over the depths of the solid things, which hide what is behind them. Colours are multiplied, and
// the farthest place wins.
void DrawTints(const QelPassInput& pass, const std::vector<QelDrawItem>& items,
               const QelLightView& view) {
    glDrawBuffer(GL_COLOR_ATTACHMENT0);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendEquationSeparate(GL_FUNC_ADD, GL_MAX);
    glBlendFunc(GL_ZERO, GL_SRC_COLOR);
    DrawCasters(pass, items, QelCasters::kSeeThrough, view);
    glBlendEquation(GL_FUNC_ADD);
    glDisable(GL_BLEND);
    glDepthMask(GL_TRUE);
    glDrawBuffer(GL_NONE);
}

QelSSEMatrix Invert(const QelSSEMatrix& worldToMap) {
    const std::optional<QelSSEMatrix> inverse = InverseInDouble(worldToMap);
    if (!inverse) QelLogPrint("ERROR: cannot invert a shadow buffer matrix!\n");
    return inverse.value_or(QelSSEMatrix::Identity());
}

// Squares in rows, each with a free row and column of texels at its end.
struct Tile {
    int x, y, size;
};
Tile PlaceOf(int map, int perRow, int atlasSize) {
    const int size = atlasSize / perRow;
    return {map % perRow * size, map / perRow * size, size - 1};
}

QelGLLightShadowMap::Face FaceFor(const QelLightView& view, const Tile& tile, int atlasSize) {
    const float texel = 1 / float(atlasSize);
    const float size = float(tile.size) * texel;
    const float left = float(tile.x) * texel, bottom = float(tile.y) * texel;
    QelGLLightShadowMap::Face face;
    face.worldToMap = view.projection * view.worldToLight;
    face.mapToWorld = Invert(face.worldToMap);
    face.mapToAtlas =
        QelSSEMatrix::Translation(left, bottom, 0) * QelSSEMatrix::Scaling(size, size, 1);
    face.bounds = {left + texel / 2, bottom + texel / 2, left + size - texel / 2,
                   bottom + size - texel / 2};
    return face;
}

} // namespace

std::vector<QelGLShadows::Maps> QelGLShadows::FindMaps(const QelPassInput& pass) {
    constexpr size_t kMostMaps = 62;
    if (!ShowsShadows(pass.scene)) return {};
    const auto bounds = QelComputeShadowBounds(*pass.view.camera,
                                               QelCameraSetup(*pass.scene.scene, *pass.scene.state),
                                               pass.scene.displayList, pass.scene.groundPlane);
    if (!bounds || !bounds->casters.IsValid() || !bounds->receivers.IsValid()) {
        QelLogPrint(
            " --- CANCELED: Either no shadow casters or no shadow catchers - shadow map render "
            "canceled!\n");
        return {};
    }

    std::vector<Maps> maps;
    size_t count = 0;
    const std::span<const QelGLCachedLight> lights = pass.caches.Lights().Lights();
    for (size_t i = 0; i < lights.size(); ++i) {
        const size_t needed = lights[i].light.type == kQelLightPoint ? 6 : 1;
        if (!QelLightCastsShadows(lights[i].light) || count + needed > kMostMaps) continue;
        Maps& own = maps.emplace_back(Maps{i, int(count), {}});
        for (size_t face = 0; face < needed; ++face)
            own.views.push_back(QelLookFromLight(lights[i], int(face), *bounds));
        count += needed;
    }
    return maps;
}

// Everything that affects the maps, but for what has a timestamp.
std::vector<float> QelGLShadows::CollectInputs(const QelPassInput& pass,
                                               const std::vector<Maps>& maps,
                                               const std::vector<QelDrawItem>& casters) {
    std::vector<float> inputs = {float(pass.scene.state->shadowQuality)};
    const auto add = [&](const float4& v) { inputs.insert(inputs.end(), {v.x, v.y, v.z, v.w}); };
    const auto addMatrix = [&](const QelSSEMatrix& m) { std::ranges::for_each(m.columns, add); };
    addMatrix(pass.view.camera->GetObjectTransform());
    add(QelGetShownHalf(*pass.scene.state).value_or(float4(0.0f)));
    for (const Maps& own : maps) {
        inputs.insert(inputs.end(),
                      {float(own.light), pass.caches.Lights().Lights()[own.light].light.softness});
        for (const auto& view : own.views)
            addMatrix(view ? view->projection * view->worldToLight
                           : QelSSEMatrix::Scaling(0, 0, 0));
    }
    for (const QelDrawItem& item : casters)
        inputs.insert(inputs.end(), {float(item.geometryIndex), item.shadowOpacity});
    const QelMaterialStore& materials = pass.caches.Materials();
    for (int i = 0; i < materials.Count(); ++i) {
        if (!materials.IsSeeThrough(i)) continue;
        const QelGLCachedMaterial& cached = *materials.Get(i);
        const QelMaterial& material = *cached.material;
        add({float(i), float(cached.alphaForOpacityMap), material.transparency, 0});
        add({material.diffuse.x, material.diffuse.y, material.diffuse.z, 0});
        for (const QelMapType slot : {QelOpacityMap, QelDiffuseMap})
            if (const QelTextureStore::Ref& map = cached.maps[slot]) {
                inputs.push_back(float(map->GLID()));
                addMatrix(map->Placement(material.maps[slot]));
            }
    }
    return inputs;
}

void QelGLShadows::Update(const QelPassInput& pass) {
    const QelRenderState& state = *pass.scene.state;
    if (state.skipShadowMaps || fIsBroken || !pass.scene.displayList) return;
    const std::vector<Maps> maps = FindMaps(pass);
    const std::vector<QelDrawItem> casters =
        maps.empty() ? std::vector<QelDrawItem>() : FindCasters(pass);
    std::vector<float> inputs = CollectInputs(pass, maps, casters);
    const bool isStale = !maps.empty() && inputs != fInputs;
    QelLogPrint(isStale ? "Shadow Buffers Need Update: YES\n" : "Shadow Buffers Need Update: NO\n");
    if (!maps.empty() && !isStale) return;
    pass.caches.Lights().ForgetShadowMaps();
    Invalidate();
    if (maps.empty() || !PrepareAtlas(state.shadowQuality, pass.target.supports)) return;
    Draw(pass, maps, casters);
    fInputs = std::move(inputs);
}

QelGLShadows::Tints::Tints(int width, int height)
    : all(GL_RGBA16, width, height),
      first(GL_RGBA16, width, height),
      firstDepth(GL_DEPTH_COMPONENT24, width, height) {
    const QelGLFramebufferGuard before;
    firstFramebuffer.bind();
    firstFramebuffer.attachTexture2D(first);
    firstFramebuffer.attachRenderbuffer(firstDepth);
}

bool QelGLShadows::PrepareTints() {
    if (!fTints) {
        fTints = std::make_unique<Tints>(fAtlas->width(), fAtlas->height());
        fFramebuffer->attach(GL_COLOR_ATTACHMENT0_EXT, fTints->all);
    }
    glDrawBuffer(GL_COLOR_ATTACHMENT0);
    if (!QelGLIsFramebufferComplete()) return false;
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glClearColor(1, 1, 1, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glDrawBuffer(GL_NONE);

    fTints->firstFramebuffer.bind();
    const bool isComplete = QelGLIsFramebufferComplete();
    glClearColor(1, 1, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    fFramebuffer->bind();
    return isComplete;
}

bool QelGLShadows::PrepareAtlas(int quality, const QelGLSupports* supports) {
    constexpr int kSmallest = 256, kBest = 5, kUsual = 1024, kUsualOnFastCards = 4096;
    const bool isKnown = quality >= 1 && quality <= kBest;
    const int usual = supports && QelGLIsNvidiaRenderer(*supports) ? kUsualOnFastCards : kUsual;
    const int size = isKnown ? kSmallest << (quality - 1) : usual;
    if (!isKnown && quality != fQuality)
        QelLogPrint(
            "ERROR: Could not determine shadow quality from the preferences. Will use the default "
            "value of %d x %d\n",
            size, size);
    fQuality = quality;
    if (fAtlas && fAtlas->width() == size) return true;
    Release();
    const QelGLFramebufferGuard framebuffer;
    try {
        fAtlas = std::make_unique<QelGLTexture2D>(GL_DEPTH_COMPONENT24, size, size);
        QelLogPrint(
            "SHADOW DEPTH TEXTURE: Initializing DEPTH texture (%d) GL_DEPTH_COMPONENT24_ARB "
            "[%d x %d]...\n",
            int(fAtlas->objectID()), size, size);
        fFramebuffer = std::make_unique<QelGLFramebuffer>();
        fFramebuffer->bind();
        fFramebuffer->attach(GL_DEPTH_ATTACHMENT_EXT, *fAtlas);
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
        QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
        return true;
    } catch (const InternalException&) {
        QelLogPrint("!!!!!!ERROR: Shadow support is busted, GL shadows will be disabled!\n");
        Release();
        fIsBroken = true;
        return false;
    }
}

void QelGLShadows::Draw(const QelPassInput& pass, const std::vector<Maps>& maps,
                        const std::vector<QelDrawItem>& casters) {
    const QelGLFramebufferGuard framebuffer;
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT |
                                         GL_POLYGON_BIT | GL_COLOR_BUFFER_BIT);
    const int size = fAtlas->width(), mapCount = maps.back().first + int(maps.back().views.size());
    const int perRow = int(std::ceil(std::sqrt(float(mapCount))));
    fFramebuffer->bind();
    glDrawBuffer(GL_NONE);
    glDepthMask(GL_TRUE);
    glClearDepth(1);
    glClear(GL_DEPTH_BUFFER_BIT);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LESS);
    glDisable(GL_BLEND);
    glEnable(GL_POLYGON_OFFSET_FILL);

    const bool anySeeThrough =
        pass.caches.Materials().AnySeeThrough() ||
        std::ranges::any_of(casters, [](const auto& item) { return item.shadowOpacity < 1; });
    const bool hasTints = anySeeThrough && PrepareTints();

    QelLightStore& lights = pass.caches.Lights();
    for (const Maps& own : maps) {
        QelGLLightShadowMap record;
        for (size_t face = 0; face < own.views.size(); ++face) {
            const std::optional<QelLightView>& view = own.views[face];
            if (!view) continue;
            const Tile tile = PlaceOf(own.first + int(face), perRow, size);
            glViewport(tile.x, tile.y, tile.size, tile.size);
            DrawMap(pass, casters, *view, hasTints);
            record.faces[face] = FaceFor(*view, tile, size);
            fLastWorldToMap = record.faces[face].worldToMap;
            record.atlas = fAtlas->objectID();
            if (hasTints) record.tintAtlas = fTints->all.objectID();
            if (hasTints) record.firstTintAtlas = fTints->first.objectID();
            record.nearDistance = view->nearDistance;
            record.farDistance = view->farDistance;
            record.shownWidth = view->width;
        }
        record.tileFraction = 1 / float(perRow);
        record.width = record.height = uint32_t(size);
        record.quality = uint32_t(pass.scene.state->shadowQuality);
        record.mapCount = uint32_t(mapCount);
        lights.SetShadowMap(own.light, record);
    }
    QelLogPrint(">>>>> Total shadow buffers rendered: %d\n", mapCount);
    QelGLErrorCheckpoint();
}

// Into its tile of the atlas, which is the viewport.
void QelGLShadows::DrawMap(const QelPassInput& pass, const std::vector<QelDrawItem>& casters,
                           const QelLightView& view, bool hasTints) {
    constexpr float kDepthSteps = 1 << 24;
    glDepthRange(view.bias, 1);
    glPolygonOffset(0, view.rounding * kDepthSteps);
    DrawCasters(pass, casters, QelCasters::kSolid, view);
    if (!hasTints) return;
    // The last thing takes its own colour out of all, so it needs no distance.
    glDepthRange(0, 1);
    DrawTints(pass, casters, view);
    glDepthRange(view.bias, 1);
    fTints->firstFramebuffer.bind();
    DrawCasters(pass, casters, QelCasters::kSeeThrough, view);
    fFramebuffer->bind();
}

void QelGLShadows::DisplayShadowMap(const QelRect& place) const {
    if (!fAtlas) return QelLogPrint("No shadow map to render!!\n");
    const QelGLAttributeGuard viewport(GL_VIEWPORT_BIT);
    glViewport(place.left, place.top, WidthOf(place), HeightOf(place));
    QelShowTexture(fAtlas->objectID());
}

std::optional<QelSSEMatrix> QelGLShadows::GetSplitMatrix(int split) const {
    return split == 0 ? fLastWorldToMap : std::nullopt;
}

void QelGLShadows::Release() {
    fLastWorldToMap.reset();
    fFramebuffer.reset();
    fAtlas.reset();
    fTints.reset();
    Invalidate();
}
