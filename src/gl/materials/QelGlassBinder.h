// Tinted glass for the sides of boxes, so that all six are visible.
#pragma once

#include "gl/cut/QelGLCut.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/frame/QelPassInput.h"
#include "gl/frame/QelRenderMode.h"

class QelGlassBinder : public QelMaterialBinder {
public:
    QelGlassBinder(const QelPassInput& pass, const QelRenderMode& mode);
    ~QelGlassBinder() override;
    void Begin(const QelDrawItem& item) override;
    bool Bind(int material) override;

private:
    const QelPassInput& fPass;
    const QelVector3 fColor;
    const QelGLCut fCut;
};
