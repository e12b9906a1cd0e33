#include "overlay/widgets/QelAxisWidget.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTriangleCache.h"
#include "gl/draw/QelUnitCircle.h"
#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "overlay/controls/QelAxisHandles.h"
#include "overlay/controls/QelModelPicture.h"
#include "overlay/widgets/QelWidgetModel.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelScene.h"
#include "records/controls/QelHostOffscreenBuffer.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

constexpr uint32_t kFirstKey = 20000;
constexpr float kSize = 128; // pixels
constexpr float kMargin = 0.07f;
constexpr float kAxisLength = 256;
constexpr double kNearest = 0.001; // depth: in front of the scene
constexpr float kQuarterTurn = 1.5707964f;

constexpr bool Has(uint32_t set, uint32_t id) { return id < 32 && set >> id & 1; }

// What makes no sense for this light.
uint32_t HiddenFor(const QelLight* light) {
    if (!light) return 0;
    if (light->type == kQelLightInfinite) return 0x5B4;
    return light->type == kQelLightPoint ? 0x6D8 : 0;
}

float ScaleOf(const QelOverlayState& overlay) {
    const float scale = overlay.axisWidgetScale;
    return std::isnan(scale) ? 1 : std::clamp(scale, 0.5f, 3.0f);
}

float4 MiddleOf(const QelMesh& mesh) {
    const QelBoundingBox9& box = mesh.untransformedBBox;
    return float4((box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2, (box.zMin + box.zMax) / 2,
                  1);
}

// The plane in which a handle turns, from the xy plane.
QelSSEMatrix TurnPlane(uint32_t id) {
    if (id == kQelRotateX) return RotationX(kQuarterTurn);
    if (id == kQelRotateY) return RotationZ(kQuarterTurn);
    return RotationY(kQuarterTurn) * RotationZ(2 * kQuarterTurn);
}

} // namespace

QelAxisWidget::QelAxisWidget(const QelControlFrame& frame, const QelSSEMatrix& axes,
                             const QelAxisWidgetColorTable& colors, const Parts& parts)
    : fFrame(frame),
      fColors(colors),
      fLit(parts.lit),
      fPixels(frame.Pixels(kSize * ScaleOf(frame.overlay))) {
    const QelWidgetRenderSettings& settings = frame.overlay.currentWidgetRenderSettings;
    const QelLight* light = settings.widgetLight;
    fHidden = parts.hidden | frame.overlay.extraAxisPartMask | settings.axisPartMask;
    fTurnsOnly = (fHidden & kQelTranslationControls) == kQelTranslationControls ||
                 (light && light->type == kQelLightInfinite);
    fScalesOnly = (~fHidden & (kQelTranslationControls | kQelRotationControls)) == 0;
    fHidden |= HiddenFor(light);
    if (settings.activeCagePart > 0 && settings.activeCagePart < 32)
        fLit = 1u << settings.activeCagePart;

    const std::optional<float4> place = frame.screen.Project(axes.columns[3]);
    if (!place || !settings.axisWidgetScene || !settings.axisWidgetGeometry) return;
    fModel = settings.axisWidgetGeometry;
    fPlace = *place;
    const QelBoundingBox9& box = settings.axisWidgetScene->globalBoundingBox;
    fModelReach = std::max((box.xMax - box.xMin) / 2 * (1 + kMargin), 1e-6f);

    fAnchor = axes.columns[3];
    fToEye = WithoutTranslation(frame.view.modelview) * WithoutTranslation(axes);
    FindHandles(*fModel);
}

void QelAxisWidget::FindHandles(const QelDisplayList& model) {
    uint32_t face = 0;
    for (const QelDLNode* node : QelDLWalk(model.rootNode)) {
        if (node->nodetype != QelDLGeometryNode || !node->mesh) continue;
        const QelMesh& mesh = *node->mesh;
        if (mesh.meshKind == kQelMeshGroundPlane) continue;
        const QelModelHandle handle = QelGetOnCanvasControlIDFromName(mesh.name);
        const float4 middle = QelSSEMatrix(node->matrix) * MiddleOf(mesh);
        if (handle.id == kQelRotateX)
            fTurnRadius = Length(ToVector3(middle)) * EnlargementOf(handle.id);
        if (handle.id <= kQelScaleZ && !handle.isClone && !Has(fHidden, handle.id))
            fHandles.push_back({&mesh, node->matrix, handle.id, face});
        face += uint32_t(std::max(mesh.faces, 0));
    }
}

// Handles move outwards where others are left out.
float QelAxisWidget::EnlargementOf(uint32_t id) const {
    if (fTurnsOnly && Has(kQelRotationControls, id)) return 1.32f;
    if (fScalesOnly && id != kQelScaleUniformly && Has(kQelScaleControls, id)) return 1.57f;
    return 1;
}

bool QelAxisWidget::IsLit(const Handle& handle) const {
    if (fFrame.IsHitTest()) return false;
    const uint32_t hovered = fFrame.view.hoveredControlKey - kFirstKey - handle.firstFace;
    return Has(fLit, handle.id) || hovered < uint32_t(std::max(handle.mesh->faces, 0));
}

// A handle grows about its middle: under the pointer, and where the pointer looks for it.
QelSSEMatrix QelAxisWidget::HandleMatrix(const Handle& handle) const {
    const bool uniform = handle.id == kQelScaleUniformly;
    float scale = uniform ? 1.3f : 1;
    if (IsLit(handle))
        scale = 1.2f;
    else if (fFrame.IsHitTest())
        scale = uniform ? 2 : 1.3f;
    const float enlargement = EnlargementOf(handle.id);
    const float4 c = handle.matrix * MiddleOf(*handle.mesh);
    return QelSSEMatrix::Scaling(enlargement, enlargement, enlargement) *
           QelSSEMatrix::Translation(c.x, c.y, c.z) * QelSSEMatrix::Scaling(scale, scale, scale) *
           QelSSEMatrix::Translation(-c.x, -c.y, -c.z) * handle.matrix;
}

void QelAxisWidget::Draw() const {
    if (!fModel) return;
    const float scale = 1 / fModelReach;
    const QelSSEMatrix toPicture = QelSSEMatrix::Scaling(scale, scale, -scale);
    if (QelCanDrawModelPicture(fFrame)) {
        QelDrawModelPicture(fFrame, fAnchor, fPixels, [&] {
            glMatrixMode(GL_PROJECTION);
            glLoadMatrixf(toPicture.Data());
            DrawHandles();
        });
        return;
    }
    const QelGLMatrixGuard matrices;
    const QelGLAttributeGuard attributes(GL_ALL_ATTRIB_BITS);
    // The first row of pixels is at the bottom.
    const QelSSEMatrix toScreen =
        QelSSEMatrix::Translation(fPlace.x, fPlace.y, 0) *
        QelSSEMatrix::Scaling(fPixels / fFrame.screen.width, -fPixels / fFrame.screen.height, 1);
    glDepthRange(0, kNearest);
    glDepthMask(GL_TRUE);
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf((toScreen * toPicture).Data());
    DrawHandles();
}

void QelAxisWidget::DrawHandles() const {
    glMatrixMode(GL_MODELVIEW);
    if (!fFrame.IsHitTest()) QelLightWidgetModel();
    for (const Handle& handle : fHandles) {
        glLoadMatrixf((fToEye * HandleMatrix(handle)).Data());
        if (fFrame.IsHitTest())
            QelDrawModelMeshKeys(*handle.mesh, kFirstKey + handle.firstFace);
        else
            QelDrawModelMesh(*handle.mesh, IsLit(handle) ? fColors.selected
                                                         : QelModelColor(*fModel, *handle.mesh));
    }
    if (!fFrame.IsHitTest()) DrawTurns();
}

// The circle in which a lit handle turns, and how far it has been turned.
void QelAxisWidget::DrawTurns() const {
    constexpr uint32_t kIDs[] = {kQelRotateX, kQelRotateY, kQelRotateZ};
    constexpr float4 kSectors[] = {{0, 0, 1, 0.55f}, {1, 0, 0, 0.55f}, {0, 1, 0, 0.55f}};
    glDisable(GL_LIGHTING);
    glLoadMatrixf(fToEye.Data());
    GLLineCache circles;
    GLTriangleCache sectors;
    for (int i = 0; i < 3; ++i) {
        const auto lit = std::ranges::find_if(
            fHandles, [&](const Handle& handle) { return handle.id == kIDs[i] && IsLit(handle); });
        if (lit == fHandles.end()) continue;
        const QelSSEMatrix plane =
            TurnPlane(kIDs[i]) * QelSSEMatrix::Scaling(fTurnRadius, fTurnRadius, fTurnRadius);
        circles.AddCircle(plane, 5, fColors.coils[i]);
        const QelVector3& angles = fFrame.overlay.currentWidgetRenderSettings.rotationSectorAngles;
        for (int a = 0; a < 3; ++a)
            if (angles[a] != 0)
                sectors.AddRingSector(plane, plane * QelSSEMatrix::Scaling(0, 0, 0), 0, angles[a],
                                      3, kSectors[a]);
    }
    glDepthMask(GL_FALSE);
    sectors.Render();
    glEnable(GL_LINE_SMOOTH);
    const QelHostOffscreenBuffer* buffer = fFrame.overlay.reusableSkerrowOffscreenBuffer;
    const float finer = QelCanDrawModelPicture(fFrame) ? float(buffer->width) / fPixels : 1;
    glLineWidth(fFrame.Pixels(1.5f) * finer);
    circles.Render();
    glLineWidth(1);
    glDisable(GL_LINE_SMOOTH);
}

std::optional<QelAxisReport> QelAxisWidget::Report() const {
    if (!fModel) return std::nullopt;
    // The host measures in the pixels of the buffer that it keeps for such models.
    const QelHostOffscreenBuffer* buffer = fFrame.overlay.reusableSkerrowOffscreenBuffer;
    const float width = buffer ? static_cast<float>(buffer->width) : fPixels;
    const float height = buffer ? static_cast<float>(buffer->height) : fPixels;

    // With y downwards and z away from the viewer.
    const auto seen = [this](int axis) {
        const float4& v = fToEye.columns[axis];
        return QelVector3{v.x, -v.y, -v.z};
    };
    QelAxisReport report = {};
    report.screenPosition = {(fPlace.x + 1) / 2 * fFrame.screen.width,
                             (fPlace.y + 1) / 2 * fFrame.screen.height, fPlace.z};
    const float length = kAxisLength / fModelReach / 2;
    for (int axis = 0; axis < 3; ++axis)
        report.axisScreenDeltas[axis] =
            seen(axis) * QelVector3{length * width, length * height, length};

    // Of a disc that is seen edge-on only one direction is left on the screen.
    constexpr float kEdgeOn = 0.4f;
    constexpr int kTangents[3][2] = {{2, 1}, {0, 2}, {1, 0}};
    for (int axis = 0; axis < 3; ++axis) {
        const QelVector3 normal =
            Normalized(Cross(seen(kTangents[axis][0]), seen(kTangents[axis][1])));
        if (std::fabs(normal.z) < kEdgeOn)
            report.rotationDiscScreenOffsets[axis] = {-normal.y * width / 2, normal.x * height / 2,
                                                      0};
    }
    return report;
}
