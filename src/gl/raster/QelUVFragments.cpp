#include "gl/raster/QelUVFragments.h"

#include <algorithm>
#include <cmath>

#include "gl/raster/QelSimpleRasterizer.h"

namespace {

// Maps -1 to 0 and 1 to 254, so that the flat normal is (127, 127, 254) with and without OpenGL.
constexpr float kNormalToColor = 0.49803921f;

float4 Normalized(const float4& v) {
    const float length = std::sqrt(Dot3(v, v));
    return length > 1e-3f ? v * (1 / length) : float4(0, 0, 0, 0);
}

// A texture read through its matrix, on the scale of 0 to 1.
float4 Read(const QelSimpleTextureSampler& texture, const QelMatrix& m, const float4& place,
            float du = 0, float dv = 0) {
    const float u = m[0] * place.x + m[4] * place.y + m[12] + du;
    const float v = m[1] * place.x + m[5] * place.y + m[13] + dv;
    return texture.Sample(u, v) * (1 / 255.0f);
}

} // namespace

QelSimpleTextureSampler::QelSimpleTextureSampler(const QelDrawBuffer& image) {
    const int64_t width = int64_t(image.tileRect.right) - image.tileRect.left;
    const int64_t height = int64_t(image.tileRect.bottom) - image.tileRect.top;
    if (!image.pixels || width <= 0 || height <= 0) return;
    fPixels = image.pixels;
    fWidth = int(width);
    fHeight = int(height);
    fRowBytes = width * 4;
}

float4 QelSimpleTextureSampler::Sample(float u, float v) const {
    const float4 opaqueBlack(0, 0, 0, 1);
    if (!fPixels) return opaqueBlack;
    // The texture repeats.
    if (u < 0 || u > 1) u -= std::floor(u);
    if (v < 0 || v > 1) v -= std::floor(v);
    const float x = float(fWidth) * u - 0.5f, y = float(fHeight) * v - 0.5f;
    if (!std::isfinite(x) || !std::isfinite(y)) return opaqueBlack;
    const int column = int(std::clamp(std::floor(x), 0.0f, float(fWidth - 1)));
    const int row = int(std::clamp(std::floor(y), 0.0f, float(fHeight - 1)));
    const float right = std::clamp(x - float(column), 0.0f, 1.0f);
    const float below = std::clamp(y - float(row), 0.0f, 1.0f);

    const uint8_t* texel = fPixels + row * fRowBytes + column * 4;
    const int next = column + 1 < fWidth ? 4 : 0;
    const int64_t nextRow = row + 1 < fHeight ? fRowBytes : 0;
    const auto load = [](const uint8_t* t) {
        return float4(float(t[2]), float(t[1]), float(t[0]), float(t[3]));
    };
    const float4 above = load(texel) + (load(texel + next) - load(texel)) * right;
    texel += nextRow;
    const float4 under = load(texel) + (load(texel + next) - load(texel)) * right;
    const float4 color = above + (under - above) * below;
    return above.w == 0 && texel[3] == 0 && texel[next + 3] == 0 ? opaqueBlack : color;
}

uint32_t QelUVUnlitTexture::Shade(const float4& place) const {
    const float4 texel = texture.Sample(place.x, place.y);
    const float alpha = texel.w / 255;
    float4 color = baseColor * alpha;
    if (!asOpacity) color = baseColor * (1 - alpha) + texel * alpha;
    color.w = 255;
    return QelPackColor(color);
}

uint32_t QelUVNormalMap::Shade(const float4& place, const float4& tangent,
                               const float4& binormal) const {
    float4 normal(0, 0, 1, 0);
    if (usesNormalMap) {
        const float4 texel = Read(normalMap, normalMatrix, place);
        const float4 stored = (texel - float4(0.5f)) * 2.0f;
        normal = Normalized(normal + (stored - normal) * texel.w);
    }
    const auto height = [&](float du, float dv) {
        return Read(bumpMap, bumpMatrix, place, du, dv).x;
    };
    const float steepness = 2 * strength * Read(bumpMap, bumpMatrix, place).w;
    normal.x -= (height(stepU, 0) - height(-stepU, 0)) * steepness;
    normal.y -= (height(0, stepV) - height(0, -stepV)) * steepness;

    const float4 up(0, 0, normal.z, 0);
    const float4 turned = Normalized(tangent * normal.x + binormal * normal.y + up);
    float4 color = (turned + float4(1.0f)) * (kNormalToColor * 255);
    color.w = 255;
    return QelPackColor(color);
}
