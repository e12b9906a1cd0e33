#include "gl/volume/QelVolumeTexture.h"

#include <GL/glew.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "base/QelLog.h"
#include "gl/context/objects/QelGLUploadGuard.h"
#include "gl/context/objects/QelGLUploads.h"
#include "records/QelMapType.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/material/QelTextureKeys.h"
#include "scene/textures/QelTextureRequests.h"

namespace {

const QelGLObjectKind kTexture3D = {"Texture3D", GL_TEXTURE_3D, GL_TEXTURE_BINDING_3D,
                                    glGenTextures, glDeleteTextures};

GLenum FormatOf(int channels) { return channels == 1 ? GL_LUMINANCE : GL_BGRA; }

// As the host has the image: nothing is asked to be widened to four channels.
QelTextureRequest RequestFor(const QelTextureKey& key, const QelRenderState* state) {
    constexpr int kBitsPerChannel = 8;
    QelTextureRequest request = QelBuildTextureRequest(key, state, kBitsPerChannel, 0);
    request.expandToFourChannels = 0;
    request.roundToPowerOfTwo = 1;
    request.forceFullUpdate = 1;
    return request;
}

struct Source {
    QelVolumeSize size;
    int channels;
};

// The first slice that the host knows stands for all.
Source FindSource(const QelSceneInput& scene, const QelMesh& mesh) {
    for (int32_t face = 0; mesh.face && face < mesh.faces; ++face) {
        const auto key = QelMaterialGetTextureKey(
            QelDLGetMaterial(scene.displayList, mesh.face[face].materialID), QelDiffuseMap);
        if (!key) continue;
        const auto answer = QelCallGetTextureSize(RequestFor(*key, scene.state));
        if (!answer) continue;
        const QelImageSize& size = answer->response.wholeSize;
        return {{size.width, size.height, mesh.faces}, answer->response.channelCount > 2 ? 4 : 1};
    }
    return {{0, 0, 0}, 0};
}

// The host's image may be grey, grey with alpha, or in colour with or without it.
void CopyTexel(const uint8_t* from, int fromChannels, uint8_t* to, int toChannels) {
    if (toChannels == 1) {
        to[0] = fromChannels < 3 ? from[0] : std::max({from[0], from[1], from[2]});
        return;
    }
    for (int i = 0; i < 3; ++i)
        to[i] = from[fromChannels < 3 ? 0 : i];
    to[3] = fromChannels > 3 ? from[3] : 255;
}

} // namespace

std::vector<uint8_t> QelMakeVolumeSlice(const QelDrawBuffer& image, int width, int height,
                                        int channels) {
    const int64_t sourceWidth = image.sceneSize.width, sourceHeight = image.sceneSize.height;
    const int64_t rowBytes = std::abs(int64_t(image.rowBytes));
    if (!image.pixels || sourceWidth < 1 || sourceHeight < 1 || rowBytes < sourceWidth ||
        image.bitsPerPixel != 8)
        return {};
    const int step = int(std::min<int64_t>(rowBytes / sourceWidth, 4));

    std::vector<uint8_t> slice(size_t(width) * size_t(height) * size_t(channels));
    for (int y = 0; y < height; ++y) {
        const int64_t fromBottom = y * sourceHeight / height;
        const int64_t row = image.rowBytes < 0 ? fromBottom : sourceHeight - 1 - fromBottom;
        const uint8_t* from = image.pixels + row * rowBytes;
        uint8_t* to = slice.data() + size_t(y) * size_t(width) * size_t(channels);
        if (sourceWidth == width && step == channels) {
            memcpy(to, from, size_t(width) * size_t(channels));
            continue;
        }
        for (int64_t x = 0; x < width; ++x, to += channels)
            CopyTexel(from + x * sourceWidth / width * step, step, to, channels);
    }
    return slice;
}

QelVolumeTexture::QelVolumeTexture(const QelVolumeSize& source, const QelVolumeSize& size,
                                   int channels)
    : QelGLObject(kTexture3D), fSize(size), fChannels(channels), fSlices(size_t(source.depth)) {
    // The start keeps a little more distance from the edge than the end.
    const auto begin = [](int texels) { return std::min(2.0f / float(texels), 0.5f); };
    const auto end = [](int texels) { return 1 - 0.5f / float(texels); };
    const float last = std::min(1.0f, float(source.depth) / float(size.depth));
    fCoordinates = {begin(size.width),
                    end(size.width),
                    0.5f,
                    begin(size.height),
                    end(size.height),
                    0.5f,
                    0,
                    last,
                    last / 2};

    const QelGLUploadGuard upload(GL_TEXTURE_3D, objectID());
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_3D, filter, GL_LINEAR);
    for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
        glTexParameteri(GL_TEXTURE_3D, wrap, GL_CLAMP_TO_EDGE);
    QelGLTexImage3D(GL_TEXTURE_3D, 0, channels == 1 ? GL_LUMINANCE8 : GL_RGBA8, size.width,
                    size.height, size.depth, 0, FormatOf(channels), GL_UNSIGNED_BYTE, nullptr);
}

std::unique_ptr<QelVolumeTexture> QelVolumeTexture::Load(const QelSceneInput& scene,
                                                         const QelMesh& mesh, uint32_t totalVRAM) {
    const Source source = FindSource(scene, mesh);
    if (!source.channels) return nullptr;
    constexpr int kLongestSide = 1024;
    GLint longestOfCard = 128;
    glGetIntegerv(GL_MAX_3D_TEXTURE_SIZE, &longestOfCard);
    const QelVolumeSize size =
        QelFitVolumeTexture(source.size, std::min(int(longestOfCard), kLongestSide), totalVRAM);
    QelLogPrint("Volumes: Source volume detected at %d x %d x %d\n", source.size.width,
                source.size.height, source.size.depth);

    std::unique_ptr<QelVolumeTexture> volume(
        new QelVolumeTexture(source.size, size, source.channels));
    for (int32_t face = 0; face < mesh.faces; ++face) {
        const auto key = QelMaterialGetTextureKey(
            QelDLGetMaterial(scene.displayList, mesh.face[face].materialID), QelDiffuseMap);
        if (key) volume->fSlices[size_t(face)] = {key->fQuillmereID, key->name};
        volume->LoadSlice(scene, size_t(face));
    }
    // The texture may have room for more slices than there are.
    const std::vector<uint8_t> empty(size_t(size.width) * size_t(size.height) * source.channels);
    for (int slice = source.size.depth; slice < size.depth; ++slice)
        volume->Upload(size_t(slice), empty.data());
    return volume;
}

std::unique_ptr<QelVolumeTexture> QelVolumeTexture::MakePlain(uint32_t bgra) {
    constexpr QelVolumeSize kSmallest = {2, 2, 2};
    std::unique_ptr<QelVolumeTexture> volume(new QelVolumeTexture(kSmallest, kSmallest, 4));
    const std::array<uint32_t, 4> voxels = {bgra, bgra, bgra, bgra};
    for (const size_t slice : {0, 1})
        volume->Upload(slice, reinterpret_cast<const uint8_t*>(voxels.data()));
    return volume;
}

void QelVolumeTexture::Update(const QelSceneInput& scene, const QelTextureKey& key) {
    const bool isRemoved = key.fQuillmereID < 0;
    const int32_t id = isRemoved ? ~key.fQuillmereID : key.fQuillmereID;
    for (size_t slice = 0; slice < fSlices.size(); ++slice) {
        if (fSlices[slice].textureID != id || (key.name[0] && fSlices[slice].name != key.name))
            continue;
        isRemoved ? EraseSlice(slice) : LoadSlice(scene, slice);
    }
}

void QelVolumeTexture::LoadSlice(const QelSceneInput& scene, size_t slice) {
    QelTextureKey key = {};
    key.fQuillmereID = fSlices[slice].textureID;
    fSlices[slice].name.copy(key.name, sizeof key.name - 1);
    QelTextureRequest request = RequestFor(key, scene.state);
    request.maxTexWidth = fSize.width;
    request.maxTexHeight = fSize.height;
    std::vector<uint8_t> voxels;
    if (const auto answer = QelCallGetTexture(request))
        voxels = QelMakeVolumeSlice(answer->textureBuffer, fSize.width, fSize.height, fChannels);
    if (!voxels.empty()) {
        for (size_t alpha = 3; fChannels == 4 && !fHasOpacity && alpha < voxels.size(); alpha += 4)
            fHasOpacity = voxels[alpha] < 255;
        return Upload(slice, voxels.data());
    }
    QelLogPrint("Slice %d %s is failed to load, erasing the slice...\n", int(slice), key.name);
    EraseSlice(slice);
}

void QelVolumeTexture::EraseSlice(size_t slice) {
    const std::vector<uint8_t> empty(size_t(fSize.width) * size_t(fSize.height) *
                                     size_t(fChannels));
    Upload(slice, empty.data());
}

void QelVolumeTexture::Upload(size_t slice, const uint8_t* voxels) {
    // With fewer places than slices, several share one, and the last is seen.
    const size_t places = size_t(fSize.depth);
    const size_t place = fSlices.size() > places ? slice * places / fSlices.size() : slice;
    const QelGLUploadGuard upload(GL_TEXTURE_3D, objectID());
    glTexSubImage3D(GL_TEXTURE_3D, 0, 0, 0, GLint(place), fSize.width, fSize.height, 1,
                    FormatOf(fChannels), GL_UNSIGNED_BYTE, voxels);
}
