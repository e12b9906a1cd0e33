#include "scene/material/QelMaterials.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

constexpr float kTolerance = 1e-15f;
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

template <class T, size_t size>
bool AllEqual(const T& a, const T& b, float T::*const (&fields)[size]) {
    return std::none_of(fields, fields + size, [&](float T::*field) {
        return std::fabs(a.*field - b.*field) > kTolerance;
    });
}

template <size_t size>
bool TextEquals(const char (&a)[size], const char (&b)[size]) {
    return !strncmp(a, b, size);
}

bool RangeEquals(const float (&a)[2], const float (&b)[2]) {
    return !(std::fabs(a[0] - b[0]) > kTolerance) && !(std::fabs(a[1] - b[1]) > kTolerance);
}

bool SlotEquals(const QelTextureMatProp& a, const QelTextureMatProp& b) {
    using Slot = QelTextureMatProp;
    static constexpr float Slot::*kFields[] = {&Slot::strength, &Slot::uScale,  &Slot::vScale,
                                               &Slot::uOffset,  &Slot::vOffset, &Slot::hostFloat2};
    return TextEquals(a.map, b.map) && TextEquals(a.textureName, b.textureName) &&
           AllEqual(a, b, kFields) && a.hostInt5 == b.hostInt5 && a.hostFlag3 == b.hostFlag3 &&
           RangeEquals(a.chunkURange, b.chunkURange) && RangeEquals(a.chunkVRange, b.chunkVRange);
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

bool QelFloat3NearlyEqual(const QelVector3& a, const QelVector3& b) {
    return std::fabs(a.x - b.x) <= kTolerance && std::fabs(a.y - b.y) <= kTolerance &&
           std::fabs(a.z - b.z) <= kTolerance;
}

bool QelMaterialEquals(const QelMaterial& a, const QelMaterial& b) {
    using M = QelMaterial;
    static constexpr float M::*kFields[] = {&M::shininess,  &M::roughness,  &M::transparency,
                                            &M::reflection, &M::hostFloat1, &M::ior};
    return QelFloat3NearlyEqual(a.ambient, b.ambient) &&
           QelFloat3NearlyEqual(a.diffuse, b.diffuse) &&
           QelFloat3NearlyEqual(a.specular, b.specular) &&
           QelFloat3NearlyEqual(a.emissive, b.emissive) && AllEqual(a, b, kFields) &&
           a.isGroundPlaneMaterial == b.isGroundPlaneMaterial &&
           a.noSelectionHighlight == b.noSelectionHighlight && a.hostInt1 == b.hostInt1 &&
           a.hostInt2 == b.hostInt2 && a.twoSided == b.twoSided && a.hostFlag1 == b.hostFlag1 &&
           a.hostFlag2 == b.hostFlag2 && a.hostInt3 == b.hostInt3 &&
           std::equal(a.maps, a.maps + kMax3DMapTypes, b.maps, SlotEquals);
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
