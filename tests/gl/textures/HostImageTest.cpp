#include "gl/textures/QelHostImage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

// The host reuses its memory for the next image.
TEST(HostImage, SurvivesTheHostsMemoryWhenItIsPreserved) {
    std::vector<uint8_t> host = {1, 2, 3, 4, 0, 0, 0, 0, 5, 6, 7, 8, 0, 0, 0, 0};
    QelDrawBuffer buffer = {};
    buffer.pixels = host.data();
    buffer.rowBytes = -8;
    buffer.sceneSize = {2, 2};
    buffer.tileRect = {0, 0, 2, 2};
    buffer.bitsPerPixel = 8;
    std::optional<QelHostImage> image = QelReadHostImage(buffer);
    ASSERT_TRUE(image);
    QelPreservePixels(&*image);
    const std::vector<uint8_t> before = host;
    std::ranges::fill(host, uint8_t(99));
    EXPECT_TRUE(std::equal(before.begin(), before.end(), image->pixels));
}
