#include "gl/passes/QelGLSortedTransparencyHandler.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/cache/QelGLCacher.h"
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
    std::vector<Plane> depthPlanes = DepthPlanesOf(pass.view, items);
    const bool isNew = isSeeThrough != fIsSeeThrough || depthPlanes.size() != fDepthPlanes.size() ||
                       !filter.DrawsWholeMeshes();
    fIsSeeThrough.swap(isSeeThrough);
    if (isNew) Collect(items, filter);
    if (isNew || depthPlanes != fDepthPlanes) {
        fDepthPlanes.swap(depthPlanes);
        Sort(items);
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

// The camera looks along -z.
std::vector<QelGLSortedTransparencyHandler::Plane> QelGLSortedTransparencyHandler::DepthPlanesOf(
    const QelGLView& view, const std::vector<QelDrawItem>& items) {
    std::vector<Plane> planes;
    planes.reserve(items.size());
    for (const QelDrawItem& item : items) {
        const QelSSEMatrix toEye = QelMeshToEye(view, item);
        const auto& columns = toEye.columns;
        planes.push_back({-columns[0].z, -columns[1].z, -columns[2].z, -columns[3].z});
    }
    return planes;
}

void QelGLSortedTransparencyHandler::Collect(const std::vector<QelDrawItem>& items,
                                             const QelFaceFilter& filter) {
    fCorners.clear();
    fSources.clear();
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
                fCorners.push_back(triangle);
                fSources.push_back({i, material});
            }
        });
    }
}

void QelGLSortedTransparencyHandler::Sort(const std::vector<QelDrawItem>& items) {
    std::vector<float> depths(fCorners.size());
    for (size_t i = 0; i < fCorners.size(); i++) {
        const Plane& plane = fDepthPlanes[fSources[i].item];
        const QelVector3* vertices = items[fSources[i].item].mesh->vertex;
        const auto& [a, b, c] = fCorners[i];
        const QelVector3 sum = vertices[a] + vertices[b] + vertices[c];
        depths[i] = plane[0] * sum.x + plane[1] * sum.y + plane[2] * sum.z + 3 * plane[3];
    }
    std::vector<Corners> corners;
    std::vector<Source> sources;
    corners.reserve(fCorners.size());
    sources.reserve(fSources.size());
    for (const uint32_t place : QelFarthestFirst(depths)) {
        corners.push_back(fCorners[place]);
        sources.push_back(fSources[place]);
    }
    fCorners.swap(corners);
    fSources.swap(sources);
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
