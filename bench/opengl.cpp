// Uploads of textures with the engine's checks, next to the driver's own call for the same pixels,
// in turns. The column "of_driver" is our time divided by the driver's; the goal is at most 1.1.
#include <GL/glew.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "Seconds.h"
#include "gl/context/QelGLOffscreenContext.h"
#include "gl/context/QelGLSupports.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/context/objects/QelGLUploads.h"

namespace {

void UploadTexture(benchmark::State& state) {
    const int side = static_cast<int>(state.range(0));
    const QelGLOffscreenContext context;
    QelGLLoadFunctions();
    const QelGLTexture2D texture(GL_RGBA8, side, side);
    glBindTexture(GL_TEXTURE_2D, texture.objectID());
    const std::vector<uint32_t> pixels(static_cast<size_t>(side) * side, 0xFF804020);

    // The fastest of each, since a busy machine slows some of them.
    double ours = 1, drivers = 1;
    for (auto _ : state) {
        ours = std::min(ours, Seconds([&] {
                            QelGLTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, side, side, 0, GL_BGRA,
                                            GL_UNSIGNED_BYTE, pixels.data());
                            glFinish();
                        }));
        drivers = std::min(drivers, Seconds([&] {
                               glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, side, side, 0, GL_BGRA,
                                            GL_UNSIGNED_BYTE, pixels.data());
                               glFinish();
                           }));
    }
    state.counters["of_driver"] = ours / drivers;
}
BENCHMARK(UploadTexture)->Arg(256)->Arg(1024)->Arg(2048)->Unit(benchmark::kMicrosecond);

} // namespace
