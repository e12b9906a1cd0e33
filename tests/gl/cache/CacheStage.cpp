#include "tests/gl/cache/CacheStage.h"

#include <GL/glew.h>

#include <algorithm>
#include <cstring>

#include "host/editor/ShaderFiles.h"
#include "math/matrix/QelMatrix.h"
#include "scene/material/QelMaterials.h"
#include "scene/settings/QelRenderStates.h"
#include "scene/settings/QelSettingsBlocks.h"

CacheStage::CacheStage() {
    QelInitRenderState(&State());
    QelInitRenderSettings(&State().currentRenderSettings);
    State().getTextureSizeFunction = GetSize;
    State().getTextureFunction = GetPixels;
    State().shaderProviderFunction = ServeShaderFile;
    State().appData = this;
    State().usableGPUMemoryForTextures_Kilobytes = 100000;
    fRecord->drawBuffer.pixels = fPixel;
    fDisplayList.rootNode = &fNodes.emplace_back();
    fDisplayList.rootNode->nodetype = QelDLGroupNode;
    fInput = {.scene = &fScene,
              .displayList = &fDisplayList,
              .state = &State(),
              .print = &fRecord->printSettings};

    fContext.UpdateFromRenderRecord(*fRecord);
    fContext.CheckContext([] { return true; });
    fContext.Activate(true);
    fCacher = std::make_unique<QelGLCacher>();
}

CacheStage::~CacheStage() {
    fCacher.reset();
    fContext.ReleaseContext();
    QelGLMakeCurrent({});
}

QelMaterial& CacheStage::AddMaterial() {
    QelMaterial& material = fMaterials.emplace_back();
    QelInitMaterial(&material);
    fMaterialPointers.push_back(&material);
    QelMaterial** first = fMaterialPointers.data();
    fDisplayList.materials = {first, first + fMaterialPointers.size(),
                              first + fMaterialPointers.size()};
    return material;
}

int CacheStage::AddImage(const Image& image) {
    fImages.push_back(image);
    return int(fImages.size()) - 1;
}

void CacheStage::Hang(QelMaterial* material, QelMapType slot, int image) {
    QelTextureMatProp& map = material->maps[slot];
    map.textureID = image;
    map.uScale = map.vScale = 1;
    strcpy(map.map, "image");
    strcpy(map.textureName, "image");
}

QelDLNode& CacheStage::AddNode(QelDLNodeType type) {
    QelDLNode& node = fNodes.emplace_back();
    node.nodetype = type;
    node.matrix = kQelIdentity;
    QelDLNode** place = &fDisplayList.rootNode->firstChild;
    while (*place)
        place = &(*place)->nextSibling;
    *place = &node;
    return node;
}

QelDLNode& CacheStage::AddSquare(int material) {
    Square& square = fSquares.emplace_back();
    square.face.numPoints = 4;
    square.face.points = square.corners;
    square.face.numTriangles = 2;
    square.face.triangleCorners = square.triangles;
    square.face.flags = kQelNewFaceFlags;
    square.face.materialID = material;
    QelMesh& mesh = square.mesh;
    mesh.vertices = mesh.normals = mesh.textures = 4;
    mesh.vertex = square.positions;
    mesh.normal = square.normals;
    mesh.texture = square.uv;
    mesh.faces = 1;
    mesh.face = &square.face;
    mesh.triangles = 2;
    mesh.triangle = square.triangles;
    QelDLNode& node = AddNode(QelDLGeometryNode);
    node.mesh = &mesh;
    return node;
}

QelLight& CacheStage::AddLight(QelLightType type) {
    QelLight& light = fLights.emplace_back();
    light.type = type;
    light.color = {1, 1, 1};
    light.intensity = 1;
    light.isOn = light.specularOn = 1;
    light.id[0] = char('a' + fLights.size());
    AddNode(QelDLLightNode).light = &light;
    return light;
}

QelGLCacher::Changes CacheStage::Refresh() {
    return fCacher->Refresh(fInput, fRecord->drawBuffer, &fContext);
}

void CacheStage::Update(int image, bool isOff) {
    QelTextureKey key = {};
    key.fQuillmereID = isOff ? ~image : image;
    strcpy(key.name, "image");
    fCacher->UpdateTexture(key, fInput, fContext.ContextSupports());
}

CacheStage::Pixel CacheStage::At(uint32_t texture, float u, float v) {
    int width = 0, height = 0;
    glBindTexture(GL_TEXTURE_2D, texture);
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_HEIGHT, &height);
    std::vector<uint8_t> pixels(4 * size_t(width) * size_t(height));
    glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    glBindTexture(GL_TEXTURE_2D, 0);
    const int x = int(u * float(width - 1)), y = int(v * float(height - 1));
    const uint8_t* pixel = &pixels[4 * (size_t(y) * size_t(width) + size_t(x))];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

int16_t CacheStage::GetSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage) {
    const Image& image = static_cast<CacheStage*>(stage)->fImages[size_t(key->fQuillmereID)];
    buffer->sceneSize = {image.height, image.width};
    buffer->bitsPerPixel = 8;
    buffer->rowBytes = image.width * image.channels;
    return 0;
}

int16_t CacheStage::GetPixels(const QelTextureKey* key, QelDrawBuffer* buffer, void* stage) {
    CacheStage& host = *static_cast<CacheStage*>(stage);
    const Image& image = host.fImages[size_t(key->fQuillmereID)];
    if (image.deliveredWidth) buffer->sceneSize.width = image.deliveredWidth;
    QelRect area = buffer->tileRect;
    if (!area.right) area = {0, 0, buffer->sceneSize.height, buffer->sceneSize.width};
    const int width = area.right - area.left, height = area.bottom - area.top;
    host.fAsked.push_back({key->fQuillmereID, width, height});
    if (image.refuses) return -1;

    host.fAnswer.assign(size_t(width) * size_t(height) * size_t(image.channels), 255);
    for (int y = 0; y < height; ++y) // the lowest row first
        for (int x = 0; x < width; ++x) {
            uint8_t* pixel =
                &host.fAnswer[size_t(image.channels) * (size_t(y) * size_t(width) + size_t(x))];
            const bool isBlack =
                image.lowerHalfBlack && area.bottom - 1 - y >= buffer->sceneSize.height / 2;
            const uint8_t colors[] = {image.blue, image.green, image.red};
            for (int channel = 0; channel < std::min(image.channels, 3); ++channel)
                pixel[channel] = isBlack ? 0 : colors[channel];
        }
    buffer->pixels = host.fAnswer.data();
    buffer->rowBytes = -width * image.channels;
    return 0;
}
