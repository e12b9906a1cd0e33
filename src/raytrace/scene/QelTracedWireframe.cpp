#include "raytrace/scene/QelTracedWireframe.h"

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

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

    // Nothing when it lies behind the eye. Safe on several threads.
    std::optional<ZYN::Cone> MakeTube(ZYN::PathPoint from, ZYN::PathPoint to,
                                      int32_t shader) const {
        if (fStyle.inPixels) {
            EndBeforeEye(from, &to);
            EndBeforeEye(to, &from);
        }
        const float width = fStyle.size.value;
        if (!Place(width, &from) || !Place(width, &to)) return {};
        return ZYN::Cone{{from, to}, shader};
    }

    // `make(i)` gives the tube of each number below `count`, or nothing, on all threads.
    template <class Make>
    void AddTubes(int32_t count, const Make& make) {
        constexpr int32_t kAtOnce = 1 << 16; // so that they stay in the processor's cache
        constexpr int32_t kOwnThread = 1 << 10;
        std::vector<std::optional<ZYN::Cone>> made(size_t(std::min(count, kAtOnce)));
        std::vector<ZYN::Cone> tubes;
        for (int32_t first = 0; first < count; first += kAtOnce) {
            const int32_t number = std::min(count - first, kAtOnce);
            tbb::parallel_for(tbb::blocked_range<int32_t>(0, number, kOwnThread),
                              [&](const auto& range) {
                                  for (int32_t i = range.begin(); i < range.end(); ++i)
                                      made[size_t(i)] = make(first + i);
                              });
            tubes.clear();
            for (int32_t i = 0; i < number; ++i)
                if (made[size_t(i)]) tubes.push_back(*made[size_t(i)]);
            fCollection.addCones(tubes.data(), int32_t(tubes.size()));
        }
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
              const QelTracedMaterials& materials, int32_t shader, Drawer* drawer) {
    if (node.mesh->numEdges < 1) QelMeshFlagUVSeamEdges(node.mesh);
    const QelMesh& mesh = placed.Mesh();
    const QelEdgeView edgeView = {placed.EyeFor(*style.view), style.creaseAngle.value};
    if (!mesh.edge) return;
    drawer->AddTubes(mesh.numEdges, [&](int32_t i) -> std::optional<ZYN::Cone> {
        const QelMeshEdge& edge = mesh.edge[i];
        const int32_t face = edge.side[0].face;
        if (face < 0 || face >= mesh.faces) return {};
        if (!QelDLIsEdgeVisible(mesh, edge, edgeView, &node, placed.Pose())) return {};
        return drawer->MakeTube(placed.Vertex(edge.side[0].startVertex, style.style),
                                placed.Vertex(edge.side[0].endVertex, style.style),
                                style.style == k3DStyleConstant
                                    ? shader
                                    : materials.IndexOf(mesh.face[face].materialID));
    });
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
    for (const QelMeshFace& face : QelMeshGetFaces(mesh)) {
        collection->setCurrentShaderID(materials.IndexOf(face.materialID));
        for (const uint32_t vertex : QelCornersOf(face)) {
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

void AddBoxEdges(const QelBoundingBox9& box, int32_t shader, Drawer* drawer) {
    const std::vector<ZYN::PathPoint> corners = CornersOf(box);
    drawer->AddTubes(12, [&](int32_t i) {
        const int corner = i % 4, next = (corner + 1) % 4;
        const int ends[3][2] = {{corner, next}, {4 + corner, 4 + next}, {corner, 4 + corner}};
        const auto [from, to] = ends[i / 4];
        return drawer->MakeTube(corners[size_t(from)], corners[size_t(to)], shader);
    });
}

void AddCutOutline(const QelTracedCutMarks& cut, QelDLNode* root, int32_t shader,
                   ZYN::IPrimitiveCollection* collection) {
    Drawer drawer(collection, cut.outline);
    const float4 plane(cut.plane.x, cut.plane.y, cut.plane.z, cut.plane.w);
    const auto lines = QelComputeSectionOutline(root, plane);
    drawer.AddTubes(int32_t(lines.size()), [&](int32_t i) {
        const QelSectionLine& line = lines[size_t(i)];
        return drawer.MakeTube(PointAt(line.from, kWhite), PointAt(line.to, kWhite), shader);
    });
}

// Whether they differ at most in the place from which they are seen. Silhouettes are other edges
// from there.
bool AreSameLines(QelTracedLineStyle a, QelTracedLineStyle b) {
    a.view = b.view = {};
    return a == b && a.creaseAngle.value == 0;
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
    const QelTracedLineStyle edges = QelDescribeEdges(request), points = QelDescribePoints(request);
    const QelTracedCutMarks cut = QelDescribeCutMarks(request);
    const bool haveOnlyMoved = !fIsOutdated && AreSameLines(edges, fEdges) &&
                               AreSameLines(points, fPoints) && !cut.outline.on && !fCut.outline.on;
    fEdges = edges;
    fPoints = points;
    fCut = cut;
    fIsOutdated = false;
    if (!fCollection) fCollection = QelMade(context.createPrimitiveCollection());
    fCollection->beginPrimitives();
    // Also an empty one, since the scene would keep another's if it got none.
    ShowIn(scene);
    if (!fEdges.on && !fPoints.on && !fCut.outline.on) return fCollection->endPrimitives();
    if (!fEdgeShader) fEdgeShader = QelMade(context.createShader(kShaderClass));
    if (!fPointShader) fPointShader = QelMade(context.createShader(kShaderClass));
    if (!fOutlineShader) fOutlineShader = QelMade(context.createShader(kShaderClass));

    ZYN::IPrimitiveCollection* const collection = fCollection.get();
    const int32_t count = int32_t(materials.Shaders().size());
    for (int32_t i = 0; i < count; ++i)
        collection->registerShader(i, materials.Shaders()[i]);
    const int32_t edgeShader = count + kEdgeShaderOffset, pointShader = count + kPointShaderOffset;
    collection->registerShader(edgeShader, fEdgeShader);
    collection->registerShader(pointShader, fPointShader);
    collection->registerShader(count + kOutlineShaderOffset, fOutlineShader);

    Drawer edgeDrawer(collection, fEdges), pointDrawer(collection, fPoints);
    const bool boxEdges = fEdges.style == k3DStyleBoundingBox;
    const bool boxPoints = fPoints.style == k3DStyleBoundingBox;
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (!mesh || !QelDLIsNodeVisible(node)) continue;
        const PlacedMesh placed(*node);
        if (fEdges.on && !boxEdges)
            AddEdges(placed, *node, fEdges, materials, edgeShader, &edgeDrawer);
        if (fPoints.on && !boxPoints)
            AddPoints(placed, fPoints, materials, pointShader, &pointDrawer, collection);
    }
    if (fEdges.on && boxEdges)
        AddBoxEdges(request.scene.globalBoundingBox, edgeShader, &edgeDrawer);
    if (fPoints.on && boxPoints) {
        collection->setCurrentShaderID(pointShader);
        for (const ZYN::PathPoint& corner : CornersOf(request.scene.globalBoundingBox))
            pointDrawer.AddBall(corner, 2);
    }
    if (fCut.outline.on)
        AddCutOutline(fCut, request.displayList.rootNode, count + kOutlineShaderOffset, collection);
    haveOnlyMoved ? collection->endMovedPrimitives() : collection->endPrimitives();
    collection->setLightCollection(lights);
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
