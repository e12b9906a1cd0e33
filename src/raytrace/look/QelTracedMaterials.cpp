#include "raytrace/look/QelTracedMaterials.h"

#include <algorithm>
#include <array>

#include "base/QelLog.h"
#include "math/QelScalar.h"
#include "math/matrix/QelSSEMatrix.h"
#include "math/views/QelScenePlacement.h"
#include "math/views/QelViewMatrices.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedObjects.h"
#include "raytrace/look/QelTracedTextures.h"
#include "records/QelDisplayList.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelRenderSettings.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/previews/QelVolumeNoiseDisplay.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/material/QelMaterials.h"
#include "scene/material/QelPreviewMaterials.h"
#include "scene/material/QelTextureKeys.h"

namespace {

constexpr char kShaderClass[] = "QuillmereUberShader";

// The names under which a shader takes a map and its placement.
struct MapParameters {
    QelMapType slot;
    const char* texture;
    const char* scale;
    const char* offset;
};
constexpr MapParameters kMaps[] = {
    {QelDiffuseMap, "DiffuseTexture", "DiffuseTextureScale", "DiffuseTextureOffset"},
    {QelSpecularExponentMap, "ShininessTexture", "ShininessTextureScale", "ShininessTextureOffset"},
    {QelBumpMap, "BumpTexture", "BumpTextureScale", "BumpTextureOffset"},
    {QelSphereEnvironmentMap, "EnvironmentTexture", "EnvironmentTextureScale",
     "EnvironmentTextureOffset"},
    {QelReflectivityMap, "ReflectionTexture", "ReflectionTextureScale", "ReflectionTextureOffset"},
    {QelSelfIlluminationMap, "EmissiveTexture", "EmissiveTextureScale", "EmissiveTextureOffset"},
    {QelOpacityMap, "OpacityTexture", "OpacityTextureScale", "OpacityTextureOffset"},
    {QelNormalMap, "NormalTexture", "NormalTextureScale", "NormalTextureOffset"},
    {QelRoughnessMap, "RoughnessTexture", "RoughnessTextureScale", "RoughnessTextureOffset"},
    {QelSpecularColorMap, "SpecularTexture", "SpecularTextureScale", "SpecularTextureOffset"},
};

float RefractionOf(const QelMaterial& material) {
    const bool usable = material.ior >= kQelLowestIOR && material.ior <= kQelHighestIOR;
    if (!usable)
        QelLogPrint(
            "\tZYN: WARNING: Bad index of refraction value passed to Raytracer!.. %f in material "
            "'%s'\n",
            material.ior, material.name);
    return usable ? material.ior : kQelLowestIOR;
}

void LogMode(const QelRenderSettings& settings) {
    if (settings.face_style == k3DStyleFaceIDs)
        QelLogPrint("\tZYN: <<<RAYTRACING FACEIDS RENDER MODE>>>\n");
    if (settings.face_style == k3DStyleUnlitTexture)
        QelLogPrint(settings.unlitOverride
                        ? "\tZYN: <<<RAYTRACING REGULAR (NON-INTERNAL) UNLIT RENDER MODE>>>\n"
                        : "\tZYN: <<<RAYTRACING UNLIT RENDER MODE>>>\n");
}

// Gives one shader what one material says.
class ShaderWriter {
public:
    ShaderWriter(const QelRaytraceRequest& request, const QelTracedLook& look,
                 QelTracedTextures* textures)
        : fRequest(request), fLook(look), fTextures(*textures) {
        if (look.repairs)
            std::copy_n(request.repairColors.begin(),
                        std::min(request.repairColors.size(), fRepairColors.size()),
                        fRepairColors.begin());

        const QelVolumeNoiseDisplay& noise = request.volumeNoise;
        if (look.printPreview && !look.toolPaths)
            fNoise = {noise.HigherFrequencyMagnitudeReduction, noise.HigherFrequencyLookupOffset,
                      noise.CubicCentimeterLookupScale, noise.NoiseOn ? noise.NoiseMagnitude : 0};
        fToUnitBox = QelWorldToNormalizedUnitBBoxMatrix(&request.scene.globalBoundingBox,
                                                        &request.renderState.documentScale.scale);
    }

    void Write(const QelMaterial& material, bool isGroundPlane, ZYN::IShader* shader) const {
        WriteColors(material, shader);
        WriteMaps(material, isGroundPlane, shader);
        WriteUnlitTexture(material, shader);
        shader->setParameter("RenderFaceIDs", fLook.faceIDs);
        shader->setParameter("FlatShading", fLook.printPreview);
        shader->setParameter("IncludeFaceRepairType", fLook.repairs);
        shader->setParameter("RepairTypeColorLUT", &fRepairColors[0].x, 4 * kQelRepairTypes);
        shader->setParameter("VolumeNoiseParameters", fNoise.data(), 4);
        shader->setParameter("WorldToNormalizedUnitBBOXMatrix", fToUnitBox.m, 16);
    }

private:
    void WriteColors(const QelMaterial& material, ZYN::IShader* shader) const {
        const auto set = [shader](const char* name, const QelVector3& color) {
            shader->setParameter(name, color.x, color.y, color.z);
        };
        const QelVector3& light = fRequest.ambientColor;
        // More would add light with every surface on the way.
        const float reflection = std::clamp(material.reflection, 0.0f, 1.0f);
        const float transparency = std::clamp(material.transparency, 0.0f, 1.0f);
        shader->setParameter("Reflection", reflection, reflection, reflection, 0.0f);
        shader->setParameter("Transparency", transparency, transparency, transparency,
                             transparency);
        shader->setParameter("IOR", fLook.printPreview ? kQelLowestIOR : RefractionOf(material));
        set("Emissive", material.emissive);
        set("Ambient", {material.ambient.x * light.x, material.ambient.y * light.y,
                        material.ambient.z * light.z});
        set("Diffuse", material.diffuse);
        set("Specular", material.specular);
        shader->setParameter("Roughness Strength", QelRemapRoughnessStrength(material.roughness));
        shader->setParameter("Shininess", QelShininessToSpecularExponent(material.shininess));
    }

    // Null when the map has none, or when the host hides it or doesn't know it.
    ZYN::Ref<ZYN::ITexture2D> TextureOf(const QelMaterial& material, int slot) const {
        const auto key = QelMaterialGetTextureKey(&material, slot);
        return key && !fTextures.IsHidden(*key) ? fTextures.Get(*key, slot == QelBumpMap) : nullptr;
    }

    void WriteMaps(const QelMaterial& material, bool isGroundPlane, ZYN::IShader* shader) const {
        for (const MapParameters& names : kMaps) {
            // The ground plane's environment map is the scene's background, not its reflection.
            const bool isBackground = isGroundPlane && names.slot == QelSphereEnvironmentMap;
            const auto texture = isBackground ? nullptr : TextureOf(material, names.slot);
            shader->setParameter(names.texture, texture);
            if (!texture) continue;
            const QelTextureMatProp& map = material.maps[names.slot];
            const QelSSEMatrix placement = QelComputeTextureMatrix(&map);
            shader->setParameter(names.scale, placement.columns[0].x, placement.columns[1].y);
            shader->setParameter(names.offset, placement.columns[3].x, placement.columns[3].y);
            if (names.slot == QelBumpMap) shader->setParameter("Bump Strength", map.strength);
            if (names.slot == QelSelfIlluminationMap)
                shader->setParameter("EmissiveTextureRange", map.range, 2);
        }
    }

    // Without lights on it.
    static void WriteBaseColor(const QelMaterial& material, ZYN::IShader* shader) {
        const QelVector3& color = material.diffuse;
        shader->setParameter("Emissive", color.x, color.y, color.z);
        for (const char* name : {"Ambient", "Diffuse", "Specular"})
            shader->setParameter(name, 0.0f, 0.0f, 0.0f);
        shader->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
    }

    // The style that shows one map as it is.
    void WriteUnlitTexture(const QelMaterial& material, ZYN::IShader* shader) const {
        const QelRenderSettings& settings = fRequest.settings;
        ZYN::Ref<ZYN::ITexture2D> texture;
        if (settings.face_style == k3DStyleUnlitTexture) {
            texture = TextureOf(material, settings.passParameter);
            if (!texture)
                QelLogPrint("\tZYN: Searching for texture for UNLIT render mode...  FAILED\n");
            if (!texture) WriteBaseColor(material, shader);
        }
        shader->setParameter("UnlitDiffuseTexture", texture);
        shader->setParameter("BlendUnlitWithBaseValue", settings.unlitOverride != 0);
    }

    const QelRaytraceRequest& fRequest;
    const QelTracedLook& fLook;
    QelTracedTextures& fTextures;
    std::array<QelVector4, kQelRepairTypes> fRepairColors = {};
    std::array<float, 4> fNoise = {}; // as the shader takes the fields of QelVolumeNoiseDisplay
    QelMatrix fToUnitBox;
};

// For each shader of the display list.
std::vector<bool> FindOneSided(const QelRaytraceRequest& request) {
    const int32_t count = std::max(QelDLGetMaterialCount(request.displayList), 1);
    std::vector<bool> areOneSided;
    for (int32_t i = 0; i < count; ++i) {
        const QelMaterial* material = QelDLGetMaterial(&request.displayList, i);
        areOneSided.push_back(material && !material->twoSided);
    }
    return areOneSided;
}

} // namespace

void QelTracedMaterials::Create(const QelRaytraceRequest& request, ZYN::IContext& context) {
    Clear();
    fOneSided = FindOneSided(request);
    for (const bool isOneSided : fOneSided) {
        fShaders.push_back(QelMade(context.createShader(kShaderClass)));
        fShaders.back()->setParameter("One-Sided", isOneSided);
    }
    fGroundPlane = QelMade(context.createShader(kShaderClass));
}

void QelTracedMaterials::CreateTools(const std::vector<QelVector3>& colors,
                                     ZYN::IContext& context) {
    fTools.clear();
    fToolColors = colors;
    for (size_t i = 0; i < colors.size(); ++i)
        fTools.push_back(QelMade(context.createShader(kShaderClass)));
}

void QelTracedMaterials::Update(const QelRaytraceRequest& request, const QelTracedLook& look,
                                QelTracedTextures* textures) {
    LogMode(request.settings);
    const ShaderWriter writer(request, look, textures);
    const int32_t groundPlane = QelDLGetGroundPlaneMaterialIndex(&request.displayList);
    for (int32_t i = 0; size_t(i) < fShaders.size(); ++i) {
        const QelMaterial* material = QelDLGetMaterial(&request.displayList, i);
        if (!material) continue;
        ZYN::IShader* shader = fShaders[i].get();
        if (look.previewMaterials)
            writer.Write(QelMakePreviewMaterial(request.displayList, i, request.renderState),
                         i == groundPlane, shader);
        else
            writer.Write(*material, i == groundPlane, shader);
    }
    for (size_t i = 0; i < fTools.size(); ++i) {
        QelMaterial plastic;
        QelInitMaterial(&plastic);
        plastic.diffuse = fToolColors[i];
        writer.Write(plastic, false, fTools[i].get());
    }
    const QelMesh* plane = request.groundPlane;
    const int32_t planeMaterial =
        plane && plane->faces > 0 && plane->face ? plane->face[0].materialID : -1;
    if (const QelMaterial* material = QelDLGetMaterial(&request.displayList, planeMaterial)) {
        writer.Write(*material, planeMaterial == groundPlane, fGroundPlane.get());
        // A printed scene has no mirroring ground.
        if (look.printPreview) fGroundPlane->setParameter("Reflection", 0.0f, 0.0f, 0.0f, 0.0f);
    }
}

bool QelTracedMaterials::HasOtherSides(const QelRaytraceRequest& request) const {
    return fOneSided != FindOneSided(request);
}

int32_t QelTracedMaterials::IndexOf(int32_t material) const {
    return material >= 0 && size_t(material) < fShaders.size() ? material : 0;
}

void QelTracedMaterials::Clear() {
    fShaders.clear();
    fTools.clear();
    fGroundPlane = nullptr;
}
