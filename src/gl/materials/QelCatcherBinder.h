// Surfaces that show nothing but the shadows and reflections on them.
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

protected:
    QelLightingLook GetLightingLook() const override;

private:
    const QelPassInput& fPass;
    const QelMirrorImage* const fMirror;
};
