#include "gl/materials/QelGlassBinder.h"

#include <GL/glew.h>

#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelFaceCulling.h"
#include "gl/materials/QelFixedMaterial.h"

QelGlassBinder::QelGlassBinder(const QelPassInput& pass, const QelRenderMode& mode)
    : fPass(pass), fColor(mode.color), fCut(pass.view) {
    glDepthMask(GL_FALSE);
}

QelGlassBinder::~QelGlassBinder() {
    glDepthMask(GL_TRUE);
    QelUnbindFixedMaterial();
}

void QelGlassBinder::Begin(const QelDrawItem& item) {
    QelSetFrontFaces(fPass.view.camera->GetProjectionMatrix(QelViewPart::kTile) *
                     QelMeshToEye(fPass.view, item));
    QelCullBackFaces(false);
}

bool QelGlassBinder::Bind(int) {
    constexpr float kTransparency = 0.65f;
    QelFixedMaterial glass;
    glass.diffuse = fColor;
    glass.opacity = 1 - kTransparency;
    QelBindFixedMaterial(fPass, glass);
    return true;
}
