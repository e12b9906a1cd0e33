#include "gl/volume/QelVolumeTexture.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelLog.h"
#include "gl/context/objects/QelGLUploadGuard.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/volume/QelVolumeImages.h"
#include "records/QelMapType.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/material/QelTextureKeys.h"
#include "scene/mesh/QelMeshArrays.h"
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
    for (const QelMeshFace& face : QelMeshGetFaces(mesh)) {
        const auto key = QelMaterialGetTextureKey(
            QelDLGetMaterial(scene.displayList, face.materialID), QelDiffuseMap);
        if (!key) continue;
        const auto answer = QelCallGetTextureSize(RequestFor(*key, scene.state));
        if (!answer) continue;
        const QelImageSize& size = answer->response.wholeSize;
        return {{size.width, size.height, mesh.faces}, answer->response.channelCount > 2 ? 4 : 1};
    }
    return {{0, 0, 0}, 0};
}

QelVolumeSize FitCard(const QelVolumeSize& source, uint32_t totalVRAM) {
    constexpr int kLongestSide = 1024;
    GLint longestOfCard = 128;
    glGetIntegerv(GL_MAX_3D_TEXTURE_SIZE, &longestOfCard);
    QelLogPrint("Driver returns GL_MAX_3D_TEXTURE_SIZE = %d\n", int(longestOfCard));
    QelLogPrint("Volumes: Source volume detected at %d x %d x %d\n", source.width, source.height,
                source.depth);
    const QelVolumeSize size =
        QelFitVolumeTexture(source, std::min(int(longestOfCard), kLongestSide), totalVRAM);
    if (size.depth < source.depth)
        QelLogPrint(
            ">>> NOT ENOUGH slices in volume brick to accommodate all the slices. "
            "Z-scaling will be needed!\n");
    return size;
}

void LogTexture(const QelVolumeSize& size, const QelBoundingBox9& box) {
    QelLogPrint("+++ Single Brick initialized: Bounding Box is [%f %f][%f %f][%f %f]\n", box.xMin,
                box.xMax, box.yMin, box.yMax, box.zMin, box.zMax);
    QelLogPrint("+3D Brick texture (%d x %d x %d) load....Done...\n", size.width, size.height,
                size.depth);
}

} // namespace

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
    const QelVolumeSize size = FitCard(source.size, totalVRAM);
    std::unique_ptr<QelVolumeTexture> volume(
        new QelVolumeTexture(source.size, size, source.channels));
    for (int32_t face = 0; face < mesh.faces; ++face) {
        const auto key = QelMaterialGetTextureKey(
            QelDLGetMaterial(scene.displayList, mesh.face[face].materialID), QelDiffuseMap);
        if (key) volume->fSlices[size_t(face)] = {key->fQuillmereID, key->name};
        volume->LoadSlice(scene, size_t(face));
    }
    LogTexture(size, mesh.untransformedBBox);
    return volume;
}

std::unique_ptr<QelVolumeTexture> QelVolumeTexture::MakePlain(uint32_t bgra) {
    constexpr QelVolumeSize kSmallest = {2, 2, 2};
    std::unique_ptr<QelVolumeTexture> volume(new QelVolumeTexture(kSmallest, kSmallest, 4));
    std::vector<uint8_t> voxels(size_t{kSmallest.width} * kSmallest.height * sizeof bgra);
    for (size_t byte = 0; byte < voxels.size(); ++byte)
        voxels[byte] = uint8_t(bgra >> byte % sizeof bgra * 8);
    for (const size_t slice : {0, 1})
        volume->Upload(slice, {voxels});
    return volume;
}

void QelVolumeTexture::Update(const QelSceneInput& scene, const QelTextureKey& key) {
    const bool isRemoved = key.fQuillmereID < 0;
    const int32_t id = isRemoved ? ~key.fQuillmereID : key.fQuillmereID;
    for (size_t slice = 0; slice < fSlices.size(); ++slice) {
        if (fSlices[slice].textureID != id || (key.name[0] && fSlices[slice].name != key.name))
            continue;
        if (isRemoved) {
            EraseSlice(slice);
            continue;
        }
        QelLogPrint("Updating slice %d using pixels from [%d, %s]\n", int(slice), id,
                    fSlices[slice].name.c_str());
        LoadSlice(scene, slice);
    }
}

void QelVolumeTexture::LoadSlice(const QelSceneInput& scene, size_t slice) {
    QelTextureKey key = {};
    key.fQuillmereID = fSlices[slice].textureID;
    fSlices[slice].name.copy(key.name, sizeof key.name - 1);
    QelTextureRequest request = RequestFor(key, scene.state);
    request.maxTexWidth = fSize.width;
    request.maxTexHeight = fSize.height;
    QelVolumeSlice voxels;
    if (const auto answer = QelCallGetTexture(request))
        voxels = QelMakeVolumeSlice(answer->textureBuffer, fSize.width, fSize.height, fChannels);
    if (!voxels.bytes.empty()) {
        fHasOpacity = fHasOpacity || (fChannels == 4 && voxels.HasClearPlaces());
        return Upload(slice, voxels);
    }
    QelLogPrint("Slice %d %s is failed to load, erasing the slice...\n", int(slice), key.name);
    EraseSlice(slice);
}

void QelVolumeTexture::EraseSlice(size_t slice) {
    Upload(slice,
           {std::vector<uint8_t>(size_t(fSize.width) * size_t(fSize.height) * size_t(fChannels))});
}

void QelVolumeTexture::Upload(size_t slice, const QelVolumeSlice& voxels) {
    // With fewer places than slices, several share one, and the last is seen. With more, the last
    // slice fills the rest: next to empty places the volume would end in the dark.
    const size_t places = size_t(fSize.depth);
    const size_t place = fSlices.size() > places ? slice * places / fSlices.size() : slice;
    const size_t end = slice + 1 == fSlices.size() ? places : place + 1;
    const GLenum type = voxels.bytesPerChannel == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_BYTE;
    const QelGLUploadGuard upload(GL_TEXTURE_3D, objectID());
    for (size_t filled = place; filled < end; ++filled)
        glTexSubImage3D(GL_TEXTURE_3D, 0, 0, 0, GLint(filled), fSize.width, fSize.height, 1,
                        FormatOf(fChannels), type, voxels.bytes.data());
}
