#include "overlay/widgets/lights/QelLightModelWidget.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLNoObject.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "overlay/controls/QelModelPicture.h"
#include "overlay/widgets/QelWidgetModel.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

constexpr float kHandleRadius = 150; // of the model's sphere

template <typename Use>
void ForEachMesh(const QelDisplayList& model, const Use& use) {
    for (const QelDLNode* node : QelDLWalk(model.rootNode))
        if (node->nodetype == QelDLGeometryNode && node->mesh) use(*node, *node->mesh);
}

bool IsCalled(const QelMesh& mesh, const char* name) { return std::strstr(mesh.name, name); }

// The sphere that a drag turns gives the model its size.
bool HasMesh(const QelDisplayList& model, const char* name) {
    bool found = false;
    ForEachMesh(model, [&](const QelDLNode&, const QelMesh& mesh) {
        found = found || IsCalled(mesh, name);
    });
    return found;
}

// The part of an image-based light's model that its size goes by.
const QelBoundingBox9& CoreOf(const QelScene& scene, const QelDisplayList& model) {
    const QelBoundingBox9* box = &scene.globalBoundingBox;
    ForEachMesh(model, [&box](const QelDLNode&, const QelMesh& mesh) {
        if (IsCalled(mesh, "inner_sphere")) box = &mesh.untransformedBBox;
    });
    return *box;
}

// One still sees the scene through the model. Its colours are multiplied by their alpha.
void Fade(float opacity) {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    for (const GLenum feature : {GL_LIGHTING, GL_DEPTH_TEST, GL_CULL_FACE})
        glDisable(feature);
    glBlendFunc(GL_ZERO, GL_CONSTANT_ALPHA);
    glBlendColor(0, 0, 0, opacity);
    glRectf(-1, -1, 1, 1);
}

} // namespace

QelLightModelWidget::QelLightModelWidget(const QelControlFrame& frame, const QelLight& light,
                                         uint32_t environment)
    : fFrame(frame), fEnvironment(environment) {
    const QelWidgetRenderSettings& settings = frame.overlay.currentWidgetRenderSettings;
    const bool infinite = light.type == kQelLightInfinite;
    const QelScene* scene =
        infinite ? settings.infiniteLightWidgetScene : settings.imageBasedLightWidgetScene;
    const QelDisplayList* model =
        infinite ? settings.infiniteLightWidgetGeometry : settings.imageBasedLightWidgetGeometry;
    if (!QEL_ASSERT(scene && model && model->rootNode, "Widget scene/DL are missing!")) return;
    if (!infinite && environment == kQelGLNoObject) {
        QelLogPrint("Skipping the light widget, since it has no texture on it.\n");
        return;
    }
    if (infinite && !QEL_ASSERT(HasMesh(*model, "Sphere"),
                                "Analysis incomplete - could not find pin cushion control handle! "
                                "(Bad or incorrect version of Infinite Light preset widget file?)"))
        return;

    // The model takes up about half of the view.
    constexpr float kReachOfSun = 0.64f, kReachOfSky = 0.51f; // per diagonal
    const float reach = infinite ? kReachOfSun : kReachOfSky;
    const QelBoundingBox9& box = infinite ? scene->globalBoundingBox : CoreOf(*scene, *model);
    fModel = model;
    fMiddle =
        float4((box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2, (box.zMin + box.zMax) / 2, 1);
    fReach = std::max(reach * Length(Extent(box)), 1e-6f);
    fPixels = std::min(frame.screen.width, frame.screen.height);
    fToEye = WithoutTranslation(frame.view.modelview) *
             WithoutTranslation(WithoutScale(light.transform)) *
             QelSSEMatrix::Translation(-fMiddle.x, -fMiddle.y, -fMiddle.z);
    if (infinite) RegisterDrag();
}

// The rectangle of the model on the screen in place of a plane.
void QelLightModelWidget::RegisterDrag() const {
    const float radius = kHandleRadius / fReach * fPixels / 2;
    const auto [x, y] = fFrame.screen.PixelOf(float4(0.0f));
    fFrame.Register(
        {.id = kQelCanvasDrag, .plane = float4(x - radius, x + radius, y - radius, y + radius)});
}

void QelLightModelWidget::Draw() const {
    if (!fModel || fFrame.IsHitTest()) return;
    const float4 middleOfView = fFrame.screen.Unproject(float4(0, 0, 0, 1));
    QelDrawModelPicture(fFrame, middleOfView, fPixels, [this](float) { DrawModel(); });
}

void QelLightModelWidget::DrawModel() const {
    const float scale = 1 / fReach;
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(QelSSEMatrix::Scaling(scale, scale, -scale).Data());
    QelLightWidgetModel();
    glMatrixMode(GL_MODELVIEW);
    const auto draw = [this](const QelDLNode& node, const QelMesh& mesh) {
        glLoadMatrixf((fToEye * node.matrix).Data());
        if (IsCalled(mesh, "outer_sphere"))
            QelDrawModelMesh(mesh, fEnvironment);
        else
            QelDrawModelMesh(mesh, QelModelColor(*fModel, mesh));
    };
    const auto isOpaque = [this](const QelMesh& mesh) {
        return QelModelColor(*fModel, mesh).w >= 1;
    };
    ForEachMesh(*fModel, [&](const QelDLNode& node, const QelMesh& mesh) {
        if (isOpaque(mesh)) draw(node, mesh);
    });
    // What is seen through: its far side first.
    glDepthMask(GL_FALSE);
    glEnable(GL_CULL_FACE);
    for (const GLenum hidden : {GL_FRONT, GL_BACK}) {
        glCullFace(hidden);
        ForEachMesh(*fModel, [&](const QelDLNode& node, const QelMesh& mesh) {
            if (!isOpaque(mesh)) draw(node, mesh);
        });
    }
    constexpr float kOpacity = 0.75f;
    Fade(kOpacity);
}
