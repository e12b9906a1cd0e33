#include "host/models/ModelReport.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <span>

#include "host/images/TrianglePicture.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/mesh/QelMeshQueries.h"

void PrintModelReport(QelScene* scene) {
    QelSceneComputeBoundingBox(scene);
    std::printf("%-24s %9s %9s %9s %9s %12s\n", "mesh", "vertices", "triangles", "edges", "seams",
                "area");
    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        const std::span edges(mesh->edge, mesh->numEdges);
        const auto seams = std::ranges::count_if(edges, &QelMeshEdge::uvSeam);
        std::printf("%-24.24s %9d %9d %9d %9d %12g\n", mesh->name, mesh->vertices, mesh->triangles,
                    mesh->numEdges, int(seams), QelMeshComputeSurfaceArea(*mesh));
    }
    const QelBoundingBox9& box = scene->globalBoundingBox;
    std::printf("materials: %d; x %g to %g, y %g to %g, z %g to %g\n",
                QelSceneGetMaterialCount(*scene), box.xMin, box.xMax, box.yMin, box.yMax, box.zMin,
                box.zMax);
}

void SaveTextureLayout(const QelScene& scene, const std::string& path) {
    constexpr int kSize = 1024;
    const auto isInSquare = [](const QelVector2& point) {
        return point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1;
    };
    std::map<int, int> tiles; // by material
    const auto forEachFace = [&](const auto& visit) {
        for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
            for (const QelMeshFace& face : std::span(mesh->face, mesh->faces)) {
                if (face.textures && face.numPoints == 3) visit(*mesh, face);
            }
        }
    };
    forEachFace([&](const QelMesh&, const QelMeshFace& face) {
        tiles.try_emplace(face.materialID, int(tiles.size()));
    });

    const int perRow = std::max(1, int(std::ceil(std::sqrt(double(tiles.size())))));
    const float size = float(kSize) / perRow;
    TrianglePicture picture(kSize, kSize);
    forEachFace([&](const QelMesh& mesh, const QelMeshFace& face) {
        const int tile = tiles[face.materialID];
        QelVector3 corners[3];
        bool repeats = false; // the texture, and would cover other materials' squares
        for (int i = 0; i < 3; i++) {
            const QelVector2& point = mesh.texture[face.textures[i]];
            repeats |= !isInSquare(point);
            corners[i] = {(tile % perRow + point.x) * size, (tile / perRow + 1 - point.y) * size,
                          0};
        }
        if (repeats) return;
        // Charts get different colours by the direction of their faces.
        const QelVector3& n = face.faceNormal;
        picture.Draw(corners[0], corners[1], corners[2],
                     {0.55f + 0.45f * n.x, 0.55f + 0.45f * n.y, 0.55f + 0.45f * n.z});
    });
    picture.Save(path);
}
