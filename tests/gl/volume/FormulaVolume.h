// A host that serves the slices of a volume from a formula.
#pragma once

#include <cstdlib>
#include <functional>
#include <vector>

#include "math/float4.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "tests/scene/HostDisplayList.h"

class FormulaVolume {
public:
    // Red, green, blue and alpha from 0 to 1 at a place from -1 to 1. Rows run upwards along y,
    // slices along z.
    using Formula = std::function<float4(const float4& place)>;

    FormulaVolume(int width, int height, int depth, int channels, Formula formula)
        : fWidth(width), fHeight(height), fDepth(depth), fChannels(channels), fFormula(formula) {}

    // A mesh in the box from -1 to 1 with one face for each slice.
    QelDLNode* AddTo(HostDisplayList* list, QelRenderState* state) {
        QelDLNode* node = list->AddMesh(list->Root(), fDepth);
        QelMesh& mesh = *node->mesh;
        mesh.isVolume = 1;
        mesh.untransformedBBox = mesh.bbox = {-1, 1, 0, -1, 1, 0, -1, 1, 0};
        for (int slice = 0; slice < fDepth; ++slice) {
            QelTextureMatProp& map = list->AddMaterial('a')->maps[QelDiffuseMap];
            map.map[0] = 'v';
            map.textureID = slice;
            mesh.face[slice].materialID = slice;
        }
        state->appData = this;
        state->getTextureSizeFunction = GetSize;
        state->getTextureFunction = GetPixels;
        return node;
    }

    int requests = 0;

private:
    static int16_t GetSize(const QelTextureKey*, QelDrawBuffer* buffer, void* data) {
        const auto& volume = *static_cast<FormulaVolume*>(data);
        buffer->sceneSize = {volume.fHeight, volume.fWidth};
        buffer->bitsPerPixel = 8;
        buffer->rowBytes = volume.fWidth * volume.fChannels;
        return 0;
    }

    static int16_t GetPixels(const QelTextureKey* key, QelDrawBuffer* buffer, void* data) {
        return static_cast<FormulaVolume*>(data)->Draw(key->fQuillmereID, buffer);
    }

    int16_t Draw(int slice, QelDrawBuffer* buffer) {
        ++requests;
        const int width = buffer->sceneSize.width, height = buffer->sceneSize.height;
        const int channels = std::abs(buffer->rowBytes) / width;
        fPixels.resize(size_t(width) * height * channels);
        const auto place = [](int i, int count) { return 2 * (i + 0.5f) / count - 1; };
        uint8_t* pixel = fPixels.data();
        for (int row = 0; row < height; ++row)
            for (int x = 0; x < width; ++x, pixel += channels) {
                const int y = buffer->rowBytes < 0 ? row : height - 1 - row;
                const float4 color =
                    fFormula({place(x, width), place(y, height), place(slice, fDepth), 1});
                for (int i = 0; i < channels; ++i)
                    pixel[channels == 1 ? 0 : buffer->channelPositions[i]] =
                        uint8_t(color[i] * 255 + 0.5f);
            }
        buffer->pixels = fPixels.data();
        return 0;
    }

    const int fWidth, fHeight, fDepth, fChannels;
    const Formula fFormula;
    std::vector<uint8_t> fPixels;
};
