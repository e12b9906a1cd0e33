// The host's materials as the ray tracer's shaders.
#pragma once

#include <span>
#include <vector>

#include "records/QelTypes.h"
#include "zyn/zyn.h"

class QelTracedTextures;
struct QelMaterial;
struct QelRaytraceRequest;
struct QelTracedLook;

// How a face was repaired; the last one stands for not at all.
constexpr int kQelRepairTypes = 16;

class QelTracedMaterials {
public:
    // A shader for each material of the display list, at least one, and one for the ground plane.
    // Throws qel_exception without memory.
    void Create(const QelRaytraceRequest& request, ZYN::IContext& context);

    // Replaces the shaders of a printer's tools, which have nothing but a colour; their numbers
    // come after those of the materials. Call Update() before using them. Throws qel_exception
    // without memory.
    void CreateTools(const std::vector<QelVector3>& colors, ZYN::IContext& context);
    std::span<const ZYN::Ref<ZYN::IShader>> Tools() const { return fTools; }

    // Gives the shaders the colours, sizes and maps that the materials have now.
    void Update(const QelRaytraceRequest& request, const QelTracedLook& look,
                QelTracedTextures* textures);

    // The number of a material is the index of its shader; a face whose material doesn't exist has
    // the first.
    int32_t IndexOf(int32_t material) const;

    // Whether faces of other materials are seen from the front only than when the shaders were
    // made.
    bool HasOtherSides(const QelRaytraceRequest& request) const;

    // The materials own it.
    ZYN::IShader* ShaderOf(int32_t material) const { return fShaders[IndexOf(material)].get(); }
    ZYN::IShader* GroundPlaneShader() const { return fGroundPlane.get(); }

    std::span<const ZYN::Ref<ZYN::IShader>> Shaders() const { return fShaders; }

    // One parameter of all shaders, the ground plane's too.
    template <class... Values>
    void SetAll(const char* parameter, Values... values) const {
        for (const ZYN::Ref<ZYN::IShader>& shader : fShaders)
            shader->setParameter(parameter, values...);
        for (const ZYN::Ref<ZYN::IShader>& shader : fTools)
            shader->setParameter(parameter, values...);
        if (fGroundPlane) fGroundPlane->setParameter(parameter, values...);
    }

    void Clear();

private:
    std::vector<ZYN::Ref<ZYN::IShader>> fShaders;
    std::vector<bool> fOneSided; // of each of them
    std::vector<ZYN::Ref<ZYN::IShader>> fTools;
    std::vector<QelVector3> fToolColors;
    ZYN::Ref<ZYN::IShader> fGroundPlane;
};
