#include "editing/uv/QelUVParameterization.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <new>
#include <set>
#include <span>

#include "base/QelPaths.h"
#include "editing/mesh/QelMeshNormals.h"
#include "editing/mesh/QelMeshStreams.h"
#include "editing/uv/QelUVPacking.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "records/engine/QelMarkerFiles.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshBounds.h"
#include "scene/mesh/QelMeshEdges.h"

namespace {

// The face with the lowest vertex.
uint32_t FindLowestFace(const QelMesh& mesh) {
    uint32_t lowest = 0;
    float y = INFINITY;
    for (int32_t i = 0; i < mesh.faces; ++i) {
        for (const uint32_t vertex : QelCornersOf(mesh.face[i])) {
            if (!QelMeshHasVertex(mesh, vertex) || !(mesh.vertex[vertex].y < y)) continue;
            y = mesh.vertex[vertex].y;
            lowest = uint32_t(i);
        }
    }
    return lowest;
}

// Divides a mesh into charts and packs those of each material.
class Unroller {
public:
    // Setting up a quadtree's memory takes longer than a small mesh, so they share one.
    Unroller(const QelMesh& mesh, float angle, QelLooseGeomElementQuadtree* quadtree)
        : fLayout(mesh), fThreshold(std::cos(angle)), fQuadtree(quadtree) {
        constexpr uint32_t kMaxLevel = 10;
        QelSetUpUVQuadtreeFrame(mesh, kMaxLevel, &fFrame);
    }

    QelUVLayout Run() {
        const uint32_t start = FindLowestFace(fLayout.mesh);
        for (;;) {
            std::vector<QelUVChart> charts = GrowNextMaterial(start);
            if (charts.empty()) return std::move(fLayout);
            const size_t first = fLayout.texCoords.size();
            fLayout.texCoords.resize(charts.back().endTexCoord);
            for (QelUVChart& chart : charts)
                QelUVChartFinalize(&chart, &fLayout);
            Pack(&charts, first);
        }
    }

private:
    // All free faces with the material of the first one.
    std::vector<QelUVChart> GrowNextMaterial(uint32_t start) {
        const QelMesh& mesh = fLayout.mesh;
        std::vector<QelUVChart> charts;
        const auto visit = [&](uint32_t face) {
            if (fLayout.corners[face]) return;
            if (!charts.empty() && charts[0].material != mesh.face[face].materialID) return;
            const uint32_t end =
                charts.empty() ? uint32_t(fLayout.texCoords.size()) : charts.back().endTexCoord;
            charts.push_back(Grow(face, end));
        };
        visit(start);
        for (uint32_t face = 0; face < uint32_t(mesh.faces); ++face)
            visit(face);
        return charts;
    }

    QelUVChart Grow(uint32_t face, uint32_t firstTexCoord) {
        if (!fQuadtree->InitFromFrame(fFrame)) QelThrowMemoryError();
        QelUVChart chart;
        QelUVChartGrow(&chart, &fLayout, face, fThreshold, fQuadtree);
        constexpr size_t kMost = std::numeric_limits<int32_t>::max();
        if (chart.vertices.size() > kMost - firstTexCoord) QelThrowMemoryError();
        chart.firstTexCoord = firstTexCoord;
        chart.endTexCoord = firstTexCoord + uint32_t(chart.vertices.size());
        return chart;
    }

    void Pack(std::vector<QelUVChart>* charts, size_t first) {
        constexpr float kSmallestArea = 1e-12f;
        const std::span texCoords(fLayout.texCoords);
        std::erase_if(*charts, [&](const QelUVChart& chart) {
            if (chart.width * chart.height >= kSmallestArea) return false;
            const uint32_t count = chart.endTexCoord - chart.firstTexCoord;
            std::ranges::fill(texCoords.subspan(chart.firstTexCoord, count), QelVector2{0, 0});
            return true;
        });
        float largest = 0;
        for (const QelUVChart& chart : *charts)
            largest = std::max({largest, chart.width, chart.height});
        std::ranges::sort(*charts, QelUVChartAreaGreater);
        for (QelUVChart& chart : *charts)
            QelUVChartNormalize(&chart, texCoords, largest);

        const QelVector2 size = QelPackUVCharts(*charts, texCoords);
        const float scale = charts->empty() ? 1 : 1 / std::max(size.x, size.y);
        for (QelVector2& point : texCoords.subspan(first))
            point = {scale * point.x, 1 - scale * point.y};
    }

    QelUVLayout fLayout;
    const float fThreshold;
    GRZ::QelGridFrame2D fFrame;
    QelLooseGeomElementQuadtree* const fQuadtree;
};

// Allocates everything before it changes the mesh.
void Install(QelUVLayout layout, QelMesh* mesh) {
    auto* texture = QelAllocateArray<QelVector2>(layout.texCoords.size());
    std::ranges::copy(layout.texCoords, texture);
    QelRelease(&mesh->texture);
    mesh->texture = texture;
    mesh->textures = int32_t(layout.texCoords.size());
    for (int32_t i = 0; i < mesh->faces; ++i) {
        QelMeshFace& face = mesh->face[i];
        if (face.textures != face.points) QelRelease(&face.textures);
        face.textures = layout.corners[i].release();
    }
    mesh->streamsUnified = 0;
}

bool NeedsTexCoords(const QelMesh& mesh, bool replace) {
    if (!mesh.face || mesh.faces < 1 || !mesh.vertex || mesh.vertices < 1) return false;
    if (replace || !mesh.texture || mesh.textures < 1) return true;
    // A single coordinate is useless. Merging the streams has copied it.
    return std::all_of(mesh.texture, mesh.texture + mesh.textures, [&](const QelVector2& point) {
        return point.x == mesh.texture->x && point.y == mesh.texture->y;
    });
}

// The meshes with new texture coordinates, and those they share a texture with.
class SharedTextures {
public:
    void Add(QelMesh* mesh) {
        std::set<int32_t> materials;
        for (const QelMeshFace& face : std::span(mesh->face, mesh->faces))
            materials.insert(face.materialID);
        for (const int32_t material : materials)
            ++fMeshCounts[material];
        fMeshes.push_back(mesh);
    }

    // Meshes with the same material get one cell of its square each.
    void LayOutCells() const {
        std::map<int32_t, int> next;
        for (QelMesh* mesh : fMeshes) {
            const int32_t material = mesh->face[0].materialID;
            const int meshes = fMeshCounts.at(material);
            if (meshes < 2) continue;
            const int perRow = int(std::ceil(std::sqrt(double(meshes))));
            const int number = next[material]++;
            const float cell = 1.0f / perRow;
            for (QelVector2& point : std::span(mesh->texture, mesh->textures))
                point = {cell * point.x + (number % perRow) * cell,
                         cell * point.y + (number / perRow) * cell};
        }
    }

private:
    std::vector<QelMesh*> fMeshes;
    std::map<int32_t, int> fMeshCounts; // by material
};

} // namespace

void QelComputeOldUVParameterization(QelScene* scene, float angle, bool replace,
                                     QelMesh* onlyMesh) {
    if (QelMagicFileExists(kMarkerOldParameterization))
        QelUnrollMeshes(scene, angle, replace, onlyMesh);
}

void QelUnrollMeshes(QelScene* scene, float angle, bool replace, QelMesh* onlyMesh) try {
    SharedTextures shared;
    QelLooseGeomElementQuadtree quadtree;
    const auto isMeant = [&](const QelMesh* mesh) { return !onlyMesh || mesh == onlyMesh; };
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (!isMeant(mesh) || !NeedsTexCoords(*mesh, replace)) continue;
        if (!mesh->edge) QelMeshFlagUVSeamEdges(mesh);
        Install(Unroller(*mesh, angle, &quadtree).Run(), mesh);
        shared.Add(mesh);
    }
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (isMeant(mesh)) QelMeshMarkUVSeams(mesh);
    }
    shared.LayOutCells();
} catch (const std::bad_alloc&) {
    QelThrowMemoryError();
}

void QelSceneParameterizeUVs(QelScene* scene, float angle) {
    QelComputeOldUVParameterization(scene, angle, true, nullptr);
    QelSceneCompleteTextureSpace(scene);
}

void QelSceneCompleteTextureSpace(QelScene* scene) {
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (mesh->vertices < 1 || mesh->faces < 1) continue;
        if (!mesh->streamsUnified) {
            QelMeshClampIndices(mesh); // a mesh with edges of the host's hasn't been prepared
            QelMeshUnifyStreams(mesh, QelMeshGetWinding(*mesh));
            QelMeshFlagUVSeamEdges(mesh);
        }
        QelMeshComputeTangents(mesh, true);
    }
}

void QelSetUpUVQuadtreeFrame(const QelMesh& mesh, uint32_t maxLevel, GRZ::QelGridFrame2D* frame) {
    constexpr float kReach = 3.1f;          // to both sides of a chart's first point
    constexpr float kSmallestSide = 0.002f; // frames can't be much smaller
    const QelVector3 extent = Extent(QelMeshMeasure(mesh, kQelIdentity));
    const float side = std::max(kReach * std::max({extent.x, extent.y, extent.z}), kSmallestSide);
    frame->SetFrame({side, side}, {0, 0}, maxLevel, 1, 1, 1);
}
