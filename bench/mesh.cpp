// Preparing and skinning a mesh of a million triangles. The goals: merging its streams with the
// edges takes less than half a second; skinning on all cores is at least 5 times as fast as on one
// ("speedup").
#include <benchmark/benchmark.h>
#include <tbb/global_control.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Seconds.h"
#include "editing/mesh/QelMeshStreams.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

// A wavy sheet of two triangles for each cell, with separate indices for texture coordinates.
QelMesh* MakeSheet(int cells) {
    const int across = cells + 1, vertices = across * across;
    QelMesh* mesh = QelCreateMesh("sheet", vertices, 2 * cells * cells, vertices, vertices, 0, 0);
    for (int i = 0; i < vertices; i++) {
        const float x = float(i % across) / cells, y = float(i / across) / cells;
        mesh->vertex[i] = {x, y, 0.1f * std::sin(20 * x) * std::cos(20 * y)};
        mesh->normal[i] = {0, 0, 1};
        mesh->texture[i] = {x, y};
    }
    for (int i = 0; i < mesh->faces; i++) {
        const uint32_t a = i / 2 / cells * across + i / 2 % cells, b = a + 1, d = a + across;
        QelMeshFace& face = mesh->face[i];
        face.numPoints = 3;
        face.faceNormal = {0, 0, 1};
        for (uint32_t** indices : {&face.points, &face.normals, &face.textures}) {
            *indices = QelAllocateArray<uint32_t>(3);
            (*indices)[0] = a;
            (*indices)[1] = i % 2 ? d + 1 : b;
            (*indices)[2] = i % 2 ? d : d + 1;
        }
    }
    return mesh;
}

void MergeMillionTriangles(benchmark::State& state) {
    constexpr int kCells = 707;
    for (auto _ : state) {
        QelMesh* mesh = MakeSheet(kCells);
        state.SetIterationTime(Seconds([&] {
            QelMeshUnifyStreams(mesh);
            QelBuildMeshEdges(mesh);
        }));
        QelReleaseRecord(mesh);
    }
}

void SkinMillionVertices(benchmark::State& state) {
    constexpr int kCells = 1000, kBones = 8;
    QelMesh* mesh = MakeSheet(kCells);
    mesh->bones = QelAllocateZeroed<QelMeshBone>(kBones);
    mesh->numBones = kBones;
    for (int bone = 0; bone < kBones; bone++) {
        std::vector<QelMeshBoneWeight> weights;
        for (int i = 0; i < mesh->vertices; i++) {
            const float weight = 1 - std::fabs(mesh->vertex[i].x * (kBones - 1) - bone);
            if (weight > 0) weights.push_back({i, weight});
        }
        mesh->bones[bone].weightCount = int(weights.size());
        mesh->bones[bone].weights = QelAllocateArray<QelMeshBoneWeight>(weights.size());
        std::copy(weights.begin(), weights.end(), mesh->bones[bone].weights);
    }
    std::vector<QelMatrix> pose(kBones, kQelIdentity);
    QelDLBoneInformation bones = {pose.data()};
    QelDLNode node = {};
    node.boneInformation = &bones;
    QelSkinTransformer skin(mesh, &node, 0);

    // Each core keeps its share of the mesh from one run to the next, so the two kinds run in rows.
    const auto skinInARow = [&] {
        constexpr int kRuns = 10;
        skin.BuildSkinnedStreams();
        return Seconds([&] {
                   for (int i = 0; i < kRuns; i++)
                       skin.BuildSkinnedStreams();
               }) /
               kRuns;
    };
    double all = 0, single = 0;
    for (auto _ : state) {
        const double time = skinInARow();
        state.SetIterationTime(time);
        all += time;
        const tbb::global_control oneThread(tbb::global_control::max_allowed_parallelism, 1);
        single += skinInARow();
    }
    state.counters["speedup"] = single / all;
    QelReleaseRecord(mesh);
}

BENCHMARK(MergeMillionTriangles)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SkinMillionVertices)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
