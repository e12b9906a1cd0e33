// The image textures that clients create, named after the channels of the pixels they deliver. Of
// two channels only the first is kept, and reads as grey.
#pragma once

#include "zyn/textures/Texture2D.h"

namespace ZYN {

class Texture2D1ub final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D1ub, Texture2D)

public:
    Texture2D1ub();
    void convertPixel(const void* pixel, float out[4]) const override;
};

class Texture2D2ub final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D2ub, Texture2D)

public:
    Texture2D2ub();
    void convertPixel(const void* pixel, float out[4]) const override;
};

class Texture2D4ub final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D4ub, Texture2D)

public:
    Texture2D4ub();
    void convertPixel(const void* pixel, float out[4]) const override;
};

class Texture2D1f final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D1f, Texture2D)

public:
    Texture2D1f();
    void convertPixel(const void* pixel, float out[4]) const override;
};

class Texture2D2f final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D2f, Texture2D)

public:
    Texture2D2f();
    void convertPixel(const void* pixel, float out[4]) const override;
};

class Texture2D4f final : public Texture2D {
    ZYN_ASSET_TYPE(Texture2D4f, Texture2D)

public:
    Texture2D4f();
    void convertPixel(const void* pixel, float out[4]) const override;
};

} // namespace ZYN
