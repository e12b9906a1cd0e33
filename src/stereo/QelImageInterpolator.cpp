/*
 * Turns the host's pictures into in-between views and keeps them by level and bit depth. Pixel and
 * texture requests take the same path: the sequence of source pictures is loaded or found again,
 * then searched for the position, and a new picture is made only when none is close enough.
 * Textures are added later, on the first request that has a GL context. Without a context,
 * textures no longer wanted are queued and deleted afterwards. SetHost() must have supplied a
 * state before anything can be loaded.
 */
#include "stereo/QelImageInterpolator.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "platform/gl/QelGLBinding.h"
#include "scene/material/QelTextureKeys.h"

namespace {

// Positions closer than this count as one. It is a little less than 1/1024, so neighbouring steps
// of 1/1024 still get pictures of their own.
constexpr float kSamePosition = 1 / 1025.0f;

// Order and number matter: the form of std::equal with both ends finds lists of different length
// unequal instead of reading past the shorter one.
bool AreSame(std::span<const QelTextureKey> a, std::span<const QelTextureKey> b) {
    return std::equal(
        a.begin(), a.end(), b.begin(), b.end(),
        [](const QelTextureKey& x, const QelTextureKey& y) { return QelTextureKeyEquals(x, y); });
}

// With the bottom row first, as the host's images are. kQelGLNoObject when the card has no room.
uint32_t MakeTexture(const QelViewPicture& picture) {
    // Rows are appended from the last to the first, because glTexImage2D takes the first row in
    // memory as the bottom of the texture.
    std::vector<uint8_t> pixels;
    pixels.reserve(picture.pixels.size());
    for (auto row = picture.pixels.end(); row != picture.pixels.begin();) {
        row -= ptrdiff_t(picture.RowBytes());
        pixels.insert(pixels.end(), row, row + ptrdiff_t(picture.RowBytes()));
    }
    QelGLErrorCheckpoint();
    GLuint texture = kQelGLNoObject;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    // Only level 0 is uploaded. The default minifying filter of OpenGL expects mipmaps, and
    // without them the texture would be incomplete.
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, picture.width, picture.height, 0, GL_BGRA,
                 GL_UNSIGNED_BYTE, pixels.data());
    glBindTexture(GL_TEXTURE_2D, 0);
    // A lack of memory shows up here alone, since glTexImage2D returns nothing. The name is then
    // deleted, so a failed try leaves no texture behind.
    if (glGetError() == GL_NO_ERROR) return texture;
    QelLogPrint("ERROR!!!!!! initializing GL_RGBA8 textures \n");
    glDeleteTextures(1, &texture);
    return kQelGLNoObject;
}

} // namespace

// Keeps the pointer, not a copy, so the state must live until the next call. Null keeps what has
// been made, but Load() then refuses until a state is set again.
void QelImageInterpolator::SetHost(const QelRenderState* state) {
    fState = state;
    if (!state) return;
    const float trim = state->currentRenderSettings.stereoParameter;
    if (uint32_t(state->backgroundMode) != fBackgroundMode ||
        int32_t(state->backgroundImageCount) != fBackgroundImageCount ||
        std::fabs(trim - fTrimPercent) > 1e-5f)
        SourceImagesChanged();
    fBackgroundMode = uint32_t(state->backgroundMode);
    fBackgroundImageCount = int32_t(state->backgroundImageCount);
    fTrimPercent = trim;
}

// Holds one sequence for each pair of level and depth; other keys replace the one before. At least
// two sources are needed, as Make() works between neighbours. The pointer stays good while other
// sizes are added, because map nodes don't move.
QelImageInterpolator::Sequence* QelImageInterpolator::Load(std::span<const QelTextureKey> sources,
                                                           int level, int bits) {
    if (!fState || sources.size() < 2) return nullptr;
    if (!QEL_ASSERT(level >= 0 && level < kLevels, "Bad LOD level!", level)) return nullptr;
    if (bits != 8 && bits != 32) return nullptr;
    const auto known = fSequences.find({level, bits});
    if (known != fSequences.end() && AreSame(known->second.keys, sources)) return &known->second;

    const std::vector<QelTextureKey> keys(sources.begin(), sources.end());
    // Loaded before the old sequence is touched: when this fails, the old pictures and their
    // textures are still complete.
    auto pictures = QelLoadViewPictures(keys, *fState, bits, level);
    if (!pictures) return nullptr;
    // The assignment below drops the old entries, and with them the last record of their texture
    // names, so these must be queued first.
    if (known != fSequences.end())
        for (const Between& between : known->second.made)
            if (between.texture != kQelGLNoObject) fStaleTextures.push_back(between.texture);
    Sequence& sequence = fSequences[{level, bits}];
    sequence = {keys, *std::move(pictures), {}, {}};
    return &sequence;
}

// Spreads the positions 0 to 1 evenly over the pictures. With five pictures, 0.3 gives place 1.2:
// the pair of pictures 1 and 2 at time 0.2.
QelSharedPicture QelImageInterpolator::Make(Sequence& sequence, float position) {
    const std::vector<QelSharedPicture>& pictures = sequence.pictures;
    const float place = position * float(pictures.size() - 1);
    const size_t nearest = size_t(std::lround(place));
    // The tolerance is scaled to places, so it equals kSamePosition in positions. A hit shares the
    // host's picture without any estimate. Position 1 always ends here, which keeps `left + 1`
    // below within the list.
    if (std::fabs(place - float(nearest)) < kSamePosition * float(pictures.size() - 1))
        return pictures[nearest];

    const size_t left = size_t(place);
    const QelMotionClip views = {pictures[left], pictures[left + 1]};
    // try_emplace() builds a solver, and so estimates the motion, only if this pair has none yet.
    // Further positions between the same two pictures reuse it.
    return sequence.solvers.try_emplace(left, views).first->second.Interpolate(place - float(left));
}

QelImageInterpolator::Between* QelImageInterpolator::Find(std::span<const QelTextureKey> sources,
                                                          float position, int level, int bits) {
    // If Make() throws, the loaded sequence stays without a new entry, and the next call tries
    // that position again.
    try {
        return FindOrMake(sources, position, level, bits);
    } catch (...) { // also what the host's functions throw
        QelAssertFailed(QEL_SOURCE_POSITION, "[ false ]", "Texture loading threw!");
        return nullptr;
    }
}

// The result points into `made`, so the next new position in the same sequence may invalidate it.
// Use it before asking for another.
QelImageInterpolator::Between* QelImageInterpolator::FindOrMake(
    std::span<const QelTextureKey> sources, float position, int level, int bits) {
    // Written as a negated range so that NaN is refused too.
    if (!(position >= 0 && position <= 1)) return nullptr;
    Sequence* const sequence = Load(sources, level, bits);
    if (!sequence) return nullptr;
    // Takes the first entry that is close enough, not the closest. After 0.5 was made, 0.5004 gets
    // the same picture.
    for (Between& between : sequence->made)
        if (std::fabs(between.position - position) < kSamePosition) return &between;
    QelSharedPicture picture = Make(*sequence, position);
    QelLogPrint("Interpolation cache size: %d images!\n", int(sequence->made.size()) + 1);
    return &sequence->made.emplace_back(position, std::move(picture), kQelGLNoObject);
}

std::optional<QelGLInBetweenImage> QelImageInterpolator::GetImage(
    std::span<const QelTextureKey> sources, float position, int level) {
    if (!QelGLGetCurrentBinding()) return std::nullopt;
    // A context is certain here, so textures queued by calls without one can go now.
    DeleteStaleTextures();
    Between* const between = Find(sources, position, level, 8);
    if (!between) return std::nullopt;
    // The picture may come from GetPixels() or from an upload that failed. Either way only the
    // upload is left to do, and after a failure the entry stays for another try.
    if (between->texture == kQelGLNoObject) {
        between->texture = MakeTexture(*between->picture);
        if (between->texture == kQelGLNoObject) return std::nullopt;
        QelLogPrint(
            "Image interpolated, pushed to GPU and interpolation results cache! Size is %d %d\n",
            between->picture->width, between->picture->height);
    }
    return QelGLInBetweenImage{between->texture, between->picture->width, between->picture->height};
}

std::optional<QelGLInBetweenImage> QelImageInterpolator::GetBlend(
    std::span<const QelTextureKey> sources, float position, int level) {
    if (sources.size() != 2 || !(position >= 0 && position <= 1)) return std::nullopt;
    // With two sources, positions 0 and 1 are the host's own pictures, so no motion is estimated
    // for a fade.
    const auto left = GetImage(sources, 0, level), right = GetImage(sources, 1, level);
    if (!left || !right) return std::nullopt;
    // The blend is kept from call to call and rebuilt when the size changes. `fState` can't be
    // null here, as GetImage() finds nothing without it.
    if (!fBlend || fBlend->width() != left->width || fBlend->height() != left->height)
        fBlend = QelViewBlend::Make(fState->shaderProviderFunction, left->width, left->height);
    if (!fBlend) return std::nullopt;
    return QelGLInBetweenImage{fBlend->Draw(left->texture, right->texture, position), left->width,
                               left->height};
}

bool QelImageInterpolator::GetPixels(const QelInterpolatedTextureKey& key, QelDrawBuffer* buffer) {
    const Between* const between =
        Find(key.sources, key.position, key.levelOfDetail, buffer->bitsPerPixel);
    if (!between) return false;
    const QelViewPicture& picture = *between->picture;
    if (!QEL_ASSERT(buffer->sceneSize.height == picture.height,
                    "The interpolated image and its source differ in size")) {
        QelLogPrint("Error: wrong LOD?!\n");
        return false;
    }
    const QelRect& tile = buffer->tileRect;
    // Worked out in 64 bits, since the difference of two 32-bit edges may not fit in 32. The limit
    // on the width keeps `rowBytes` within int32_t: at 4 bytes a pixel, up to 536870911 pixels.
    const int64_t width = int64_t(tile.right) - tile.left, height = int64_t(tile.bottom) - tile.top;
    if (width < 1 || height < 1 || width > INT32_MAX / int64_t(picture.PixelBytes())) return false;

    // Tiles may reach beyond the picture, whose edge goes on there.
    const size_t pixelBytes = picture.PixelBytes();
    fTile.resize(size_t(width * height) * pixelBytes);
    uint8_t* to = fTile.data();
    for (int64_t y = tile.top; y < tile.bottom; ++y) {
        const int64_t row = std::clamp<int64_t>(y, 0, picture.height - 1);
        const uint8_t* const from = picture.pixels.data() + size_t(row) * picture.RowBytes();
        for (int64_t x = tile.left; x < tile.right; ++x, to += pixelBytes) {
            // For a tile from -2 to 3, the columns read are 0, 0, 0, 1, 2.
            const int64_t column = std::clamp<int64_t>(x, 0, picture.width - 1);
            std::memcpy(to, from + size_t(column) * pixelBytes, pixelBytes);
        }
    }
    // The buffer only borrows this memory; `fTile` keeps it and is overwritten by the next tile.
    buffer->pixels = fTile.data();
    buffer->rowBytes = int32_t(width * int64_t(pixelBytes));
    return true;
}

// Needs no context, as textures are merely queued. `fTile` is left alone, so pixels already handed
// out stay readable.
void QelImageInterpolator::SourceImagesChanged() {
    if (!fSequences.empty())
        QelLogPrint("INTERPOLATOR: Smashing everything, deleting all the allocated memory\n");
    for (const auto& [size, sequence] : fSequences)
        for (const Between& between : sequence.made)
            if (between.texture != kQelGLNoObject) fStaleTextures.push_back(between.texture);
    fSequences.clear();
}

// The order counts: the first call moves all texture names to the queue, the second empties it. A
// context must be current. Later requests load everything anew.
void QelImageInterpolator::ReleaseGLResources() {
    SourceImagesChanged();
    DeleteStaleTextures();
    fBlend.reset();
}

void QelImageInterpolator::DeleteStaleTextures() {
    QelGLDeleteTextures(int(fStaleTextures.size()), fStaleTextures.data());
    // Names must not stay in the list: OpenGL may give a deleted name to a new texture, which the
    // next call would then delete.
    fStaleTextures.clear();
}
