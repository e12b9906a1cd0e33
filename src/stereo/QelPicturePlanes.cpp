/*
 * Converts between pictures with interleaved channels and other layouts: separate planes, masks
 * with one channel, and rows with padding. Functions that return a picture copy into a new one, so
 * the source may go afterwards. Those that write to planes or rows trust the caller's memory to be
 * large enough for the whole picture.
 */
#include "stereo/QelPicturePlanes.h"

#include <cstring>

namespace {

// `stride` counts elements of the mask, not bytes. A null mask gives a null picture, which makes a
// clip invalid and so means no mask. `solid` is the full value of the fourth channel.
template <typename Channel>
QelSharedPicture MakeGrey(int width, int height, const Channel* mask, size_t stride,
                          Channel solid) {
    if (!mask) return nullptr;
    const auto picture = std::make_shared<QelViewPicture>(width, height, 8 * int(sizeof(Channel)));
    uint8_t* to = picture->pixels.data();
    for (int y = 0; y < height; ++y, mask += stride)
        for (int x = 0; x < width; ++x, to += picture->PixelBytes()) {
            const Channel pixel[] = {mask[x], mask[x], mask[x], solid};
            std::memcpy(to, pixel, sizeof pixel);
        }
    return picture;
}

} // namespace

// The planes lie one behind the other, so the buffer needs three times `height * rowBytes`. With 2
// rows of 4 bytes they start at 0, 8 and 16.
QelPlanes QelPlanes::Stacked(int width, int height, uint8_t* pixels, size_t rowBytes) {
    const size_t plane = size_t(height) * rowBytes;
    return {width,
            height,
            {pixels, rowBytes},
            {pixels + plane, rowBytes},
            {pixels + 2 * plane, rowBytes}};
}

// Three channels share one plane. Joining repeats its value in them; splitting writes them to the
// same byte, where the last one stays.
QelPlanes QelPlanes::Grey(int width, int height, uint8_t* pixels, size_t rowBytes) {
    const QelPlane plane = {pixels, rowBytes};
    return {width, height, plane, plane, plane};
}

QelSharedPicture QelJoinPlanes(const QelPlanes& planes) {
    const auto picture = std::make_shared<QelViewPicture>(planes.width, planes.height, 8);
    uint8_t* to = picture->pixels.data();
    for (int y = 0; y < planes.height; ++y)
        for (int x = 0; x < planes.width; ++x)
            for (const QelPlane& plane : {planes.red, planes.green, planes.blue, planes.alpha})
                *to++ = plane.pixels ? plane.pixels[size_t(y) * plane.rowBytes + size_t(x)] : 255;
    return picture;
}

void QelSplitIntoPlanes(const QelViewPicture& picture, const QelPlanes& planes) {
    // The picture must have 8 bits per channel, as one byte is taken for each. The size comes from
    // the picture, not from `planes`.
    const uint8_t* from = picture.pixels.data();
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            for (const QelPlane& plane : {planes.red, planes.green, planes.blue, planes.alpha}) {
                if (plane.pixels) plane.pixels[size_t(y) * plane.rowBytes + size_t(x)] = *from;
                // Moves on for a missing plane too; otherwise the channels after it would shift.
                ++from;
            }
}

QelSharedPicture QelMakeMaskPicture(int width, int height, const uint8_t* mask, size_t stride) {
    return MakeGrey<uint8_t>(width, height, mask, stride, 255);
}

// Takes 1 as the full value, where the masks of bytes have 255.
QelSharedPicture QelMakeMaskPicture(int width, int height, const float* mask, size_t stride) {
    return MakeGrey<float>(width, height, mask, stride, 1);
}

// `rowBytes` is the distance between source rows and may exceed the row itself; the padding isn't
// copied. It must not be smaller.
QelSharedPicture QelCopyFromRows(int width, int height, int bitsPerChannel, const void* pixels,
                                 size_t rowBytes) {
    const auto picture = std::make_shared<QelViewPicture>(width, height, bitsPerChannel);
    for (size_t y = 0; y < size_t(height); ++y)
        std::memcpy(picture->pixels.data() + y * picture->RowBytes(),
                    static_cast<const uint8_t*>(pixels) + y * rowBytes, picture->RowBytes());
    return picture;
}

// The reverse of QelCopyFromRows(). Padding between the target's rows keeps its old content.
void QelCopyToRows(const QelViewPicture& picture, void* pixels, size_t rowBytes) {
    for (size_t y = 0; y < size_t(picture.height); ++y)
        std::memcpy(static_cast<uint8_t*>(pixels) + y * rowBytes,
                    picture.pixels.data() + y * picture.RowBytes(), picture.RowBytes());
}
