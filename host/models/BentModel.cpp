#include "host/models/BentModel.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <span>
#include <stdexcept>
#include <vector>

#include "host/images/TrianglePicture.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

constexpr int kBones = 12;

// A row of bones along the longest side of a box, and the pose that makes an arc of it.
class Spine {
public:
    explicit Spine(const QelBoundingBox9& box) : fCentre(Centre(box)), fExtent(Extent(box)) {
        std::iota(fAxes.begin(), fAxes.end(), 0);
        std::ranges::stable_sort(fAxes, std::greater(), [&](int axis) { return fExtent[axis]; });
    }

    // From the first bone to the last, in radians. A thick model turns less, or its inner side
    // would be pushed through the middle of the arc.
    float Turn() const {
        constexpr float kMost = 2.6f;
        const float thickness = fExtent[fAxes[1]] / fExtent[fAxes[0]];
        return std::min(kMost, 1.5f / thickness);
    }

    // Each position follows the two bones beside it.
    void AddBones(QelMesh* mesh) const {
        mesh->bones = QelAllocateZeroed<QelMeshBone>(kBones);
        mesh->numBones = kBones;
        for (int bone = 0; bone < kBones; bone++) {
            auto* weights = QelAllocateArray<QelMeshBoneWeight>(mesh->vertices);
            int count = 0;
            for (int i = 0; i < mesh->vertices; i++) {
                const float weight = 1 - std::fabs(PlaceAlong(mesh->vertex[i]) - bone);
                if (weight > 0) weights[count++] = {i, weight};
            }
            mesh->bones[bone].weights = weights;
            mesh->bones[bone].weightCount = count;
        }
    }

    // The arc opens towards the second longest side.
    std::array<QelMatrix, kBones> Pose() const {
        std::array<QelMatrix, kBones> pose;
        const float radius = fExtent[fAxes[0]] / Turn();
        for (int bone = 0; bone < kBones; bone++) {
            const float angle = Turn() * (float(bone) / (kBones - 1) - 0.5f);
            const float c = std::cos(angle), s = std::sin(angle);
            const int along = fAxes[0], up = fAxes[1];
            QelMatrix& matrix = pose[bone] = kQelIdentity;
            matrix[along * 4 + along] = matrix[up * 4 + up] = c;
            matrix[along * 4 + up] = s;
            matrix[up * 4 + along] = -s;
            // Takes the bone's place on the straight line to its place on the arc.
            const float from = fCentre[along] + radius * angle;
            matrix[12 + along] = fCentre[along] + radius * s - (c * from - s * fCentre[up]);
            matrix[12 + up] = fCentre[up] + radius * (1 - c) - (s * from + c * fCentre[up]);
        }
        return pose;
    }

    // The arc's plane from the front: x to the right, y up, z towards the viewer.
    QelVector3 ToView(const QelVector3& p) const {
        const bool isRightHanded = fAxes[1] == (fAxes[0] + 1) % 3;
        return {p[fAxes[0]], p[fAxes[1]], isRightHanded ? p[fAxes[2]] : -p[fAxes[2]]};
    }

private:
    // 0 at the first bone, kBones - 1 at the last.
    float PlaceAlong(const QelVector3& position) const {
        const int axis = fAxes[0];
        const float place = (position[axis] - fCentre[axis]) / fExtent[axis] + 0.5f;
        return std::clamp(place, 0.0f, 1.0f) * (kBones - 1);
    }

    QelVector3 fCentre;
    QelVector3 fExtent;
    std::array<int, 3> fAxes; // the longest first
};

// The corners of all triangles, three for each, as the viewer sees the bent meshes.
std::vector<QelVector3> BendTriangles(QelScene* scene) {
    const Spine spine(scene->globalBoundingBox);
    auto pose = spine.Pose();
    QelDLBoneInformation bones = {pose.data()};
    QelDLNode node = {};
    node.boneInformation = &bones;
    std::vector<QelVector3> corners;
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        if (!mesh->numBones) spine.AddBones(mesh);
        const QelSkinTransformer skin(mesh, &node, kQelSkinVertexStreams);
        const QelVector3* positions = skin.GetSkinnedVertices();
        if (!positions) throw std::runtime_error("The engine can't bend the model");
        for (const uint32_t vertex : std::span(mesh->triangle, 3 * size_t(mesh->triangles)))
            corners.push_back(spine.ToView(positions[vertex]));
    }
    return corners;
}

float LightOn(const QelVector3 (&triangle)[3]) {
    const QelVector3 normal =
        Normalized(Cross(triangle[1] - triangle[0], triangle[2] - triangle[0]), {0, 0, 1});
    return 0.25f + 0.75f * std::fabs(0.8f * normal.z + 0.6f * normal.y);
}

} // namespace

void SaveBentModel(QelScene* scene, const std::string& path) {
    constexpr float kWidth = 960, kHeight = 720, kFilled = 0.9f;
    const std::vector<QelVector3> corners = BendTriangles(scene);
    TrianglePicture picture(kWidth, kHeight);
    if (corners.empty()) return picture.Save(path);

    const auto [left, right] = std::ranges::minmax(corners, {}, &QelVector3::x);
    const auto [low, high] = std::ranges::minmax(corners, {}, &QelVector3::y);
    const float scale = kFilled * std::min(kWidth / (right.x - left.x), kHeight / (high.y - low.y));
    const QelVector3 middle = {(left.x + right.x) / 2, (low.y + high.y) / 2, 0};
    for (size_t i = 0; i < corners.size(); i += 3) {
        QelVector3 triangle[3];
        for (int k = 0; k < 3; k++) {
            const QelVector3& p = corners[i + k];
            triangle[k] = {kWidth / 2 + scale * (p.x - middle.x),
                           kHeight / 2 - scale * (p.y - middle.y), scale * p.z};
        }
        const float light = LightOn(triangle);
        picture.Draw(triangle[0], triangle[1], triangle[2], {light, 0.8f * light, 0.6f * light});
    }
    picture.Save(path);
}
