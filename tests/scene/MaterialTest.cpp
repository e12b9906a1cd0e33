/*
 * Checks comparing and copying materials, the keys that identify their textures, the texture
 * ranges of their slots, and clearing parts of a bump map image. NewMaterial gives each test
 * initialised materials, and SetMap fills one slot with a file, an id and a name. The copy test
 * runs under HostMemory, which counts extension blocks and their texts and makes allocations fail
 * at chosen points.
 */
#include <gtest/gtest.h>

#include <memory>

#include "HostMemory.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/material/QelBumpMapImage.h"
#include "scene/material/QelMaterialUVRanges.h"
#include "scene/material/QelMaterials.h"
#include "scene/material/QelTextureKeys.h"
#include "tests/base/LogCapture.h"

namespace {

// The material itself comes from new and not from the engine's hooks, so BlocksOut doesn't count
// it, and its extension has to be freed by hand.
std::unique_ptr<QelMaterial> NewMaterial() {
    auto material = std::make_unique<QelMaterial>();
    QelInitMaterial(material.get());
    return material;
}

void SetMap(QelMaterial* material, int slot, const char* file, int id, const char* name = "") {
    strcpy(material->maps[slot].map, file);
    strcpy(material->maps[slot].textureName, name);
    material->maps[slot].textureID = id;
}

TEST(Material, EqualityIsAboutTheLook) {
    using Change = void (*)(QelMaterial&);
    const struct {
        const char* what;
        bool equal;
        Change change;
    } cases[] = {
        {"name", true, [](QelMaterial& m) { strcpy(m.name, "wood"); }},
        {"id", true, [](QelMaterial& m) { memset(m.id, 'x', sizeof(m.id)); }},
        {"texture id", true, [](QelMaterial& m) { m.maps[3].textureID = 7; }},
        {"map", false, [](QelMaterial& m) { strcpy(m.maps[31].map, "a.png"); }},
        {"colour", false, [](QelMaterial& m) { m.emissive.z = 0.1f; }},
        {"refraction", false, [](QelMaterial& m) { m.ior = 1.5f; }},
        {"tiny difference", true, [](QelMaterial& m) { m.roughness = 1e-16f; }},
        {"slot transform", false, [](QelMaterial& m) { m.maps[2].hostFloat2 = 1; }},
        {"chunk", false, [](QelMaterial& m) { m.maps[2].chunkVRange[1] = 1; }},
        {"ground plane", false, [](QelMaterial& m) { m.isGroundPlaneMaterial = 1; }},
    };
    // A fresh pair for each row keeps the changes apart. Name, id and texture id don't affect the
    // look, and a roughness that is off by 1e-16 still passes as equal, so the numbers are
    // compared with a tolerance.
    for (const auto& c : cases) {
        const auto a = NewMaterial(), b = NewMaterial();
        c.change(*b);
        EXPECT_EQ(QelMaterialEquals(*a, *b), c.equal) << c.what;
    }
}

TEST(Material, CopyOwnsItsTexts) {
    HostMemory memory;
    const auto source = NewMaterial();
    source->extension = QelAllocateZeroed<QelExtensionBlock>();
    // Zeroed room for three characters, so the one letter written next is already terminated.
    source->extension->wideText2 = QelAllocateZeroed<char16_t>(3);
    source->extension->wideText2[0] = u'\u00e9';
    source->extension->text5 = QelAllocateZeroed<char>(1); // empty: not copied
    source->extension->value4 = 9;

    const auto copy = NewMaterial();
    QelCopyMaterial(copy.get(), *source);
    // A shared block would be freed twice, once for each material, so the copy needs its own block
    // and its own texts.
    ASSERT_TRUE(copy->extension && copy->extension != source->extension);
    EXPECT_NE(copy->extension->wideText2, source->extension->wideText2);
    EXPECT_EQ(std::u16string(copy->extension->wideText2), u"\u00e9");
    EXPECT_EQ(copy->extension->text5, nullptr);
    EXPECT_EQ(copy->extension->value4, 9);
    // The copies below end with a null extension, so nothing would release this block later.
    QelFreeExtensionBlock(copy->extension);

    // Whichever allocation fails, the copy must not hold on to the source's block.
    for (int allocations : {0, 1}) {
        // With 0 the first allocation fails, with 1 the second, when one block is already out. The
        // count at the end of the test shows that a failed copy gives that block back.
        memory.FailAfter(allocations);
        EXPECT_THROW(QelCopyMaterial(copy.get(), *source), qel_exception);
        EXPECT_EQ(copy->extension, nullptr);
    }
    memory.FailAfter(0);
    // Creating reports the failure with null, where copying throws.
    EXPECT_EQ(QelCreateMaterial(), nullptr);
    QelFreeExtensionBlock(source->extension);
    EXPECT_EQ(memory.BlocksOut(), 0u);
}

TEST(Material, ShininessAndExponentAreInverse) {
    // The results fit 2 * 256^s with s held between 0 and 1: 0.5 gives 2 * 16 = 32, -3 counts as 0
    // and gives 2, and 7 counts as 1 and gives 512. The way back clamps in the same manner.
    EXPECT_FLOAT_EQ(QelShininessToSpecularExponent(0.5f), 32);
    EXPECT_FLOAT_EQ(QelShininessToSpecularExponent(-3), 2);
    EXPECT_FLOAT_EQ(QelShininessToSpecularExponent(7), 512);
    EXPECT_FLOAT_EQ(QelSpecularExponentToShininess(32), 0.5f);
    EXPECT_FLOAT_EQ(QelSpecularExponentToShininess(1), 0);
    EXPECT_FLOAT_EQ(QelSpecularExponentToShininess(1000), 1);
}

TEST(TextureKey, ComesFromASlotWithAMap) {
    const auto material = NewMaterial();
    EXPECT_FALSE(QelMaterialGetTextureKey(nullptr, 0));
    EXPECT_FALSE(QelMaterialGetTextureKey(material.get(), QelDiffuseMap));

    SetMap(material.get(), QelDiffuseMap, "a.png", 5);
    // Fills the whole name without a terminating zero. The key must cut it to 255 characters and
    // end it itself, or reading it as a string would run on.
    memset(material->maps[0].textureName, 'n', sizeof(material->maps[0].textureName));
    const auto key = QelMaterialGetTextureKey(material.get(), QelDiffuseMap);
    ASSERT_TRUE(key);
    EXPECT_EQ(key->fQuillmereID, 5);
    EXPECT_EQ(std::string(key->name), std::string(255, 'n'));

    EXPECT_FALSE(QelMaterialOpacityUsesDiffuseTexture(material.get()));
    // Copying the whole slot makes file, name and id agree, so both slots refer to the same
    // texture.
    material->maps[QelOpacityMap] = material->maps[QelDiffuseMap];
    EXPECT_TRUE(QelMaterialOpacityUsesDiffuseTexture(material.get()));
}

TEST(TextureKey, RectanglesCount) {
    QelTextureKey whole = {};
    QelTextureKey part = whole;
    part.isSubRect = 1;
    part.uRange[1] = 0.5f;
    EXPECT_TRUE(QelTextureKeyEquals(whole, whole));
    EXPECT_FALSE(QelTextureKeyEquals(whole, part));
    EXPECT_TRUE(QelTextureKeyEquals(part, part));
    // Both keys are now parts of a texture, so the differing range alone has to tell them apart.
    QelTextureKey other = part;
    other.vRange[0] = 0.1f;
    EXPECT_FALSE(QelTextureKeyEquals(part, other));
}

TEST(MaterialUVRanges, SharedTransformGoesToSlotsWithTheSameTexture) {
    const auto material = NewMaterial();
    SetMap(material.get(), QelDiffuseMap, "a.png", 5, "a");
    SetMap(material.get(), QelOpacityMap, "a.png", 5);     // no name: agrees
    SetMap(material.get(), QelBumpMap, "a.png", 5, "b");   // another name
    SetMap(material.get(), QelNormalMap, "a.png", 5, "a"); // only with all slots
    material->maps[QelDiffuseMap].uScale = 3;
    material->uvBounds[QelDiffuseMap].uMin = 0.25f;

    // With false, the opacity slot gets the transform and the range while the normal slot keeps
    // its initial scale of 1. With true, further down, the normal slot gets them too.
    QelMaterialShareTextureTransform(material.get(), QelDiffuseMap, false);
    EXPECT_EQ(material->maps[QelOpacityMap].uScale, 3);
    EXPECT_EQ(material->uvBounds[QelOpacityMap].uMin, 0.25f);
    EXPECT_EQ(material->maps[QelNormalMap].uScale, 1);

    QelMaterialShareTextureTransform(material.get(), QelDiffuseMap, true);
    EXPECT_EQ(material->maps[QelNormalMap].uScale, 3);
    // The bump slot has the same file and id but a name that disagrees, so it is left out even
    // when all slots are asked for.
    EXPECT_EQ(material->maps[QelBumpMap].uScale, 1);
}

TEST(MaterialUVRanges, RangeFollowsANewTransform) {
    const auto material = NewMaterial();
    SetMap(material.get(), 0, "a.png", 5);
    QelMaterialUVBounds& bounds = material->uvBounds[0];
    bounds.uMin = bounds.vMin = 0;
    bounds.uMax = bounds.vMax = 1;
    QelTextureMatProp transform = material->maps[0];
    transform.uScale = 2;
    transform.uOffset = 0.5f;
    // The range goes from the slot's present transform to the new one: 0 * 2 + 0.5 = 0.5 and 1 * 2
    // + 0.5 = 2.5. The v scale is unchanged, so vMax stays 1.
    QelMaterialRemapUVBounds(material.get(), 0, transform);
    EXPECT_EQ(bounds.uMin, 0.5f);
    EXPECT_EQ(bounds.uMax, 2.5f);
    EXPECT_EQ(bounds.vMax, 1.0f);
    EXPECT_EQ(bounds.repeats, 1);
    // The call changes the bounds and not the slot's transform; a caller that wants the new
    // transform in the slot has to store it there.
    EXPECT_EQ(material->maps[0].uScale, 1);

    // A flipped texture: the range stays a range, and an empty one stays empty.
    transform.uScale = transform.vScale = -3;
    transform.uOffset = 0;
    // The first call has moved the range, so it starts again from 0 to 1. Times -3 that is 0 to
    // -3, and the ends have to be swapped to give -3 to 0.
    bounds = {0, 0, 0, 0, 0, 0, 1, 1};
    QelMaterialRemapUVBounds(material.get(), 0, transform);
    EXPECT_EQ(bounds.uMin, -3);
    EXPECT_EQ(bounds.uMax, 0);
    EXPECT_EQ(bounds.repeats, 1);
    SetMap(material.get(), 1, "a.png", 5);
    QelMaterialRemapUVBounds(material.get(), 1, transform);
    // A minimum above the maximum marks a range as empty. Scaling by -3 and sorting the ends would
    // make it look like a real one, so it has to be passed over.
    EXPECT_GT(material->uvBounds[1].vMin, material->uvBounds[1].vMax);
    EXPECT_EQ(material->uvBounds[1].repeats, 0);

    LogCapture log;
    // The slots run from 0 to 31, so 32 is the first index that must be refused.
    QelMaterialRemapUVBounds(material.get(), 32, transform);
    EXPECT_TRUE(log.Contains("There is no such texture slot"));
}

TEST(BumpMapImage, ClearsTheFirstChannelOfARowOrColumn) {
    float pixels[2 * 3 * 4];
    std::fill(std::begin(pixels), std::end(pixels), 1.0f);
    // The height comes before the width: 2 rows of 3 pixels, with 4 floats for each pixel.
    const QelFloatImage image = {pixels, 2, 3};
    QelImageClearColumn(2, image);
    QelImageClearRow(1, image);
    for (int y = 0; y < 2; ++y) {
        for (int x = 0; x < 3; ++x) {
            // Column 2 and row 1 cross at one pixel, so four of the six lose their first channel.
            // The last channel must stay 1 throughout.
            EXPECT_EQ(QelImagePixel(x, y, image)[0], x == 2 || y == 1 ? 0 : 1);
            EXPECT_EQ(QelImagePixel(x, y, image)[3], 1);
        }
    }
}

} // namespace
