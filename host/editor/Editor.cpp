/*
 * Sets up the record that host and engine share and passes jobs to the engine through its one
 * entry point. The record points to the editor's own pixels, scene pointer and allocation
 * functions, so they must live as long as the engine does. Send makes the call and reports the
 * answer, Ask turns anything but success into an exception, and SavePicture reads what a job left
 * in the draw buffer.
 */
#include "host/editor/Editor.h"

#include <cstdlib>
#include <stdexcept>

#include "host/images/PngFile.h"
#include "records/PluginParamBlock.h"
#include "records/QelPluginSelector.h"
#include "records/engine/AboutParamBlock.h"

namespace {

constexpr int kPixelBytes = 4;

// Either side frees blocks that the other has allocated.
void* Allocate(uint64_t byteCount) { return std::malloc(byteCount); }
void Free(void* block) { std::free(block); }

} // namespace

// Only a reference to the library is kept, so it must outlive the editor, whose destructor still
// calls into it.
Editor::Editor(const EngineLibrary& library, int width, int height)
    : fLibrary(library), fPixels(size_t(width) * height * kPixelBytes) {
    fRecord->data = &fScene;
    fRecord->allocateFunction = Allocate;
    fRecord->freeFunction = Free;

    QelDrawBuffer& buffer = fRecord->drawBuffer;
    buffer.pixels = fPixels.data();
    buffer.rowBytes = width * kPixelBytes;
    buffer.sceneSize = {height, width};
    buffer.tileRect = {0, 0, height, width};
    buffer.allTileRect = buffer.tileRect;
    buffer.bitsPerPixel = 8;
    // Indexed by red, green, blue and alpha, each entry is the byte's place in a pixel: red is
    // byte 2, blue byte 0.
    const uint16_t blueGreenRedAlpha[] = {2, 1, 0, 3};
    for (int channel = 0; channel < 4; channel++)
        buffer.channelPositions[channel] = blueGreenRedAlpha[channel];
}

Editor::~Editor() {
    // Without an engine in the record there is nothing to destroy. The tile block is freed after
    // this, when the engine no longer uses it.
    if (fRecord->enginePtr) Send(kSelectorDestroyEngine);
    Free(fRecord->renderState.zuzTileStats.tilesActivePtr); // made by the engine, kept by the host
}

std::optional<QelHostResult> Editor::Send(int selector) {
    void* window = nullptr;
    AboutParamBlock about{&window, this}; // the engine only asks whether there are services
    PluginParamBlock block{};
    block.renderRecord = fRecord.get();

    // Preset so that a call which leaves the result untouched can be told from success, which is
    // 0.
    constexpr int16_t kNoAnswer = 1;
    int16_t result = kNoAnswer;
    fLibrary.PluginMain(static_cast<int16_t>(selector),
                        selector == kSelectorAbout ? static_cast<void*>(&about) : &block,
                        &fDataSlot, &result);
    if (result == kNoAnswer) return std::nullopt;
    return static_cast<QelHostResult>(result);
}

void Editor::Ask(int selector) {
    const auto result = Send(selector);
    // An empty optional differs from every value, so a missing answer throws as well.
    if (result != kResultNoError)
        throw std::runtime_error("The engine answers selector " + std::to_string(selector) +
                                 " with " + std::to_string(result.value_or(kResultFailure)));
}

void Editor::SavePicture(const std::string& path) const {
    const QelDrawBuffer& buffer = fRecord->drawBuffer;
    const int width = buffer.tileRect.right - buffer.tileRect.left;
    const int height = buffer.tileRect.bottom - buffer.tileRect.top;
    // Filled in the order red, green, blue, alpha, by looking up each channel's place in the
    // pixel.
    std::vector<uint8_t> picture;
    for (int row = 0; row < height; row++)
        for (int column = 0; column < width; column++)
            for (uint16_t position : buffer.channelPositions)
                picture.push_back(buffer.pixels[ptrdiff_t(row) * buffer.rowBytes +
                                                column * kPixelBytes + position]);
    WritePng(path, width, height, kPixelBytes, picture.data(), size_t(width) * kPixelBytes);
}
