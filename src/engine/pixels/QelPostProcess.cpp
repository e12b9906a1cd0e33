#include "engine/pixels/QelPostProcess.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <array>

#include "base/QelLog.h"
#include "records/engine/QelPostProcessing.h"

namespace {

constexpr int kAlpha = 3, kPixelBytes = 4, kOpaque = 255;

// By alpha: what a colour is multiplied with to divide it by the opacity.
constexpr std::array<float, 256> kReciprocals = [] {
    std::array<float, 256> reciprocals = {1};
    for (int alpha = 1; alpha <= kOpaque; alpha++)
        reciprocals[size_t(alpha)] = 255.0f / float(alpha);
    return reciprocals;
}();

template <bool kInvert, bool kDivide>
void ProcessRow(uint8_t* pixel, int width) {
    for (const uint8_t* end = pixel + kPixelBytes * width; pixel != end; pixel += kPixelBytes) {
        if (kInvert) pixel[kAlpha] = uint8_t(kOpaque - pixel[kAlpha]);
        if (!kDivide || pixel[kAlpha] == 0 || pixel[kAlpha] == kOpaque) continue;
        // What shines without covering, as glass does, would lose its colour.
        const uint8_t alpha = pixel[kAlpha] =
            std::max({pixel[0], pixel[1], pixel[2], pixel[kAlpha]});
        for (int channel = 0; channel < kAlpha; channel++)
            pixel[channel] = uint8_t(float(pixel[channel]) * kReciprocals[alpha]);
    }
}

auto ChooseProcess(uint32_t flags) {
    const bool divide = flags & kQelPostProcessDivideByAlpha;
    if (flags & kQelPostProcessInvertAlpha)
        return divide ? ProcessRow<true, true> : ProcessRow<true, false>;
    return divide ? ProcessRow<false, true> : ProcessRow<false, false>;
}

} // namespace

void QelPostProcessReadBackBuffer(int width, int rows, int rowBytes, uint8_t* pixels,
                                  uint32_t flags) {
    QelLogPrint(">>> Post-processing read-back memory buffer...\n");
    if (flags & kQelPostProcessInvertAlpha) QelLogPrint("- QEL_POSTPROCESS_INVERT_ALPHA\n");
    if (flags & kQelPostProcessDivideByAlpha) QelLogPrint("- QEL_POSTPROCESS_DIVIDE_BY_ALPHA\n");
    constexpr uint32_t kWork = kQelPostProcessInvertAlpha | kQelPostProcessDivideByAlpha;
    if (!(flags & kWork) || !pixels) {
        QelLogPrint(">>> Nothing to process...\n");
        return;
    }
    // The same rows go to the same threads from frame to frame.
    static tbb::affinity_partitioner partitioner;
    const auto process = ChooseProcess(flags);
    tbb::parallel_for(
        tbb::blocked_range<int>(0, rows),
        [&](const tbb::blocked_range<int>& range) {
            for (int row = range.begin(); row != range.end(); row++)
                process(pixels + ptrdiff_t(row) * rowBytes, width);
        },
        partitioner);
    QelLogPrint(">>> Postprocessing complete!.\n");
}

void QelPostProcessPixel(uint8_t* pixel, uint32_t flags) { ChooseProcess(flags)(pixel, 1); }
