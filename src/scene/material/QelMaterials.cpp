#include "scene/material/QelMaterials.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

constexpr float kEmptyRange = 1e12f;

constexpr QelTextureMatProp NewSlot() {
    QelTextureMatProp slot = {};
    slot.strength = slot.uScale = slot.vScale = 1.0f;
    slot.range[1] = 1.0f;
    slot.hostInt5 = 16;
    slot.textureID = -1;
    for (int32_t& mode : slot.hostModes)
        mode = 1;
    return slot;
}

// Append one value to a material's look.
void Append(std::string* look, int32_t value) {
    look->append(reinterpret_cast<const char*>(&value), sizeof value);
}

void Append(std::string* look, float value) {
    constexpr float kNothing = 1e-15f;
    Append(look, std::bit_cast<int32_t>(std::fabs(value) <= kNothing ? 0 : value));
}

void Append(std::string* look, const float (&range)[2]) {
    Append(look, range[0]);
    Append(look, range[1]);
}

void Append(std::string* look, const QelVector3& color) {
    for (int i = 0; i < 3; ++i)
        Append(look, color[i]);
}

template <size_t size>
void Append(std::string* look, const char (&text)[size]) {
    look->append(text, strnlen(text, size)) += '\0';
}

} // namespace

QelMaterial* QelCreateMaterial() {
    auto* material = QelTryAllocateArray<QelMaterial>(1);
    QelInitMaterial(material);
    return material;
}

void QelInitMaterial(QelMaterial* material) {
    if (!material) return;
    memset(material, 0, sizeof(*material));
    constexpr float kGrey = 205.0f / 255.0f;
    material->diffuse = {kGrey, kGrey, kGrey};
    material->specular = {0.2f, 0.2f, 0.2f};
    material->shininess = 0.2f;
    material->hostInt2 = 4;
    std::fill_n(material->maps, kMax3DMapTypes, NewSlot());
    material->twoSided = 1;
    material->ior = 1.0f;
    for (QelMaterialUVBounds& bounds : material->uvBounds) {
        bounds.uMin = bounds.vMin = kEmptyRange;
        bounds.uMax = bounds.vMax = -kEmptyRange;
    }
    material->hostInt4 = -1;
    material->leParams[0] = material->leParams[1] = 100.0f;
    material->leParams[3] = 1400.0f;
}

void QelCopyMaterial(QelMaterial* destination, const QelMaterial& source) {
    *destination = source;
    destination->extension = nullptr;
    destination->extension = QelCopyExtensionBlock(source.extension);
}

std::string QelMaterialGetLook(const QelMaterial& m) {
    std::string look;
    const auto add = [&look](const auto&... values) { (Append(&look, values), ...); };
    add(m.ambient, m.diffuse, m.specular, m.emissive, m.shininess, m.roughness, m.transparency,
        m.reflection, m.hostFloat1, m.ior, m.isGroundPlaneMaterial, m.noSelectionHighlight,
        m.hostInt1, m.hostInt2, m.twoSided, m.hostFlag1, m.hostFlag2, m.hostInt3);
    for (const QelTextureMatProp& slot : m.maps)
        add(slot.map, slot.textureName, slot.strength, slot.uScale, slot.vScale, slot.uOffset,
            slot.vOffset, slot.hostFloat2, slot.hostInt5, slot.hostFlag3, slot.chunkURange,
            slot.chunkVRange);
    return look;
}

void QelFreeMaterialList(QelMaterialList* materials) {
    for (QelMaterial*& material : *materials)
        QelRelease(&material);
    materials->last = materials->first;
}

QelMaterial* QelMaterialListGet(const QelMaterialList& materials, int index) {
    if (index < 0 || index >= materials.last - materials.first) return nullptr;
    return materials.first[index];
}

float QelShininessToSpecularExponent(float shininess) {
    return std::exp2(1.0f + 8.0f * std::clamp(shininess, 0.0f, 1.0f));
}

float QelSpecularExponentToShininess(float exponent) {
    return float((std::log2(std::clamp(double(exponent), 2.0, 512.0)) - 1.0) * 0.125);
}
