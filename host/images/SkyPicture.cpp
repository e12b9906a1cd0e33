/*
 * Computes a sky panorama pixel by pixel from a formula, without any file. The height in the
 * picture chooses between meadow, hills and sky, and the sun is blended over the sky.
 */
#include "host/images/SkyPicture.h"

#include <algorithm>
#include <cmath>

#include "records/QelTypes.h"

namespace {

constexpr float kPi = 3.14159265f;

// 0 gives `a` and 1 gives `b`; `t` isn't clamped.
QelVector3 Mix(const QelVector3& a, const QelVector3& b, float t) {
    return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t, a.z + (b.z - a.z) * t};
}

// `u` runs once around, `v` from top to bottom.
QelVector3 ColorAt(float u, float v) {
    constexpr QelVector3 kZenith = {0.2f, 0.38f, 0.72f}, kHaze = {0.86f, 0.89f, 0.92f};
    constexpr QelVector3 kHills = {0.36f, 0.45f, 0.42f}, kMeadow = {0.42f, 0.44f, 0.27f};
    constexpr QelVector3 kSun = {1, 0.97f, 0.85f};
    constexpr float kSunU = 0.62f, kSunV = 0.3f, kSunSize = 0.03f;
    const float turn = 2 * kPi * u;
    // Whole numbers of waves per turn make the outline meet itself where the picture wraps. It
    // stays between 0.45 and 0.49, so the division by 0.5 - hills is never by zero.
    const float hills = 0.47f - 0.012f * std::sin(3 * turn) - 0.008f * std::sin(7 * turn + 1);
    if (v > 0.5f) return Mix(kMeadow, Mix(kMeadow, {0, 0, 0}, 0.5f), 2 * v - 1);
    if (v > hills) return Mix(kHills, kMeadow, (v - hills) / (0.5f - hills));
    const float fromSun = std::hypot((u - kSunU) * 2 * std::sin(kPi * kSunV), v - kSunV);
    // Full sun up to 0.03 from its centre, fading to none at 0.06.
    return Mix(Mix(kZenith, kHaze, v / 0.5f), kSun, std::clamp(2 - fromSun / kSunSize, 0.f, 1.f));
}

} // namespace

Image PaintSky(int width, int height) {
    Image sky{width, height, {}};
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const QelVector3 color =
                ColorAt((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height));
            const auto byte = [](float value) { return uint8_t(value * 255 + 0.5f); };
            sky.pixels.push_back({byte(color.x), byte(color.y), byte(color.z), 255});
        }
    return sky;
}
