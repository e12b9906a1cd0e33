// Surfaces that are seen only by the shadows on them and by what they mirror.
#pragma once

#include "gl/materials/QelSurfaceBinder.h"

struct QelMirrorImage;

class QelCatcherBinder : public QelSurfaceBinder {
public:
    // `mirror` may be null.
    QelCatcherBinder(const QelPassInput& pass, const QelRenderMode& mode,
                     const QelMirrorImage* mirror);
    bool Bind(int material) override;
    bool WantsFaceNormals() const override { return false; } // they have no shading

private:
    const QelPassInput& fPass;
    const QelMirrorImage* const fMirror;
};
