// Which one of several views a picture shows. The host, the cameras and the backgrounds each count
// views in their own way; here the rightmost is 0.
#pragma once

constexpr int kAlioscopyViews = 8; // an Alioscopy screen sends its colours in eight directions

struct QelViewNumber {
    int index = 0;
    int count = 1;

    // As QelRenderSettings::stereoViewIndex has it: 1 is the rightmost, and 0 none of them.
    static constexpr QelViewNumber FromHost(int number, int count) { return {number - 1, count}; }
    static constexpr QelViewNumber FromLeft(int place, int count) {
        return {count - 1 - place, count};
    }
    constexpr int PlaceFromLeft() const { return count - 1 - index; } // the leftmost is 0

    constexpr bool Exists() const { return index >= 0 && index < count; }

    // Where the eye stands: 1 is the rightmost, -1 the leftmost.
    constexpr float EyePosition() const {
        return count > 1 ? 1 - 2 * (static_cast<float>(index) / static_cast<float>(count - 1)) : 0;
    }
};
