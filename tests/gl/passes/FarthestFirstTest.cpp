#include "gl/passes/transparency/QelFarthestFirst.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

TEST(FarthestFirst, KeepsTheOrderOfEqualDepths) {
    const float depths[] = {2, 5, 2, 9, 5, 2};
    EXPECT_EQ(QelFarthestFirst(depths), (std::vector<uint32_t>{3, 1, 4, 0, 2, 5}));
    EXPECT_EQ(QelFarthestFirst(std::vector<float>(3, 7.0f)), (std::vector<uint32_t>{0, 1, 2}));
    EXPECT_TRUE(QelFarthestFirst({}).empty());
}

TEST(FarthestFirst, HasAPlaceForEveryDepth) {
    const float none = std::numeric_limits<float>::quiet_NaN();
    const float infinite = std::numeric_limits<float>::infinity();
    const float depths[] = {none, 1, infinite, 3, -infinite};
    std::vector<uint32_t> order = QelFarthestFirst(depths);
    std::ranges::sort(order);
    EXPECT_EQ(order, (std::vector<uint32_t>{0, 1, 2, 3, 4}));
}
