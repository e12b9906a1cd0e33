#include "scene/material/QelMaterialUVRanges.h"

#include <cstring>
#include <initializer_list>
#include <utility>

#include "base/QelAssert.h"

namespace {

// A range this much wider than the texture repeats it.
constexpr float kRepeatingExtent = 1.01f;

bool ShowSameTexture(const QelTextureMatProp& a, const QelTextureMatProp& b) {
    if (a.textureID != b.textureID) return false;
    return !a.textureName[0] || !b.textureName[0] ||
           !strncmp(a.textureName, b.textureName, sizeof(a.textureName));
}

bool ArePair(int a, int b) {
    return (a == QelDiffuseMap && b == QelOpacityMap) || (a == QelOpacityMap && b == QelDiffuseMap);
}

void CopyTransform(const QelTextureMatProp& from, QelTextureMatProp* to) {
    to->uScale = from.uScale;
    to->vScale = from.vScale;
    to->uOffset = from.uOffset;
    to->vOffset = from.vOffset;
    to->hostFloat2 = from.hostFloat2;
    memcpy(to->range, from.range, sizeof(to->range));
}

// The effect of a slot on one axis of the texture coordinates.
struct AxisTransform {
    float scale, offset;
};

void RemapRange(float* minimum, float* maximum, const AxisTransform& from,
                const AxisTransform& to) {
    for (float* end : {minimum, maximum})
        *end = (*end - from.offset) / from.scale * to.scale + to.offset;
    // Flipping the texture exchanges the ends, even of an empty range.
    if ((from.scale < 0) != (to.scale < 0)) std::swap(*minimum, *maximum);
}

} // namespace

void QelMaterialShareTextureTransform(QelMaterial* material, int slot, bool allSlots) {
    const QelTextureMatProp& source = material->maps[slot];
    for (int other = 0; other < kMax3DMapTypes; ++other) {
        QelTextureMatProp& map = material->maps[other];
        if (other == slot || !map.map[0] || !(allSlots || ArePair(slot, other))) continue;
        if (!ShowSameTexture(source, map)) continue;
        CopyTransform(source, &map);
        material->uvBounds[other] = material->uvBounds[slot];
    }
}

void QelMaterialRemapUVBounds(QelMaterial* material, int slot,
                              const QelTextureMatProp& newTransform) {
    if (!QEL_ASSERT(slot >= 0 && slot < kMax3DMapTypes, "There is no such texture slot", slot))
        return;
    const QelTextureMatProp& old = material->maps[slot];
    QEL_ASSERT(old.map[0], "The slot has no texture");

    QelMaterialUVBounds& bounds = material->uvBounds[slot];
    RemapRange(&bounds.uMin, &bounds.uMax, {old.uScale, old.uOffset},
               {newTransform.uScale, newTransform.uOffset});
    RemapRange(&bounds.vMin, &bounds.vMax, {old.vScale, old.vOffset},
               {newTransform.vScale, newTransform.vOffset});
    if (bounds.uMax - bounds.uMin > kRepeatingExtent ||
        bounds.vMax - bounds.vMin > kRepeatingExtent) {
        bounds.repeats = 1;
    }
}

void QelMaterialSetAllSlotsFlag(QelMaterial* material, bool flag) {
    if (!QEL_ASSERT(material, "There is no material")) return;
    for (QelMaterialUVBounds& bounds : material->uvBounds)
        bounds.allSlotsFlag = flag;
}
