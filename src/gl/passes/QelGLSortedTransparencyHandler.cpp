#include "gl/passes/QelGLSortedTransparencyHandler.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/materials/QelMaterialBinders.h"
#include "gl/meshes/QelTriangleRanges.h"
#include "gl/passes/QelDrawScene.h"
#include "gl/passes/QelFarthestFirst.h"
#include "math/QelVector.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"

namespace {

std::vector<bool> FindSeeThrough(const QelMaterialStore& materials) {
    std::vector<bool> isSeeThrough(size_t(materials.Count()));
    for (int i = 0; i < materials.Count(); i++)
        isSeeThrough[size_t(i)] = materials.IsSeeThrough(i);
    return isSeeThrough;
}

using Triangle = std::array<uint32_t, 3>;

QelVector3 CentreOf(const QelVector3* vertices, const Triangle& t) {
    return (vertices[t[0]] + vertices[t[1]] + vertices[t[2]]) * (1.0f / 3);
}

// Whether two triangles share an edge and lie in one plane.
bool AreHalvesOfQuad(const QelVector3* vertices, const Triangle& a, const Triangle& b) {
    const auto isShared = [&](uint32_t corner) { return std::ranges::count(b, corner) > 0; };
    if (std::ranges::count_if(a, isShared) != 2) return false;
    const auto normalOf = [&](const Triangle& t) {
        return Normalized(Cross(vertices[t[1]] - vertices[t[0]], vertices[t[2]] - vertices[t[0]]));
    };
    return Dot(normalOf(a), normalOf(b)) > 0.99999f;
}

} // namespace

bool QelGLSortedTransparencyHandler::Serves(const QelGLPass& pass,
                                            const QelRenderMode& mode) const {
    const bool isLit = mode.shading == k3DStyleFlat || mode.shading == k3DStyleSmooth;
    return isLit && mode.primitive == QelPrimitive::kTriangles && !pass.target.interactive &&
           pass.scene.state->faceListCount < 0 && pass.caches.Materials().AnySeeThrough();
}

void QelGLSortedTransparencyHandler::Draw(const QelGLPass& pass, const QelRenderMode& mode,
                                          const QelFaceFilter& filter) {
    if (!pass.scene.displayList) return;
    const std::vector<QelDrawItem> items = QelWalkScene(pass.scene.displayList->rootNode);
    std::vector<bool> isSeeThrough = FindSeeThrough(pass.caches.Materials());
    std::vector<Planes> depthPlanes = DepthPlanesOf(pass.view, items);
    const bool isNew = isSeeThrough != fIsSeeThrough || depthPlanes.size() != fDepthPlanes.size() ||
                       !filter.DrawsWholeMeshes();
    fIsSeeThrough.swap(isSeeThrough);
    if (isNew) Collect(items, filter);
    if (isNew || depthPlanes != fDepthPlanes) {
        fDepthPlanes.swap(depthPlanes);
        Sort();
    }
    if (fCorners.empty()) return;

    const QelScenePassState state(pass, mode);
    // The order is that of the triangles' centres. Where it is wrong for a part of a large one, a
    // colour is mixed too early; with depth, what lies behind would be missing.
    glDepthMask(GL_FALSE);
    DrawRuns(pass, mode, filter, items);
    if (!mode.pushedBack && !pass.target.depthIsRead) return;
    QelRenderMode depthOnly = mode;
    depthOnly.shading = k3DStyleDepthNoColor;
    depthOnly.lit = false;
    glDepthMask(GL_TRUE);
    DrawRuns(pass, depthOnly, filter, items);
}

// The distance from the eye tells which side of a pane is the nearer one. The depth doesn't, where
// one looks across it from the side of the picture.
std::vector<QelGLSortedTransparencyHandler::Planes> QelGLSortedTransparencyHandler::DepthPlanesOf(
    const QelGLView& view, const std::vector<QelDrawItem>& items) {
    std::vector<Planes> planes;
    planes.reserve(items.size());
    for (const QelDrawItem& item : items) {
        const QelSSEMatrix toEye = QelMeshToEye(view, item);
        const auto& [a, b, c, d] = toEye.columns;
        Planes& own = planes.emplace_back();
        own[2] = {-a.z, -b.z, -c.z, -d.z}; // the camera looks along -z
        if (view.camera->IsOrthographic()) continue;
        own[0] = {a.x, b.x, c.x, d.x};
        own[1] = {a.y, b.y, c.y, d.y};
    }
    return planes;
}

void QelGLSortedTransparencyHandler::Collect(const std::vector<QelDrawItem>& items,
                                             const QelFaceFilter& filter) {
    fCorners.clear();
    fSources.clear();
    fCentres.clear();
    bool isHalf = false; // of a quad: the last triangle
    for (uint32_t i = 0; i < items.size(); i++) {
        const QelMesh& mesh = *items[i].mesh;
        if (QelOnlyCatchesShadows(items[i]) || !mesh.triangle || mesh.isVolume) continue;
        const QelTriangleRanges ranges(mesh);
        filter.ForEachFace(items[i], [&](int face) {
            const int32_t material = std::max(int32_t(mesh.face[face].materialID), 0);
            if (size_t(material) >= fIsSeeThrough.size() || !fIsSeeThrough[size_t(material)])
                return;
            for (const Corners& triangle : ranges.TrianglesOf(face)) {
                if (std::ranges::max(triangle) >= uint32_t(mesh.vertices)) continue;
                const Source source = {i, material};
                QelVector3 centre = CentreOf(mesh.vertex, triangle);
                // Large quads, cut along different diagonals, would hide parts of each other: the
                // two sides of a pane, say.
                isHalf = !isHalf && !fSources.empty() && fSources.back() == source &&
                         AreHalvesOfQuad(mesh.vertex, fCorners.back(), triangle);
                if (isHalf) fCentres.back() = centre = (fCentres.back() + centre) * 0.5f;
                fCorners.push_back(triangle);
                fSources.push_back(source);
                fCentres.push_back(centre);
            }
        });
    }
}

void QelGLSortedTransparencyHandler::Sort() {
    std::vector<float> depths(fCentres.size());
    for (size_t i = 0; i < fCentres.size(); i++) {
        const Planes& planes = fDepthPlanes[fSources[i].item];
        const auto distance = [&centre = fCentres[i]](const std::array<float, 4>& plane) {
            return plane[0] * centre.x + plane[1] * centre.y + plane[2] * centre.z + plane[3];
        };
        const float x = distance(planes[0]), y = distance(planes[1]), z = distance(planes[2]);
        depths[i] = std::copysign(std::sqrt(x * x + y * y + z * z), z);
    }
    const std::vector<uint32_t> order = QelFarthestFirst(depths);
    const auto arrange = [&](auto& values) {
        auto arranged = values;
        std::ranges::transform(order, arranged.begin(), [&](uint32_t i) { return values[i]; });
        values.swap(arranged);
    };
    arrange(fCorners);
    arrange(fSources);
    arrange(fCentres);
}

void QelGLSortedTransparencyHandler::DrawRuns(const QelGLPass& pass, const QelRenderMode& mode,
                                              const QelFaceFilter& filter,
                                              const std::vector<QelDrawItem>& items) const {
    const auto materials = QelMakeMaterialBinder(pass, mode, QelMaterialShare::kSeeThrough);
    const QelDrawItem* current = nullptr;
    const QelGLVertexBuffer* buffer = nullptr; // null: the current item isn't drawn
    for (size_t first = 0, next; first < fSources.size(); first = next) {
        const Source source = fSources[first];
        next = first + 1;
        while (next < fSources.size() && fSources[next] == source)
            next++;
        if (const QelDrawItem& item = items[source.item]; &item != current) {
            current = &item;
            buffer = filter.Wants(item) ? pass.caches.Geometry().Get(item) : nullptr;
            if (!buffer) continue;
            glLoadMatrixf(QelMeshToEye(pass.view, item).Data());
            materials->Begin(item);
        }
        if (buffer && materials->Bind(source.material))
            buffer->DrawTriangles({fCorners[first].data(), 3 * (next - first)});
    }
}
