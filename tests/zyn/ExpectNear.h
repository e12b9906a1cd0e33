#pragma once

#include <gtest/gtest.h>

#include "zyn/math/Vector.h"

inline void ExpectNear(const ZYN::float4& actual, const ZYN::float4& expected,
                       float tolerance = 1e-6f) {
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(actual[i], expected[i], tolerance) << "lane " << i;
}
