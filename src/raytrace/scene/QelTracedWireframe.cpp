#include "raytrace/scene/QelTracedWireframe.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/QelAssert.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedMaterials.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelRenderSettings.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"
#include "scene/displaylist/QelDLEdges.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/section/QelSectionOutline.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

constexpr char kShaderClass[] = "QuillmereUnshadedColorShader";

// The materials' shaders are numbered like the materials; these start far above them.
constexpr int32_t kEdgeShaderOffset = 4096;
constexpr int32_t kPointShaderOffset = 4097;
constexpr int32_t kOutlineShaderOffset = 4098;

constexpr float kGrey[4] = {0.7f, 0.7f, 0.7f, 1};
constexpr float kWhite[4] = {1, 1, 1, 1};

// Puts tubes and balls into the collection. Each is pulled towards the eye by its own diameter, so
// that the surface on which it lies doesn't swallow it.
class Drawer {
public:
    Drawer(ZYN::IPrimitiveCollection* collection, const QelTracedLineStyle& style)
        : fCollection(*collection), fStyle(style) {}

    void AddTube(ZYN::PathPoint from, ZYN::PathPoint to) {
        if (fStyle.inPixels) {
            EndBeforeEye(from, &to);
            EndBeforeEye(to, &from);
        }
        const float width = fStyle.size.value;
        if (!Place(width, &from) || !Place(width, &to)) return;
        fCollection.setConePathClosed(false);
        fCollection.addConePathPoint(from);
        fCollection.addConePathPoint(to);
        fCollection.addConePath();
    }

    void AddBall(ZYN::PathPoint point, float factor = 1) {
        if (Place(fStyle.size.value * factor, &point)) fCollection.addSphere(point);
    }

private:
    // Behind the eye a pixel has no size. A line that leads there ends just before.
    void EndBeforeEye(const ZYN::PathPoint& from, ZYN::PathPoint* to) const {
        constexpr float kNearest = 1e-3f; // of the depth at which the line begins
        const float begin = fStyle.view->DepthOf(PositionOf(from));
        const float end = fStyle.view->DepthOf(PositionOf(*to));
        if (begin <= 0 || end >= begin * kNearest) return;
        const float part = begin * (1 - kNearest) / (begin - end);
        for (int i = 0; i < 3; ++i) {
            to->mPosition[i] = std::lerp(from.mPosition[i], to->mPosition[i], part);
            to->mDirection[i] = std::lerp(from.mDirection[i], to->mDirection[i], part);
        }
        for (int i = 0; i < 2; ++i)
            to->mTexCoord[i] = std::lerp(from.mTexCoord[i], to->mTexCoord[i], part);
    }

    static float4 PositionOf(const ZYN::PathPoint& point) {
        return float4(point.mPosition[0], point.mPosition[1], point.mPosition[2], 1);
    }

    // `width` in pixels or scene units. False for what lies behind the eye.
    bool Place(float width, ZYN::PathPoint* point) const {
        float4 position = PositionOf(*point);
        const auto radiusAt = [&](const float4& place) {
            return width / 2 * (fStyle.inPixels ? fStyle.view->At(place) : 1);
        };
        position += fStyle.view->TowardsEye(position) * (2 * radiusAt(position));
        point->mfRadius = radiusAt(position);
        std::copy_n(&position.x, 3, point->mPosition);
        return point->mfRadius > 0;
    }

    ZYN::IPrimitiveCollection& fCollection;
    const QelTracedLineStyle& fStyle;
};

ZYN::PathPoint PointAt(const QelVector3& position, const float color[4]) {
    ZYN::PathPoint point;
    std::copy_n(&position.x, 3, point.mPosition);
    std::copy_n(color, 4, point.mColor);
    return point;
}

// One use of a mesh, bent and placed.
class PlacedMesh {
public:
    explicit PlacedMesh(const QelDLNode& node)
        : fNode(node), fMesh(*node.mesh), fPose(node.mesh, &node, 0) {}

    const QelMesh& Mesh() const { return fMesh; }
    const QelSkinTransformer* Pose() const { return fPose.IfValid(); }

    ZYN::PathPoint Vertex(uint32_t vertex, uint64_t style) const {
        float4 position = QelMeshGetVertex4(&fMesh, int(vertex)), normal(0.0f), texCoord(0.0f);
        if (fMesh.normal && vertex < uint32_t(fMesh.normals))
            normal = QelMeshGetNormal4(&fMesh, int(vertex));
        if (fMesh.texture && vertex < uint32_t(fMesh.textures))
            texCoord = QelMeshGetTexCoord4(&fMesh, int(vertex));
        if (Pose()) {
            position = fPose.SkinPoint(position, int(vertex));
            normal = fPose.SkinNormal(normal, int(vertex));
        }
        const QelVector3 place = TransformPoint(fNode.matrix, ToVector3(position));
        const QelVector3 direction = TransformDirection(fNode.matrix, ToVector3(normal));

        ZYN::PathPoint point = PointAt(place, kWhite);
        if (fMesh.attribute && fMesh.attributes == fMesh.vertices)
            std::copy_n(&fMesh.attribute[vertex].x, 3, point.mColor);
        std::copy_n(&direction.x, 3, point.mDirection);
        point.mbHasDirection = style == k3DStyleFlat;
        std::copy_n(&texCoord.x, 2, point.mTexCoord);
        return point;
    }

    // The eye in the mesh's own space.
    float4 EyeFor(const QelTracedPixelSize& view) const {
        return AffineInverse(fNode.matrix).value_or(QelSSEMatrix::Identity()) * view.Eye();
    }

private:
    const QelDLNode& fNode;
    const QelMesh& fMesh;
    const QelSkinTransformer fPose;
};

void AddEdges(const PlacedMesh& placed, const QelDLNode& node, const QelTracedLineStyle& style,
              const QelTracedMaterials& materials, int32_t shader, Drawer* drawer,
              ZYN::IPrimitiveCollection* collection) {
    if (node.mesh->numEdges < 1) QelMeshFlagUVSeamEdges(node.mesh);
    const QelMesh& mesh = placed.Mesh();
    const QelEdgeView edgeView = {placed.EyeFor(*style.view), style.creaseAngle.value};
    for (int32_t i = 0; mesh.edge && i < mesh.numEdges; ++i) {
        const QelMeshEdge& edge = mesh.edge[i];
        const int32_t face = edge.side[0].face;
        if (face < 0 || face >= mesh.faces) continue;
        if (!QelDLIsEdgeVisible(mesh, edge, edgeView, &node, placed.Pose())) continue;
        collection->setCurrentShaderID(style.style == k3DStyleConstant
                                           ? shader
                                           : materials.IndexOf(mesh.face[face].materialID));
        drawer->AddTube(placed.Vertex(edge.side[0].startVertex, style.style),
                        placed.Vertex(edge.side[0].endVertex, style.style));
    }
}

void AddPoints(const PlacedMesh& placed, const QelTracedLineStyle& style,
               const QelTracedMaterials& materials, int32_t shader, Drawer* drawer,
               ZYN::IPrimitiveCollection* collection) {
    const QelMesh& mesh = placed.Mesh();
    if (!mesh.vertex || mesh.vertices < 1) return;
    if (style.style == k3DStyleConstant) {
        collection->setCurrentShaderID(shader);
        for (int32_t i = 0; i < mesh.vertices; ++i)
            drawer->AddBall(placed.Vertex(uint32_t(i), style.style));
        return;
    }
    // A vertex has the material of the first face that uses it.
    std::vector<bool> isDrawn(size_t(mesh.vertices));
    for (int32_t i = 0; mesh.face && i < mesh.faces; ++i) {
        const QelMeshFace& face = mesh.face[i];
        collection->setCurrentShaderID(materials.IndexOf(face.materialID));
        for (int32_t corner = 0; face.points && corner < face.numPoints; ++corner) {
            const uint32_t vertex = face.points[corner];
            if (vertex >= isDrawn.size() || isDrawn[vertex]) continue;
            isDrawn[vertex] = true;
            drawer->AddBall(placed.Vertex(vertex, style.style));
        }
    }
}

std::vector<ZYN::PathPoint> CornersOf(const QelBoundingBox9& box) {
    std::vector<ZYN::PathPoint> corners;
    for (const float z : {box.zMin, box.zMax}) {
        corners.push_back(PointAt({box.xMin, box.yMin, z}, kGrey));
        corners.push_back(PointAt({box.xMax, box.yMin, z}, kGrey));
        corners.push_back(PointAt({box.xMax, box.yMax, z}, kGrey));
        corners.push_back(PointAt({box.xMin, box.yMax, z}, kGrey));
    }
    return corners;
}

void AddBoxEdges(const QelBoundingBox9& box, Drawer* drawer) {
    const std::vector<ZYN::PathPoint> corners = CornersOf(box);
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4;
        drawer->AddTube(corners[i], corners[next]);
        drawer->AddTube(corners[4 + i], corners[4 + next]);
        drawer->AddTube(corners[i], corners[4 + i]);
    }
}

} // namespace

bool QelTracedWireframe::HasChanged(const QelRaytraceRequest& request) const {
    return fIsOutdated || QelDescribeEdges(request) != fEdges ||
           QelDescribePoints(request) != fPoints || QelDescribeCutMarks(request) != fCut;
}

void QelTracedWireframe::Load(const QelRaytraceRequest& request,
                              const QelTracedMaterials& materials,
                              const ZYN::Ref<ZYN::ILightCollection>& lights, ZYN::IContext& context,
                              ZYN::IScene* scene) {
    fEdges = QelDescribeEdges(request);
    fPoints = QelDescribePoints(request);
    fCut = QelDescribeCutMarks(request);
    fIsOutdated = false;
    // An empty collection, since the scene would keep the old one if it got none.
    fCollection = QelMade(context.createPrimitiveCollection());
    ShowIn(scene);
    if (!fEdges.on && !fPoints.on && !fCut.outline.on) return;
    if (!fEdgeShader) fEdgeShader = QelMade(context.createShader(kShaderClass));
    if (!fPointShader) fPointShader = QelMade(context.createShader(kShaderClass));
    if (!fOutlineShader) fOutlineShader = QelMade(context.createShader(kShaderClass));

    const auto collection = QelMade(context.createPrimitiveCollection());
    collection->beginPrimitives();
    const int32_t count = int32_t(materials.Shaders().size());
    for (int32_t i = 0; i < count; ++i)
        collection->registerShader(i, materials.Shaders()[i]);
    const int32_t edgeShader = count + kEdgeShaderOffset, pointShader = count + kPointShaderOffset;
    collection->registerShader(edgeShader, fEdgeShader);
    collection->registerShader(pointShader, fPointShader);
    collection->registerShader(count + kOutlineShaderOffset, fOutlineShader);

    Drawer edges(collection.get(), fEdges), points(collection.get(), fPoints);
    const bool boxEdges = fEdges.style == k3DStyleBoundingBox;
    const bool boxPoints = fPoints.style == k3DStyleBoundingBox;
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh || QelDLGetNodeRenderFlags(node) == QEL_DL_HIDDEN) continue;
        const PlacedMesh placed(*node);
        if (fEdges.on && !boxEdges)
            AddEdges(placed, *node, fEdges, materials, edgeShader, &edges, collection.get());
        if (fPoints.on && !boxPoints)
            AddPoints(placed, fPoints, materials, pointShader, &points, collection.get());
    }
    if (fEdges.on && boxEdges) {
        collection->setCurrentShaderID(edgeShader);
        AddBoxEdges(request.scene.globalBoundingBox, &edges);
    }
    if (fPoints.on && boxPoints) {
        collection->setCurrentShaderID(pointShader);
        for (const ZYN::PathPoint& corner : CornersOf(request.scene.globalBoundingBox))
            points.AddBall(corner, 2);
    }
    if (fCut.outline.on) {
        collection->setCurrentShaderID(count + kOutlineShaderOffset);
        Drawer outline(collection.get(), fCut.outline);
        const float4 plane(fCut.plane.x, fCut.plane.y, fCut.plane.z, fCut.plane.w);
        for (const QelSectionLine& line :
             QelComputeSectionOutline(request.displayList.rootNode, plane))
            outline.AddTube(PointAt(line.from, kWhite), PointAt(line.to, kWhite));
    }
    collection->endPrimitives();
    collection->setLightCollection(lights);
    fCollection = collection;
    ShowIn(scene);
}

void QelTracedWireframe::UpdateColors(const QelRaytraceRequest& request, bool printPreview) const {
    const QelRenderSettings& settings = request.settings;
    const auto set = [](const QelVector3& color, ZYN::IShader* shader) {
        shader->setParameter("ConstantColor", color.x, color.y, color.z, 1.0f);
    };
    constexpr QelVector3 kPrintPreviewEdges = {0.8f, 0.8f, 0.8f};
    if (fEdgeShader) set(printPreview ? kPrintPreviewEdges : settings.edgeColor, fEdgeShader.get());
    if (fOutlineShader) set(request.renderState.clipPlane.intersectionColor, fOutlineShader.get());
    if (!fPointShader) return;
    set(settings.pointColor, fPointShader.get());
    fPointShader->setParameter("UseVertexColor", settings.point_style == k3DStyleFlat ||
                                                     settings.point_style == k3DStyleSmooth);
}

void QelTracedWireframe::Clear() {
    fCollection = nullptr; // it points at the shaders
    fIsOutdated = true;
    fEdgeShader = fPointShader = fOutlineShader = nullptr;
    fEdges = fPoints = {};
    fCut = {};
}
