#include "raytrace/look/QelTracedLook.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "math/QelScalar.h"
#include "math/QelVector.h"
#include "raytrace/QelRaytraceRequest.h"
#include "records/QelDisplayList.h"
#include "records/QelDrawBuffer.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "records/print/QelPrintSettings.h"
#include "scene/displaylist/QelDLEdges.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/section/QelSectionSheet.h"
#include "scene/settings/QelCrossSection.h"

namespace {

// The formats of print jobs that consist of tool paths.
bool HasToolPaths(const QelPrintSettings& print) {
    const std::string_view format(
        print.PreferredFileFormat,
        strnlen(print.PreferredFileFormat, sizeof print.PreferredFileFormat));
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"gcode", "x3g", "s3g", "makerbot"},
        [=](std::string_view name) { return format.starts_with(name); });
}

// Bit 0 stands for the model, the others for the tools. Those with a mostly clear material are left
// out.
uint32_t FindVisibleTools(const QelRaytraceRequest& request) {
    const QelMesh* model = request.scene.meshList;
    const int32_t* tools = request.printSettings->toolMaterialIndices;
    const int32_t materials[] = {
        model && model->faces > 0 && model->face ? model->face[0].materialID : 0, tools[0],
        tools[1], tools[2]};
    uint32_t visible = 0;
    for (int kind = 0; kind < 4; ++kind) {
        const QelMaterial* material = QelDLGetMaterial(&request.displayList, materials[kind]);
        if (material && material->transparency < 0.5f) visible |= 1u << kind;
    }
    return visible;
}

bool IsAboutPrinting(const QelRaytraceRequest& request) {
    const QelPrintSettings* print = request.printSettings;
    return request.renderState.printPreview || request.renderState.geometryPreview[0] ||
           (print && (print->toolCount > 1 || print->Multitone));
}

QelTracedLineStyle DescribeLines(const QelRaytraceRequest& request, uint64_t style, float size,
                                 bool worldUnits) {
    QelTracedLineStyle lines;
    lines.on = true;
    lines.style = style;
    lines.size.value = size;
    lines.inPixels = !worldUnits;
    lines.view.emplace(request);
    const QelBoundingBox9& box = request.scene.globalBoundingBox;
    if (style == k3DStyleBoundingBox)
        lines.box = {box.xMin, box.xMax, box.yMin, box.yMax, box.zMin, box.zMax};
    return lines;
}

} // namespace

QelTracedLook QelDescribeLook(const QelRaytraceRequest& request) {
    const QelRenderState& state = request.renderState;
    QelTracedLook look;
    look.faceIDs = request.settings.face_style == k3DStyleFaceIDs;
    look.printPreview = state.printPreview != nullptr;
    look.previewMaterials = state.geometryPreview[0] != 0;
    if (!IsAboutPrinting(request)) return look;
    look.repairs = state.meshRepairView;
    look.toolPaths = !look.repairs && state.showToolPath && request.printSettings &&
                     HasToolPaths(*request.printSettings);
    return look;
}

QelShownMeshes QelDescribeShownMeshes(const QelRenderSettings& settings) {
    if (settings.render_faces) return QelShownMeshes::All;
    const bool hides = (settings.render_edges && settings.edgeFlag) ||
                       (settings.render_points && settings.pointFlag);
    return hides ? QelShownMeshes::AsCover : QelShownMeshes::None;
}

QelTracedContents QelDescribeContents(const QelRaytraceRequest& request,
                                      const QelTracedContents& before) {
    const QelTracedLook look = QelDescribeLook(request);
    QelTracedContents contents;
    contents.meshes =
        request.half.count > 1 || QelDescribeShownMeshes(request.settings) != QelShownMeshes::None;
    contents.faceIDs = look.faceIDs || (before.faceIDs && !look.repairs);
    contents.toolPaths = look.toolPaths;
    if (contents.toolPaths) contents.visibleTools = FindVisibleTools(request);
    contents.materials = QelDLGetMaterialCount(request.displayList);
    return contents;
}

bool QelTracedCutMarks::operator==(const QelTracedCutMarks& other) const {
    return sheet.has_value() == other.sheet.has_value() && isCulled == other.isCulled &&
           (!sheet || !memcmp(&*sheet, &*other.sheet, sizeof *sheet)) && outline == other.outline &&
           !memcmp(&plane, &other.plane, sizeof plane);
}

QelTracedCutMarks QelDescribeCutMarks(const QelRaytraceRequest& request) {
    const QelRenderState& state = request.renderState;
    const auto plane = QelGetCrossSectionPlane(state);
    const bool shaded =
        request.settings.render_faces && request.settings.face_style == k3DStyleRayTraced;
    if (!request.marksCut || !plane || !shaded) return {};
    QelTracedCutMarks marks;
    marks.isCulled = request.settings.passFlag;
    if (state.clipPlane.drawPlane)
        marks.sheet = QelGetSectionSheet(state, request.scene.globalBoundingBox);
    if (const auto& half = request.clipPlane;
        half && marks.sheet) // inside, or it would be cut away
        for (QelVector3& corner : *marks.sheet)
            corner += QelVector3{half->x, half->y, half->z} * (2 * QelGetCutMargin(state));
    if (state.clipPlane.drawIntersection) {
        marks.outline =
            DescribeLines(request, k3DStyleConstant, QelGetCutLineWidth(request.settings), false);
        marks.plane = {plane->x, plane->y, plane->z, plane->w};
    }
    return marks;
}

QelTracedLineStyle QelDescribeEdges(const QelRaytraceRequest& request) {
    const QelRenderSettings& settings = request.settings;
    if (!settings.render_edges) return {};
    QelTracedLineStyle edges =
        DescribeLines(request, settings.edge_style, settings.lineWidth, settings.edgeWorldUnits);
    if (!QelDLOutlinesFaces(settings.edge_style, settings.creaseAngle))
        edges.creaseAngle.value = settings.creaseAngle;
    return edges;
}

QelTracedLineStyle QelDescribePoints(const QelRaytraceRequest& request) {
    const QelRenderSettings& settings = request.settings;
    if (!settings.render_points) return {};
    return DescribeLines(request, settings.point_style, settings.pointSize,
                         settings.pointWorldUnits);
}

float QelTracedSceneSize(const QelRaytraceRequest& request) {
    const QelBoundingBox9& box = request.renderState.initialBoundingBox;
    return std::hypot(box.xMax - box.xMin, box.yMax - box.yMin, box.zMax - box.zMin);
}

QelTracedPixelSize::QelTracedPixelSize(const QelRaytraceRequest& request) {
    const QelRenderState& state = request.renderState;
    const float* m = request.cameraToWorld.m;
    fBack = float4(m[8], m[9], m[10], 0);
    fEye = state.orthographic ? fBack : float4(m[12], m[13], m[14], 1);
    const float height = state.orthographic ? state.orthographicScale
                                            : 2 * std::tan(QelDegToRad(state.fieldOfView / 2));
    fSize = height / float(std::max(request.target.sceneSize.height, 1));
}

float QelTracedPixelSize::DepthOf(const float4& point) const {
    return fEye.w == 0 ? 1 : Dot3(fBack, fEye - point);
}

float4 QelTracedPixelSize::TowardsEye(const float4& point) const {
    const float4 way = fEye - point * fEye.w;
    const float length = std::sqrt(Dot3(way, way));
    return length > 0 ? way * (1 / length) : float4(0.0f);
}

bool QelTracedPixelSize::operator==(const QelTracedPixelSize& other) const {
    return !memcmp(&fEye, &other.fEye, sizeof fEye) &&
           !memcmp(&fBack, &other.fBack, sizeof fBack) && fSize == other.fSize;
}
