#pragma once

#include <gtest/gtest.h>

#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"

// A test that draws. The context is current while the test runs.
class GLTest : public testing::Test {
protected:
    GLTest() { QelGLLoadFunctions(); }

    QelGLOffscreenContext fContext;
};
