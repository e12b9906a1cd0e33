// The document's background image behind a ray-traced scene.
#pragma once

#include <vector>

#include "zyn/zyn.h"

class QelTracedTextures;
struct QelRaytraceRequest;

// One for each view of the picture, or one for all. Empty without a background image, or when the
// host hides it.
//
// A document with several views holds them side by side in one image. Views that lie between them
// are made by `request.inBetween`; without it each shows the nearest one that there is.
std::vector<ZYN::Ref<ZYN::ITexture2D>> QelFindTracedBackdrops(const QelRaytraceRequest& request,
                                                              QelTracedTextures* textures);

// Pins the image to the picture: it lies where `backgroundRect` says, and fills the canvas when
// that is empty. The canvas may show a part of it. Views that stand side by side have one each.
void QelPlaceTracedBackdrop(const QelRaytraceRequest& request, bool mirrored,
                            ZYN::IBackgroundShader* background);
