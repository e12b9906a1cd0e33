// The images of the controls. The engine has neither icons nor fonts: the host draws both, and is
// asked for each once. A context must be current for all of this.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "gl/textures/QelTextureLevels.h"
#include "records/QelHostFunctions.h"

struct QelControlImage {
    uint32_t texture;
    int width, height; // pixels
    bool mipmapped;    // for what is shown smaller than it is

    int64_t GPUBytes() const { return int64_t{width} * height * (mipmapped ? 8 : 4); } // about
};

class QelPNGResourceManager {
public:
    explicit QelPNGResourceManager(QelShaderProviderCallback loader) : fLoader(loader) {}
    ~QelPNGResourceManager() { ReleaseAll(); }
    QelPNGResourceManager(const QelPNGResourceManager&) = delete;
    QelPNGResourceManager& operator=(const QelPNGResourceManager&) = delete;

    // An icon's file name, or a localisation key, which asks for its text. None when the host has
    // no such image; the next call asks again.
    std::optional<QelControlImage> GetResource(const std::string& name, float deviceScale);
    void Remove(const std::string& name, float deviceScale);
    void ReleaseAll();
    // What all of them take of the card's memory.
    int64_t GPUBytes() const;

private:
    struct Resource {
        std::string name;
        float deviceScale;
        QelControlImage image;
    };
    std::vector<Resource>::iterator Find(const std::string& name, float deviceScale);

    QelShaderProviderCallback fLoader;
    std::vector<Resource> fResources;
    QelTextureLevels fLevels;
};
