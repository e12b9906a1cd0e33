#include "overlay/widgets/axis/QelAxisModel.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTriangleCache.h"
#include "gl/draw/QelUnitCircle.h"
#include "math/QelVector.h"
#include "overlay/controls/QelAxisHandles.h"
#include "overlay/widgets/QelWidgetModel.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "scene/displaylist/QelDLWalk.h"

namespace {

constexpr float kAxisLength = 256;
constexpr float kQuarterTurn = 1.5707964f;

constexpr bool Has(uint32_t set, uint32_t id) { return id < 32 && set >> id & 1; }

// The handles that make no sense for this light.
uint32_t HiddenFor(const QelLight* light) {
    if (!light) return 0;
    if (light->type == kQelLightInfinite) return 0x5B4;
    return light->type == kQelLightPoint ? 0x6D8 : 0;
}

// It turns with a model of its own.
bool HasNoHandles(const QelLight* light) {
    return light && light->type == kQelLightImageBased && light->specularOn;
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

QelAxisModel::QelAxisModel(const QelControlFrame& frame, const QelAxisWidgetColorTable& colors,
                           const Parts& parts, uint32_t firstKey)
    : fFrame(frame),
      fColors(colors),
      fModel(frame.overlay.currentWidgetRenderSettings.axisWidgetGeometry),
      fFirstKey(firstKey),
      fLit(parts.lit) {
    const QelWidgetRenderSettings& settings = frame.overlay.currentWidgetRenderSettings;
    const QelLight* light = settings.widgetLight;
    fHidden = parts.hidden | settings.axisPartMask;
    fTurnsOnly = (fHidden & kQelTranslationControls) == kQelTranslationControls ||
                 (light && light->type == kQelLightInfinite);
    fScalesOnly = (~fHidden & (kQelTranslationControls | kQelRotationControls)) == 0;
    fHidden |= HiddenFor(light);
    if (settings.activeCagePart > 0 && settings.activeCagePart < 32)
        fLit = 1u << settings.activeCagePart;
    if (fModel && !HasNoHandles(light)) FindHandles();
}

void QelAxisModel::FindHandles() {
    uint32_t face = 0;
    for (const QelDLNode* node : QelDLWalk(fModel->rootNode)) {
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
float QelAxisModel::EnlargementOf(uint32_t id) const {
    if (fTurnsOnly && Has(kQelRotationControls, id)) return 1.32f;
    if (fScalesOnly && id != kQelScaleUniformly && Has(kQelScaleControls, id)) return 1.57f;
    return 1;
}

bool QelAxisModel::IsLit(const Handle& handle) const {
    if (fFrame.IsHitTest()) return false;
    if (Has(fLit, handle.id)) return true;
    const uint32_t hovered = fFrame.view.hoveredControlKey;
    return hovered &&
           hovered - fFirstKey - handle.firstFace < uint32_t(std::max(handle.mesh->faces, 0));
}

// A handle grows about its middle: under the pointer, and where the pointer looks for it.
QelSSEMatrix QelAxisModel::HandleMatrix(const Handle& handle) const {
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

void QelAxisModel::Draw(const QelSSEMatrix& toEye, const LineWidths& circles) const {
    glMatrixMode(GL_MODELVIEW);
    if (!fFrame.IsHitTest()) QelLightWidgetModel();
    for (const Handle& handle : fHandles) {
        glLoadMatrixf((toEye * HandleMatrix(handle)).Data());
        if (fFrame.IsHitTest())
            QelDrawModelMeshKeys(*handle.mesh, fFirstKey + handle.firstFace);
        else
            QelDrawModelMesh(*handle.mesh, IsLit(handle) ? fColors.selected
                                                         : QelModelColor(*fModel, *handle.mesh));
    }
    if (!fFrame.IsHitTest()) DrawTurns(toEye, circles);
}

// The circle in which a lit handle turns, and how far it has been turned.
void QelAxisModel::DrawTurns(const QelSSEMatrix& toEye, const LineWidths& widths) const {
    constexpr uint32_t kIDs[] = {kQelRotateX, kQelRotateY, kQelRotateZ};
    constexpr float4 kSectors[] = {{0, 0, 1, 0.55f}, {1, 0, 0, 0.55f}, {0, 1, 0, 0.55f}};
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_LINE_BIT | GL_DEPTH_BUFFER_BIT);
    glDisable(GL_LIGHTING);
    glLoadMatrixf(toEye.Data());
    GLLineCache circles, rims;
    GLTriangleCache sectors;
    for (int i = 0; i < 3; ++i) {
        const auto lit = std::ranges::find_if(
            fHandles, [&](const Handle& handle) { return handle.id == kIDs[i] && IsLit(handle); });
        if (lit == fHandles.end()) continue;
        const QelSSEMatrix plane =
            TurnPlane(kIDs[i]) * QelSSEMatrix::Scaling(fTurnRadius, fTurnRadius, fTurnRadius);
        circles.AddCircle(plane, 5, fColors.coils[i]);
        rims.AddCircle(plane, 5, float4(0, 0, 0, 1));
        const QelVector3& angles = fFrame.overlay.currentWidgetRenderSettings.rotationSectorAngles;
        for (int a = 0; a < 3; ++a)
            if (angles[a] != 0)
                sectors.AddRingSector(plane, plane * QelSSEMatrix::Scaling(0, 0, 0), 0, angles[a],
                                      3, kSectors[a]);
    }
    glDepthMask(GL_FALSE);
    sectors.Render();
    glEnable(GL_LINE_SMOOTH);
    for (const auto& [lines, width] : {std::pair(&rims, widths.rim), {&circles, widths.line}}) {
        if (!(width > 0)) continue;
        glLineWidth(width);
        lines->Render();
    }
}

void QelAxisModel::DrawOutlines(const QelSSEMatrix& toEye, float width) const {
    constexpr float kBehind = 6; // the handles, which hide all but the borders
    constexpr float4 kDark(0.19f, 0.19f, 0.19f, 1);
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_LINE_BIT | GL_POLYGON_BIT |
                                         GL_DEPTH_BUFFER_BIT);
    glDisable(GL_LIGHTING);
    glDepthMask(GL_FALSE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
    glEnable(GL_LINE_SMOOTH);
    glLineWidth(width);
    const QelSSEMatrix further = QelSSEMatrix::Translation(0, 0, -kBehind) * toEye;
    for (const Handle& handle : fHandles) {
        glLoadMatrixf((further * HandleMatrix(handle)).Data());
        QelDrawModelMesh(*handle.mesh, kDark);
    }
}

QelAxisDirections QelMeasureAxes(const QelSSEMatrix& toClip, float width, float height) {
    constexpr float kEdgeOn = 0.4f;
    // On each axis's disc: a point, and the direction in which it moves there.
    constexpr float kReach = 200, kStep = 40;
    constexpr int kDiscPoint[3] = {1, 2, 0}, kDiscStep[3] = {2, 0, 1};

    const auto seen = [&toClip](const float4& point) {
        const float4 p = toClip * point;
        return ToVector3(p / float4(p.w));
    };
    const auto along = [](int axis, float length) {
        float4 v(0.0f);
        v[axis] = length;
        return v;
    };
    const float4 origin(0, 0, 0, 1);
    const QelVector3 toPixels = {width / 2, height / 2, 0.5f};
    QelVector3 axes[3];
    QelAxisDirections directions = {};
    for (int axis = 0; axis < 3; ++axis) {
        axes[axis] = seen(origin + along(axis, kAxisLength)) - seen(origin);
        directions.axes[axis] = axes[axis] * toPixels;
    }
    float validity[3]; // how far a disc is from being seen edge-on
    for (int axis = 0; axis < 3; ++axis) {
        const float4 point = origin + along(kDiscPoint[axis], kReach);
        const float4 step = along(kDiscStep[axis], kStep);
        const QelVector3 normal =
            Normalized(Cross(Normalized(seen(point + step) - seen(point - step)),
                             Normalized(axes[kDiscPoint[axis]])));
        validity[axis] = std::fabs(normal.z);
        if (validity[axis] < kEdgeOn) // only one direction of it is left on the screen
            directions.discs[axis] = {-normal.y * width / 2, normal.x * height / 2, 0};
    }
    QelLogPrint("Disc projection validities:  %f  %f  %f \n", validity[0], validity[1],
                validity[2]);
    return directions;
}
