#pragma once

#include <gtest/gtest.h>

#include <string>

#include "zyn/math/Vector.h"

inline void ExpectNear(const ZYN::float4& actual, const ZYN::float4& expected,
                       float tolerance = 1e-6f, const std::string& what = "") {
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(actual[i], expected[i], tolerance) << what << " lane " << i;
}

// The same for colours, which have been through textures and several estimates.
inline void ExpectColor(const ZYN::float4& actual, const ZYN::float4& expected,
                        const std::string& what = "") {
    ExpectNear(actual, expected, 1e-5f, what);
}
