// The textures of a layer, as the engine asks for them.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "host/images/ImageFile.h"
#include "records/QelRenderState.h"

class TextureShelf {
public:
    // The texture id of an image file; -1 when it can't be read.
    int Add(const std::string& path);
    int Add(Image image);

    // Writes the texture functions into the state.
    void Serve(QelRenderState* state);

    // White if there is no such texture.
    QelVector3 MeanColor(int id);

private:
    using Size = std::pair<int, int>;
    struct Texture {
        Image image;
        std::map<Size, Image> resized; // width and height
    };

    const Image* Find(int id, const QelImageSize& size);

    // The engine calls these from several threads at once.
    static int16_t GetSize(const QelTextureKey* key, QelDrawBuffer* buffer, void* shelf);
    static int16_t GetPixels(const QelTextureKey* key, QelDrawBuffer* buffer, void* shelf);

    std::mutex fLock; // of the resized images
    std::deque<Texture> fTextures;
};
