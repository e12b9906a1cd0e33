#include "gl/cache/QelShaderStore.h"

#include <algorithm>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/cache/QelLightStore.h"
#include "gl/cache/QelMaterialStore.h"
#include "gl/cache/QelPreviewMaterials.h"
#include "gl/cache/QelSurroundings.h"
#include "gl/context/QelGLSupports.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelRenderState.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/settings/QelRenderStyles.h"

namespace {

constexpr int kWithoutLights = -1;

// Its material is drawn by fixed-function OpenGL, or not at all when it only catches shadows.
void ReportMissingProgram() {
    QelLogPrint(
        "!!!ERROR while switching material - statements above should contain more "
        "information.\n");
}

// By Special.
const QelShaderSource kSpecialSources[] = {
    {"uv_shaders.cg", "depthVertMain", "depthFragMain"},
    {"uv_shaders.cg", "uvVertMain", "uvFragMain"},
    {nullptr, "surface_shader_vertex.glsl", "constant_color_fragment.glsl", " "},
    {"environment_shaders.cg", "vertEnvironment", "fragEnvironment_QelRegularImage"},
    {"environment_shaders.cg", "vertEnvironment", "fragEnvironment"},
};

std::string CatcherDefines(const QelShaderKey& key) {
    std::string lines =
        "#define CONDITIONAL_SHADER_COMPILATION\n#define ENABLE_FRAGMENT_LIGHTING\n";
    if (key.lightCount > 0) lines += "#define ENABLE_LIGHTING\n";
    lines += "#define NUMBER_OF_LIGHTS " + std::to_string(key.lightCount) + "\n";
    if (key.lights.spot > 0) lines += "#define ENABLE_SPOTLIGHTS\n";
    lines += "#define ENABLE_ATTENUATION\n";
    if (!key.skyLight) lines += "#define NO_SKY_LIGHT\n";
    return lines + QelLightDefines(key.lights) + QelMapDefines(key.maps);
}

} // namespace

bool QelWantsCgSurfaces(const QelRenderState& state, const QelGLSupports& supports) {
    constexpr int kOldSurfaceShaders = -2;
    const bool wanted = supports.fNeedsCgSurfaces ||
                        state.surfaceShaderGeneration == kOldSurfaceShaders ||
                        QelMagicFileExists(kMarkerOldShaders);
    return wanted && !QelMagicFileExists(kMarkerNewShaders);
}

void QelShaderStore::Refresh(const QelSceneInput& scene, const QelMaterialStore& materials,
                             const QelLightStore& lights, const QelPreviewMaterials& previews,
                             const QelSurroundings& surroundings, const QelGLSupports& supports) {
    const QelRenderState& state = *scene.state;
    const bool useCg = QelWantsCgSurfaces(state, supports);
    // The host may leave its switch on, and compiling takes long.
    const bool wasAsked =
        std::exchange(fRecompiles, scene.displayList && scene.displayList->recompileShaders);
    const char* const reason = useCg != fUseCg ? "the host chose other surface shaders"
                               : state.shaderProviderFunction != fProvider
                                   ? "another function serves them"
                               : fRecompiles && !wasAsked ? "Recompile All Shaders Flag is on"
                                                          : nullptr;
    if (reason) {
        QelLogPrint("RECACHE: RECACHING ALL because: \n     - %s\n", reason);
        Clear();
    }
    fUseCg = useCg;
    fMaterialsAreServed = true;
    fProvider = state.shaderProviderFunction;
    fLightCount = int(lights.Lights().size());
    fLights = lights.Tally();

    const QelImageBasedLight* sky = surroundings.Light();
    // Previews have lights of their own.
    fSkyShines = sky && sky->isOn && !state.printPreview && !QelRenderStatePreviewsMesh(state);
    fShowsRepairs = state.meshRepairView;
    const bool mirrorsSky = sky && sky->image && !state.iblOff;
    const bool isPrint = previews.Mode() == QelPreviewMode::kPrint;
    fMaterials.clear();
    fIsDrawn.assign(size_t(materials.Count()), false);
    for (int i = 0; i < materials.Count(); ++i) {
        QelShaderKey& key = fMaterials.emplace_back(CommonKey());
        const QelGLCachedMaterial* cached = materials.Get(i);
        if (!cached) continue;
        fIsDrawn[size_t(i)] = !cached->material->isGroundPlaneMaterial;
        for (size_t slot = 0; slot < kMax3DMapTypes; ++slot)
            key.maps[slot] = cached->maps[slot] != nullptr;
        if (mirrorsSky) key.maps[QelSphereEnvironmentMap] = true;
        key.twoSided = cached->material->twoSided;
        key.alphaForOpacityMap = cached->alphaForOpacityMap;
        key.volumeBumpNoise = isPrint && previews.Noise().NoiseOn;
        key.bump2 = isPrint;
    }

    fGroundMaps = {};
    if (const QelMaterial* ground = QelDLGetGroundPlaneMaterial(scene.displayList))
        for (size_t slot = 0; slot < kMax3DMapTypes; ++slot)
            fGroundMaps[slot] = ground->maps[slot].map[0] != 0;
}

void QelShaderStore::Clear() {
    fSurfaces.clear();
    fCatchers.clear();
    fSpecials = {};
}

QelShaderKey QelShaderStore::CommonKey() const {
    QelShaderKey key;
    key.lightCount = fLightCount;
    key.lights = fLights;
    key.lights.shadows = key.lights.softShadows = true;
    key.spotlights = fLights.spot > 0;
    key.skyLight = fSkyShines;
    key.repairs = fShowsRepairs;
    return key;
}

QelCgSurfaceShader* QelShaderStore::ForMaterial(int material, QelSurfaceVariant variant,
                                                QelMapType shown, bool isCut) {
    const bool isThere = material >= 0 && size_t(material) < fMaterials.size();
    if (!isThere || !fMaterialsAreServed) return nullptr;
    QelShaderKey key = fMaterials[size_t(material)];
    const bool hasShownMap = key.maps[shown];
    key.isCut = isCut;
    switch (variant) {
        case QelSurfaceVariant::kSoftShadows:
            break;
        case QelSurfaceVariant::kHardShadows:
            key.lights.softShadows = false;
            break;
        case QelSurfaceVariant::kNoShadows:
            key.lights.shadows = key.lights.softShadows = false;
            break;
        case QelSurfaceVariant::kShadowCaster:
        case QelSurfaceVariant::kShadowTint:
            key.program = variant == QelSurfaceVariant::kShadowTint
                              ? QelSurfaceProgram::kShadowTint
                              : QelSurfaceProgram::kShadowCaster;
            key.volumeBumpNoise = key.bump2 = false;
            break;
        case QelSurfaceVariant::kUnlitTexture:
        case QelSurfaceVariant::kPaintMask:
            key = {};
            key.lightCount = kWithoutLights;
            key.program = variant == QelSurfaceVariant::kPaintMask ? QelSurfaceProgram::kPaintMask
                                                                   : QelSurfaceProgram::kUnlit;
            key.maps[QelDiffuseMap] = hasShownMap && variant == QelSurfaceVariant::kUnlitTexture;
            break;
        case QelSurfaceVariant::kUntextured:
            key = CommonKey();
            key.lights = fLights;
            key.isCut = isCut;
            break;
    }
    return Get(key);
}

QelCgSurfaceShader* QelShaderStore::ForGeometryPreview() {
    QelShaderKey key = CommonKey();
    key.lights.softShadows = false;
    key.twoSided = key.geometryPreview = true;
    return Get(key);
}

QelCgSurfaceShader* QelShaderStore::Get(const QelShaderKey& key) {
    const auto found = std::ranges::find(fSurfaces, key, &Surface::key);
    if (found != fSurfaces.end()) return found->program.get();
    if (!fProvider) return nullptr;
    QelLogPrint("\nNo similar shader was found, we have to recompile!...\n");
    const Surface& made =
        fSurfaces.emplace_back(key, QelCgSurfaceShader::Generate(fProvider, key, fUseCg));
    if (!made.program) ReportMissingProgram();
    return made.program.get();
}

QelCgSurfaceShader* QelShaderStore::ForShadowCatcher(bool softShadows) {
    QelShaderKey key = CommonKey();
    key.lights = fLights;
    key.lights.softShadows = softShadows;
    key.maps = fGroundMaps;
    const auto found = std::ranges::find(fCatchers, key, &Surface::key);
    if (found != fCatchers.end()) return found->program.get();
    if (!fProvider) return nullptr;

    QelShaderSource source = {nullptr, "surface_shader_vertex.glsl", "isc_shader_fragment.glsl"};
    if (fUseCg) source = {"surface_shaders.cg", "vertMain", "shadowCatcherFragMain"};
    source.defines = CatcherDefines(key);
    std::unique_ptr<QelCgShader> program = QelCgShader::Load(fProvider, source);
    if (!QEL_ASSERT(program, "The shadow catcher's program can't be built")) ReportMissingProgram();
    return fCatchers
        .emplace_back(
            key, program ? std::make_unique<QelCgSurfaceShader>(std::move(program), key) : nullptr)
        .program.get();
}

QelCgShader* QelShaderStore::Get(Special special) {
    static_assert(std::size(kSpecialSources) == kSpecialCount);
    SpecialProgram& slot = fSpecials[special];
    if (!slot.isTried && fProvider)
        slot = {true, QelCgShader::Load(fProvider, kSpecialSources[special])};
    return slot.program.get();
}

bool QelShaderStore::ServesAllMaterials(QelSurfaceVariant variant, bool isCut) {
    for (int i = 0; i < int(fMaterials.size()); ++i)
        if (fIsDrawn[size_t(i)] && !ForMaterial(i, variant, QelDiffuseMap, isCut)) return false;
    return true;
}
