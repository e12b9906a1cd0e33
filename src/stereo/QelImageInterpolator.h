// Makes in-between views of a scene from the pictures that the host has: backgrounds for lens
// sheets and other pictures with many views.
//
// How the pixels move between two neighbouring pictures is estimated once; each position then costs
// the warp only. Everything is kept until the host's pictures change.
#pragma once

#include <map>

#include "gl/QelGLSupplementalRenderer.h"
#include "gl/cache/QelGLInBetweenImages.h"
#include "stereo/QelInBetweenPixels.h"
#include "stereo/QelMotionSolver.h"
#include "stereo/QelViewBlend.h"
#include "stereo/QelViewPictures.h"

class QelImageInterpolator final : public QelInBetweenPixels,
                                   public QelGLInBetweenImages,
                                   public QelGLSupplementalRenderer {
public:
    static constexpr int kLevels = 12;

    // Before each frame. Forgets the pictures when the background is another one.
    void SetHost(const QelRenderState* state);

    // Both can be called without a context. GetImage() then finds nothing.
    bool GetPixels(const QelInterpolatedTextureKey& key, QelDrawBuffer* buffer) override;
    std::optional<QelGLInBetweenImage> GetImage(std::span<const QelTextureKey> sources,
                                                float position, int level) override;

    // A mere fade between two pictures of the host, made on the card. The texture changes with the
    // next call.
    std::optional<QelGLInBetweenImage> GetBlend(std::span<const QelTextureKey> sources,
                                                float position, int level); // for clients

    void SourceImagesChanged() override;
    // Textures must be released before the end of its life, too.
    void ReleaseGLResources() override;

private:
    struct Between {
        float position;
        QelSharedPicture picture;
        uint32_t texture;
    };
    // The host's pictures in one size and depth, and what was made of them.
    struct Sequence {
        std::vector<QelTextureKey> keys;
        std::vector<QelSharedPicture> pictures;
        std::map<size_t, QelMotionSolver> solvers; // by the left picture
        std::vector<Between> made;
    };
    using SizeAndDepth = std::pair<int, int>; // level, bits

    // Null after any failure. Throws nothing, since render threads call it too.
    Between* Find(std::span<const QelTextureKey> sources, float position, int level, int bits);
    Between* FindOrMake(std::span<const QelTextureKey> sources, float position, int level,
                        int bits);
    Sequence* Load(std::span<const QelTextureKey> sources, int level, int bits);
    static QelSharedPicture Make(Sequence& sequence, float position);
    void DeleteStaleTextures();

    const QelRenderState* fState = nullptr;
    uint32_t fBackgroundMode = 0;
    int32_t fBackgroundImageCount = 0;
    float fTrimPercent = 0;
    std::map<SizeAndDepth, Sequence> fSequences;
    std::vector<uint8_t> fTile;           // what GetPixels() handed out
    std::vector<uint32_t> fStaleTextures; // to be deleted when there is a context
    std::unique_ptr<QelViewBlend> fBlend;
};
