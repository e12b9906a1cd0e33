// A picture to draw shader tests on.
#pragma once

#include <GL/glew.h>

#include <cmath>
#include <vector>

#include "host/images/PngFile.h"
#include "math/matrix/QelSSEMatrix.h"
#include "tests/gl/SurfacelessContext.h"

class Canvas {
public:
    explicit Canvas(int size = 256) : fSize(size) {
        MakeContextWithoutSurface();
        glewInit(); // complains about the missing X display, and loads everything all the same
        glGenFramebuffers(1, &fFramebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, fFramebuffer);
        glGenRenderbuffers(2, fBuffers);
        Attach(fBuffers[0], GL_RGBA8, GL_COLOR_ATTACHMENT0);
        Attach(fBuffers[1], GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT);
        glViewport(0, 0, size, size);
        glEnable(GL_DEPTH_TEST);
        Clear();
    }

    ~Canvas() {
        glDeleteFramebuffers(1, &fFramebuffer);
        glDeleteRenderbuffers(2, fBuffers);
    }

    void Clear() { glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT); }

    // x to the right and y upwards, both 0 to 1; values 0 to 1.
    float4 At(float x, float y) const {
        const int edge = fSize - 1;
        uint8_t rgba[4];
        glReadPixels(static_cast<int>(x * edge), static_cast<int>(y * edge), 1, 1, GL_RGBA,
                     GL_UNSIGNED_BYTE, rgba);
        return float4(rgba[0], rgba[1], rgba[2], rgba[3]) * (1 / 255.0f);
    }

    void Save(const char* path) const {
        const size_t row = size_t(fSize) * 4;
        std::vector<uint8_t> pixels(row * fSize), upright;
        glReadPixels(0, 0, fSize, fSize, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        for (int y = fSize - 1; y >= 0; --y)
            upright.insert(upright.end(), &pixels[y * row], &pixels[y * row] + row);
        WritePng(path, fSize, fSize, 4, upright.data(), row);
    }

    // The corners of the picture, with texture coordinates from 0 to 1.
    static void DrawSquare() {
        glBegin(GL_QUADS);
        const float corners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        for (const auto& [u, v] : corners) {
            glTexCoord2f(u, v);
            glVertex3f(2 * u - 1, 2 * v - 1, 0);
        }
        glEnd();
    }

    // A unit sphere around the origin, with everything that a surface program reads.
    static void DrawSphere(int steps = 64) {
        for (int row = 0; row < steps; ++row) {
            glBegin(GL_TRIANGLE_STRIP);
            for (int column = 0; column <= 2 * steps; ++column)
                for (int end : {0, 1})
                    SpherePoint(float(column) / (2 * steps), float(row + end) / steps);
            glEnd();
        }
    }

private:
    static void SpherePoint(float u, float v) {
        const float around = u * 2 * float(M_PI), down = v * float(M_PI);
        const float x = std::sin(down) * std::sin(around), y = std::cos(down),
                    z = std::sin(down) * std::cos(around);
        glNormal3f(x, y, z);
        glMultiTexCoord2f(GL_TEXTURE0, u, v);
        glMultiTexCoord3f(GL_TEXTURE2, std::cos(around), 0, -std::sin(around));
        glMultiTexCoord3f(GL_TEXTURE3, std::cos(down) * std::sin(around), -std::sin(down),
                          std::cos(down) * std::cos(around));
        glVertex3f(x, y, z);
    }

    void Attach(uint32_t buffer, GLenum format, GLenum place) const {
        glBindRenderbuffer(GL_RENDERBUFFER, buffer);
        glRenderbufferStorage(GL_RENDERBUFFER, format, fSize, fSize);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, buffer);
    }

    const int fSize;
    uint32_t fFramebuffer = 0;
    uint32_t fBuffers[2] = {};
};
