#include "host/models/CreaseNormals.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <map>
#include <vector>

#include "math/QelSSEVector.h"
#include "math/QelScalar.h"
#include "scene/lists/QelSceneMemory.h"

namespace {

// A polygon whose sides cross may have no area and so no direction.
float4 DirectionOf(const float4& areaNormal) { return Normalized(areaNormal, FLT_MIN); }

// Longer for larger faces, so that they count more.
float4 AreaNormal(const QelMesh& mesh, const QelMeshFace& face) {
    const auto corner = [&](int i) {
        const QelVector3& p = mesh.vertex[face.points[i]];
        return float4(p.x, p.y, p.z, 0);
    };
    float4 normal(0.0f);
    for (int i = 2; i < face.numPoints; i++)
        normal += Cross(corner(i - 1) - corner(0), corner(i) - corner(0));
    return normal;
}

// Each face at a corner is compared with each, and at the tip of a cone there may be thousands. So
// those that look the same way within a degree are added up. Returns the numbers of the sums.
std::vector<int> JoinAlike(const std::vector<int>& faces, std::vector<float4>* faceNormals,
                           std::vector<float4>* directions) {
    constexpr float kStepsPerUnit = 100;
    std::map<std::array<long, 3>, int> sums;
    for (const int face : faces) {
        const float4 direction = (*directions)[face], steps = direction * float4(kStepsPerUnit);
        const auto [sum, isNew] =
            sums.try_emplace({std::lround(steps.x), std::lround(steps.y), std::lround(steps.z)},
                             int(faceNormals->size()));
        if (isNew) {
            faceNormals->push_back(float4(0.0f));
            directions->push_back(direction);
        }
        (*faceNormals)[sum->second] += (*faceNormals)[face];
    }
    std::vector<int> joined;
    for (const auto& [steps, sum] : sums)
        joined.push_back(sum);
    return joined;
}

} // namespace

void AddCreaseNormals(QelMesh* mesh, float degrees) {
    if (mesh->normals) return;
    std::vector<float4> faceNormals, directions;
    std::vector<std::vector<int>> facesAt(mesh->vertices);
    for (int i = 0; i < mesh->faces; i++) {
        const QelMeshFace& face = mesh->face[i];
        faceNormals.push_back(AreaNormal(*mesh, face));
        directions.push_back(DirectionOf(faceNormals.back()));
        for (int corner = 0; corner < face.numPoints; corner++)
            facesAt[face.points[corner]].push_back(i);
    }

    constexpr size_t kManyFaces = 1000;
    for (std::vector<int>& faces : facesAt)
        if (faces.size() > kManyFaces) faces = JoinAlike(faces, &faceNormals, &directions);

    const float smallestCosine = std::cos(QelDegToRad(degrees));
    std::vector<QelVector3> normals;
    for (int i = 0; i < mesh->faces; i++) {
        QelMeshFace& face = mesh->face[i];
        face.normals = QelAllocateArray<uint32_t>(face.numPoints);
        for (int corner = 0; corner < face.numPoints; corner++) {
            float4 sum(0.0f);
            for (int neighbour : facesAt[face.points[corner]]) {
                if (Dot3(directions[i], directions[neighbour]) >= smallestCosine)
                    sum += faceNormals[neighbour];
            }
            const float4 normal = DirectionOf(sum);
            face.normals[corner] = static_cast<uint32_t>(normals.size());
            normals.push_back({normal.x, normal.y, normal.z});
        }
    }
    mesh->normal = QelAllocateArray<QelVector3>(normals.size());
    std::copy(normals.begin(), normals.end(), mesh->normal);
    mesh->normals = static_cast<int32_t>(normals.size());
}
