#include "gl/cache/QelGLCacher.h"

#include <GL/glew.h>

#include <cstring>
#include <set>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMaterialBinder.h"
#include "tests/base/LogCapture.h"
#include "tests/gl/CallCounter.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

class Cacher : public CacheStage {
protected:
    // Shows the diffuse map of each material as it is.
    struct Binder : QelMaterialBinder {
        explicit Binder(const QelMaterialStore& materials) : materials(materials) {
            glEnable(GL_TEXTURE_2D);
        }
        ~Binder() override {
            glBindTexture(GL_TEXTURE_2D, 0);
            glDisable(GL_TEXTURE_2D);
        }
        void Begin(const QelDrawItem&) override {}
        bool Bind(int material) override {
            const QelTextureStore::Ref& map = materials.Get(material)->maps[QelDiffuseMap];
            glBindTexture(GL_TEXTURE_2D, map ? map->GLID() : 0);
            return true;
        }
        const QelMaterialStore& materials;
    };

    Pixel Draw() {
        Refresh();
        glViewport(0, 0, 16, 16);
        glDisable(GL_CULL_FACE);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        glColor3f(1, 1, 1);
        {
            Binder binder(fCacher->Materials());
            for (const QelDrawItem& item : QelWalkScene(fDisplayList.rootNode))
                fCacher->Geometry().Get(item)->Draw(binder);
        }
        for (int i = 0; i < fCacher->Materials().Count(); ++i)
            EXPECT_TRUE(fCacher->Shaders().ForMaterial(i, QelSurfaceVariant::kHardShadows));
        uint8_t pixel[4];
        glReadPixels(8, 8, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
        return {pixel[0], pixel[1], pixel[2], pixel[3]};
    }

    const QelGLCachedTexture* MapOf(int material, QelMapType slot = QelDiffuseMap) {
        return fCacher->Materials().Get(material)->maps[slot].get();
    }
};

TEST_F(Cacher, SendsNothingTheSecondTime) {
    Hang(&AddMaterial(), QelDiffuseMap, AddImage({64, 32, 200, 100, 50}));
    AddSquare(0);
    AddLight(kQelLightInfinite);
    State().vertexBuffersDirty = 1; // counts once
    TakeGLCalls();
    const Pixel first = Draw();
    EXPECT_EQ(first, (Pixel{200, 100, 50, 255}));
    const GLCalls calls = TakeGLCalls();
    EXPECT_GT(calls.texImage2D, 0);
    EXPECT_GT(calls.bufferData, 0);
    EXPECT_GT(calls.compileShader, 0);

    EXPECT_EQ(Draw(), first);
    EXPECT_EQ(TakeGLCalls().All(), 0);
    EXPECT_EQ(fAsked.size(), 1u);
}

TEST_F(Cacher, KeepsOneTextureForEachImage) {
    const int image = AddImage({64, 32, 200, 100, 50});
    for (int i = 0; i < 2; ++i) {
        QelMaterial& material = AddMaterial();
        Hang(&material, QelDiffuseMap, image);
        Hang(&material, QelOpacityMap, image);
    }
    State().paintBuffer.tileRect = {0, 0, 8, 8}; // of an earlier stroke
    Refresh();
    EXPECT_EQ(fAsked.size(), 1u);
    EXPECT_EQ(MapOf(0), MapOf(1, QelOpacityMap));
    EXPECT_TRUE(fCacher->Materials().Get(0)->alphaForOpacityMap);
    EXPECT_TRUE(fCacher->Materials().IsSeeThrough(0));

    fImages[0].red = 10;
    Update(image);
    EXPECT_EQ(fAsked.size(), 2u);
    EXPECT_EQ(At(MapOf(1)->GLID(), 0.5f, 0.5f), (Pixel{10, 100, 50, 255}));
}

TEST_F(Cacher, FollowsMaterialsThatNameOtherImages) {
    QelMaterial& material = AddMaterial();
    Hang(&material, QelDiffuseMap, AddImage({8, 8, 1, 2, 3}));
    Refresh();
    Hang(&material, QelDiffuseMap, AddImage({8, 8, 4, 5, 6}));
    Refresh();
    EXPECT_EQ(At(MapOf(0)->GLID(), 0, 0), (Pixel{4, 5, 6, 255}));
    material.maps[QelDiffuseMap].map[0] = 0;
    Refresh();
    EXPECT_EQ(MapOf(0), nullptr);
}

TEST_F(Cacher, LeavesOutImagesThatTheHostSwitchesOff) {
    QelMaterial& material = AddMaterial();
    Hang(&material, QelOpacityMap, AddImage({8, 8, 1, 2, 3}));
    EXPECT_TRUE(Refresh().glass);
    EXPECT_FALSE(Refresh().glass);
    Update(0, true);
    EXPECT_TRUE(Refresh().glass); // shadows are to be drawn anew
    EXPECT_EQ(MapOf(0, QelOpacityMap), nullptr);
    EXPECT_FALSE(fCacher->Materials().AnySeeThrough());
    fCacher->ReleaseMaterials();
    Refresh();
    EXPECT_EQ(MapOf(0, QelOpacityMap), nullptr);
    Update(0);
    Refresh();
    EXPECT_NE(MapOf(0, QelOpacityMap), nullptr);

    Update(0, true);
    fCacher->Release(); // forgets it
    Refresh();
    EXPECT_NE(MapOf(0, QelOpacityMap), nullptr);
}

TEST_F(Cacher, AsksAgainForARefusedImageOnlyAfterAnUpdate) {
    Hang(&AddMaterial(), QelDiffuseMap, AddImage({.width = 8, .height = 8, .refuses = true}));
    Refresh();
    Refresh();
    EXPECT_EQ(fAsked.size(), 1u);
    EXPECT_EQ(MapOf(0), nullptr);
    fImages[0].refuses = false;
    Update(0);
    Refresh();
    EXPECT_NE(MapOf(0), nullptr);
}

TEST_F(Cacher, ShrinksImagesUntilTheyFit) {
    Hang(&AddMaterial(), QelDiffuseMap, AddImage({512, 512, 1, 2, 3})); // a megabyte
    State().usableGPUMemoryForTextures_Kilobytes = 1024;                // must be more
    Refresh();
    EXPECT_EQ(MapOf(0)->Width(), 256);

    // The smallest images have 64 bytes: 16 of them can't fit.
    for (int i = 0; i < 16; ++i)
        Hang(&AddMaterial(), QelDiffuseMap, AddImage({4, 4, 1, 2, 3}));
    State().usableGPUMemoryForTextures_Kilobytes = 1;
    fCacher->ReleaseMaterials();
    for (int frame = 0; frame < 2; ++frame) {
        Refresh();
        EXPECT_EQ(MapOf(0), nullptr);
        EXPECT_FALSE(fCacher->Shaders().ServesAllMaterials()); // left to the ray tracer
    }
    for (int i = 0; i < 10; ++i) {
        fCacher->ReleaseMaterials();
        Refresh();
    }
    EXPECT_GE(fContext.ContextSupports().fXTextureShrinkFactor, 1);
    State().usableGPUMemoryForTextures_Kilobytes = 100000;
    Update(0);
    Refresh();
    EXPECT_NE(MapOf(0), nullptr);
    EXPECT_TRUE(fCacher->Shaders().ServesAllMaterials());

    // It is enough that the scene shows fewer of them.
    State().usableGPUMemoryForTextures_Kilobytes = 1;
    fCacher->ReleaseMaterials();
    Refresh();
    EXPECT_EQ(MapOf(16), nullptr);
    for (int i = 0; i < 9; ++i)
        fDisplayList.materials.begin()[i]->maps[QelDiffuseMap].map[0] = 0;
    Refresh();
    EXPECT_NE(MapOf(16), nullptr);
}

TEST_F(Cacher, SharesABufferAmongTheUsesOfAMesh) {
    AddMaterial();
    QelDLNode& first = AddSquare(0);
    QelDLNode& second = AddNode(QelDLGeometryNode);
    second.mesh = first.mesh;
    QelMesh instance = *first.mesh; // a record of its own with the same arrays
    instance.isInstance = 1;
    AddNode(QelDLGeometryNode).mesh = &instance;
    const uint8_t noFace = 0;
    QelDLVisibility visibility = {QelDLFaceVisibility, 0, {}, &noFace};
    QelDLOverrides overrides = {};
    overrides.visibility = &visibility;
    QelDLNode& hidden = AddNode(QelDLGeometryNode);
    hidden.mesh = first.mesh;
    hidden.overrides = &overrides;

    EXPECT_TRUE(Refresh().geometry);
    const std::vector<QelDrawItem> items = QelWalkScene(fDisplayList.rootNode);
    QelGeometryStore& geometry = fCacher->Geometry();
    EXPECT_EQ(geometry.Get(items[0]), geometry.Get(items[1]));
    EXPECT_EQ(geometry.Get(items[0]), geometry.Get(items[2]));
    EXPECT_NE(geometry.Get(items[0]), geometry.Get(items[3]));
    TakeGLCalls();
    for (const QelDrawItem& item : items)
        geometry.Get(item);
    EXPECT_EQ(TakeGLCalls().bufferData, 0);

    second.matrix.m[12] = 5;
    EXPECT_FALSE(Refresh().geometry);
    first.mesh->vertex[0].x = -2;
    first.timestamp = 1;
    EXPECT_TRUE(Refresh().geometry);
    geometry.Get(items[0]);
    EXPECT_GT(TakeGLCalls().bufferData, 0);
}

TEST_F(Cacher, GivesEachMeshItsBufferWhenOthersGo) {
    AddMaterial();
    const uint8_t noFace = 0;
    QelDLVisibility visibility = {QelDLFaceVisibility, 0, {}, &noFace};
    QelDLOverrides overrides = {};
    overrides.visibility = &visibility;
    QelDLNode& hidden = AddSquare(0);
    hidden.overrides = &overrides;
    for (int i = 0; i < 3; ++i)
        AddNode(QelDLGeometryNode).mesh = hidden.mesh;
    AddSquare(0);
    const auto countBuffers = [&] {
        Refresh();
        std::set<const QelGLVertexBuffer*> buffers;
        for (const QelDrawItem& item : QelWalkScene(fDisplayList.rootNode))
            buffers.insert(fCacher->Geometry().Get(item));
        return buffers.size();
    };
    EXPECT_EQ(countBuffers(), 3u);

    // None of the timestamps tells.
    fDisplayList.rootNode->firstChild = hidden.nextSibling;
    EXPECT_EQ(countBuffers(), 2u);
    EXPECT_EQ(Draw(), (Pixel{255, 255, 255, 255}));
    fDisplayList.rootNode->firstChild = hidden.nextSibling->nextSibling;
    EXPECT_EQ(countBuffers(), 2u);
    TakeGLCalls();
    EXPECT_EQ(countBuffers(), 2u);
    EXPECT_EQ(TakeGLCalls().bufferData, 0);
}

TEST_F(Cacher, DrawsOnlyWhatATileShows) {
    const int image = AddImage({4000, 4000, 1, 2, 3});
    for (int i = 0; i < 2; ++i) {
        QelMaterial& material = AddMaterial();
        Hang(&material, QelDiffuseMap, image);
        QelTextureMatProp& map = material.maps[QelDiffuseMap];
        map.chunkURange[0] = 0.2f, map.chunkURange[1] = 0.4f;
        map.chunkVRange[0] = 0.5f, map.chunkVRange[1] = 0.6f;
        const float left = float(100 * i);
        const QelBoundingBox9 box = {left, left + 50, 0, 10, 90, 0, 0, 1, 0};
        std::memcpy(AddSquare(i).mesh->host752, &box, sizeof box);
    }
    fScene.tiledRender = 1;
    Record().drawBuffer.allTileRect = {0, 0, 100, 200};
    Record().drawBuffer.tileRect = {0, 100, 100, 200};
    Refresh();
    EXPECT_EQ(fCacher->MeshesInTile()->size(), 1u);
    EXPECT_EQ(MapOf(0), nullptr);
    ASSERT_NE(MapOf(1), nullptr);
    // In the host's own pixels, with a hundredth of the image around it.
    EXPECT_NEAR(MapOf(1)->Width(), 880, 2);
    EXPECT_NEAR(MapOf(1)->Height(), 480, 2);
    const QelSSEMatrix placement =
        MapOf(1)->Placement(fCacher->Materials().Get(1)->material->maps[QelDiffuseMap]);
    const float4 corner = placement * float4(0.2f, 0.5f, 0, 1);
    EXPECT_NEAR(corner.x, 1 / 22.0f, 2e-3f);
    EXPECT_NEAR(corner.y, 1 / 12.0f, 2e-3f);

    // What reaches beyond the image sees it again.
    fDisplayList.materials.begin()[1]->maps[QelDiffuseMap].chunkURange[1] = 3;
    Refresh();
    GLint across = 0, upwards = 0;
    glBindTexture(GL_TEXTURE_2D, MapOf(1)->GLID());
    glGetTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, &across);
    glGetTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, &upwards);
    glBindTexture(GL_TEXTURE_2D, 0);
    EXPECT_EQ(across, GL_REPEAT);
    EXPECT_EQ(upwards, GL_CLAMP_TO_EDGE);
    EXPECT_NEAR(MapOf(1)->Placement({}).columns[0].x, 1, 1e-6f);

    // A line along the first mesh, and half of a pixel, lie in the tile.
    Record().drawBuffer.tileRect.left = 52;
    Refresh();
    EXPECT_EQ(fCacher->MeshesInTile()->size(), 1u);
    State().currentRenderSettings.render_edges = 1;
    State().currentRenderSettings.lineWidth = 5;
    Refresh();
    EXPECT_EQ(fCacher->MeshesInTile()->size(), 2u);
    State().currentRenderSettings.render_edges = 0;

    fAsked.clear(); // beside everything
    Record().drawBuffer.tileRect = {0, 60, 100, 80};
    Refresh();
    EXPECT_TRUE(fCacher->MeshesInTile()->empty());
    EXPECT_TRUE(fAsked.empty());
}

TEST_F(Cacher, CountsTheLightsThatShine) {
    AddLight(kQelLightSpot);
    AddLight(kQelLightPoint).specularOn = 0;
    AddLight(kQelLightInfinite).softness = 5;
    EXPECT_TRUE(Refresh().lights);
    EXPECT_EQ(fCacher->Lights().Tally(), (QelLightTally{1, 1, 0, true, true}));
    QelGLLightShadowMap map;
    map.width = 7;
    fCacher->Lights().SetShadowMap(1, map);
    EXPECT_FALSE(Refresh().lights);
    EXPECT_EQ(fCacher->Lights().Lights()[1].shadowMap.width, 7u);

    // Also when another light takes its place, and where lights share an id.
    fDisplayList.rootNode->firstChild->nextSibling->nextSibling->light->id[0] = 'x';
    EXPECT_FALSE(Refresh().lights);
    EXPECT_EQ(fCacher->Lights().Lights()[1].shadowMap.width, 7u);
    AddLight(kQelLightInfinite).id[0] = fCacher->Lights().Lights()[1].light.id[0];
    Refresh();
    map.width = 8;
    fCacher->Lights().SetShadowMap(2, map);
    Refresh();
    EXPECT_EQ(fCacher->Lights().Lights()[2].shadowMap.width, 8u);
}

TEST_F(Cacher, ShinesWithTheStrongestLightsThatFitAProgram) {
    QelMaterial& material = AddMaterial();
    for (int slot = 0; slot < kMax3DMapTypes; ++slot)
        Hang(&material, QelMapType(slot), 0);
    AddImage({8, 8, 1, 2, 3});
    for (const auto type : {kQelLightInfinite, kQelLightSpot, kQelLightPoint}) {
        fDisplayList.rootNode->firstChild = nullptr;
        for (int i = 0; i < 600; ++i)
            AddLight(type);
        AddLight(type).intensity = 2;
        AddSquare(0); // behind the last light
        Refresh();
        const std::span<const QelGLCachedLight> lights = fCacher->Lights().Lights();
        EXPECT_GT(lights.size(), 1u);
        EXPECT_EQ(lights.back().light.intensity, 2);
        EXPECT_NE(fCacher->Shaders().ForMaterial(0, QelSurfaceVariant::kSoftShadows), nullptr);
        EXPECT_NE(fCacher->Shaders().ForShadowCatcher(true), nullptr);
        EXPECT_NE(fCacher->Geometry().Get(QelWalkScene(fDisplayList.rootNode)[0]), nullptr);
    }
}

TEST_F(Cacher, ForgetsMaterialsThatTheHostFrees) {
    auto material = std::make_unique<QelMaterial>(AddMaterial());
    material->transparency = 0.5f;
    QelMaterial* const list[] = {material.get()};
    std::copy_n(list, 1, fDisplayList.materials.first);
    Refresh();
    material.reset();
    EXPECT_TRUE(fCacher->Materials().AnySeeThrough()); // asked before the next frame

    QelMesh volume = {};
    volume.isVolume = 1;
    fScene.meshList = &volume;
    fDisplayList.materials = {};
    Refresh();
    EXPECT_EQ(fCacher->Materials().Count(), 0);
}

TEST_F(Cacher, GivesEachKindOfSurfaceItsProgram) {
    AddLight(kQelLightInfinite);
    AddMaterial().diffuse = {1, 0, 0};
    AddMaterial();
    AddMaterial().twoSided = 0;
    Refresh();
    QelShaderStore& shaders = fCacher->Shaders();
    for (const auto variant : {QelSurfaceVariant::kSoftShadows, QelSurfaceVariant::kHardShadows,
                               QelSurfaceVariant::kNoShadows, QelSurfaceVariant::kShadowCaster,
                               QelSurfaceVariant::kUnlitTexture, QelSurfaceVariant::kPaintMask,
                               QelSurfaceVariant::kUntextured}) {
        EXPECT_NE(shaders.ForMaterial(0, variant), nullptr) << int(variant);
        EXPECT_EQ(shaders.ForMaterial(0, variant), shaders.ForMaterial(1, variant));
    }
    const auto full = QelSurfaceVariant::kSoftShadows;
    EXPECT_NE(shaders.ForMaterial(0, full), shaders.ForMaterial(2, full));
    EXPECT_EQ(shaders.ForMaterial(3, full), nullptr);
    EXPECT_TRUE(shaders.ForGeometryPreview() && shaders.ForShadowCatcher(true));
    EXPECT_TRUE(shaders.Depth() && shaders.UVMode() && shaders.ConstantColor());
    EXPECT_TRUE(shaders.Background(QelBackgroundProgram::kPicture));
    EXPECT_TRUE(shaders.Background(QelBackgroundProgram::kSurroundings));
    EXPECT_TRUE(shaders.ServesAllMaterials());
}

TEST_F(Cacher, SaysOnceThatAMaterialHasNoProgram) {
    AddMaterial();
    State().shaderProviderFunction = [](const char*, void* text, uint32_t) {
        std::strcpy(static_cast<char*>(text), "not a program");
        return int16_t(0);
    };
    constexpr const char* kLine = "!!!ERROR while switching material - statements above should";
    for (const bool isFirst : {true, false}) {
        Refresh();
        const LogCapture log;
        EXPECT_EQ(fCacher->Shaders().ForMaterial(0, QelSurfaceVariant::kNoShadows), nullptr);
        EXPECT_EQ(log.Contains(kLine), isFirst);
    }
}

} // namespace
