#include <gtest/gtest.h>

#include <algorithm>
#include <ctime>
#include <numbers>
#include <span>

#include "editing/animation/QelAnimationFrames.h"
#include "editing/mesh/QelMeshNormals.h"
#include "editing/mesh/QelMeshPreparation.h"
#include "editing/operations/QelMeshMerging.h"
#include "editing/operations/QelSceneTransforms.h"
#include "math/QelVector.h"
#include "scene/camera/QelCameras.h"
#include "scene/contents/QelSceneBounds.h"
#include "scene/lights/QelLights.h"
#include "scene/mesh/QelMeshEdges.h"
#include "scene/mesh/QelMeshTriangulation.h"
#include "tests/scene/HostScene.h"

namespace {

void ExpectPoint(const QelVector3& point, float x, float y, float z) {
    EXPECT_NEAR(point.x, x, 1e-5f);
    EXPECT_NEAR(point.y, y, 1e-5f);
    EXPECT_NEAR(point.z, z, 1e-5f);
}

QelVector3 Place(const QelMesh& mesh, int vertex) {
    const QelVector3 place = mesh.vertex[vertex];
    return mesh.hasObjectMatrix ? TransformPoint(mesh.objectMatrix, place) : place;
}

TEST(SceneTransform, MovesVerticesWithoutAnimation) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    mesh->hasObjectMatrix = 1;
    mesh->objectMatrix = Scaling({2, 2, 2});
    const QelMatrix matrix = mesh->objectMatrix;
    QelMesh* ground = scene.AddBox("ground", 0, 1);
    ground->meshKind = kQelMeshGroundPlane;
    QelCamera* camera = QelCreateCamera();
    camera->position = {1, 2, 3};
    QelAppendRecord(&scene->cameraList, camera);

    QelSceneTransform(scene.Get(), QelSSEMatrix::Translation(10, 0, 0));
    EXPECT_FALSE(memcmp(&matrix, &mesh->objectMatrix, sizeof(matrix)));
    ExpectPoint(mesh->vertex[7], 6, 1, 1);
    ExpectPoint(Place(*mesh, 7), 12, 2, 2);
    ExpectPoint(ground->vertex[0], 0, 0, 0);
    ExpectPoint(camera->position, 11, 2, 3);

    mesh->objectMatrix = {}; // can't be undone: the mesh stays where it is
    QelSceneTransform(scene.Get(), QelSSEMatrix::Translation(10, 0, 0));
    ExpectPoint(mesh->vertex[7], 6, 1, 1);
}

TEST(SceneTransform, MovesMatricesAndKeysWithAnimation) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    QelMesh* child = scene.AddBox("child", 0, 1);
    QelAnimation* node = scene.AddNode("joint", 1);
    QelAnimationSetTrack(kQelPositionTrack, node, QelCreateAnimationTrack(0, 2));
    node->tracks[0]->keys[1].value = {0, 5, 0};
    node->restMatrix = kQelIdentity;
    scene.AddNode("child", 2, 1);
    QelAnimation* skeleton = scene.AddNode("skeleton", 3);
    skeleton->isSkeletonRoot = skeleton->hasPlacement = 1;
    skeleton->restMatrix = skeleton->placement = kQelIdentity;

    QelSceneTransform(scene.Get(), QelSSEMatrix::Translation(10, 0, 0));
    ExpectPoint(mesh->vertex[0], 0, 0, 0);
    ExpectPoint(Place(*mesh, 0), 10, 0, 0);
    ExpectPoint(Place(*child, 0), 10, 0, 0);
    ExpectPoint(node->tracks[0]->keys[0].value, 10, 0, 0);
    ExpectPoint(node->tracks[0]->keys[1].value, 10, 5, 0);
    EXPECT_TRUE(node->hasPlacement);
    EXPECT_EQ(skeleton->placement[12], 10);
}

// Who plays the scene takes a node whose parent is missing for a root.
TEST(SceneTransform, MovesTheKeysOfNodesWithoutTheirParent) {
    HostScene scene;
    const QelMesh* mesh = scene.AddBox("box", 0, 1);
    QelAnimation* node = scene.AddNode("box", 1, 99);
    QelAnimationSetTrack(kQelPositionTrack, node, QelCreateAnimationTrack(0, 1));
    QelSceneTransform(scene.Get(), Translation({10, 0, 0}));
    ExpectPoint(Place(*mesh, 0), 10, 0, 0);
    ExpectPoint(node->tracks[0]->keys[0].value, 10, 0, 0);
}

TEST(SceneTransform, MovesTheKeysOfTheGroundPlane) {
    HostScene scene;
    scene.AddBox("ground", 0, 1)->meshKind = kQelMeshGroundPlane;
    QelAnimation* node = scene.AddNode("ground", 1);
    QelAnimationSetTrack(kQelPositionTrack, node, QelCreateAnimationTrack(0, 1));
    QelSceneTransform(scene.Get(), Translation({10, 0, 0}));
    ExpectPoint(node->tracks[0]->keys[0].value, 10, 0, 0);
    EXPECT_FALSE(node->hasPlacement);
}

// A body whose bones have keys, but none for their size; the hip may have none at all. Some hosts
// put a root above the skeleton.
class Character {
public:
    Character(bool hasSkeletonRoot, bool hasStiffHip) {
        const uint32_t root = hasSkeletonRoot ? 9 : kQelNoAnimationParent;
        fBody = fScene.AddBox("body", 2, 6);
        fScene.AddNode("body", 1, root);
        fHip = fScene.AddNode("hip", 2, root);
        fKnee = fScene.AddNode("knee", 3, 2);
        for (QelAnimation* bone : {fHip, fKnee}) {
            if (bone == fHip && hasStiffHip) continue;
            QelAnimationTrack* turns = QelCreateAnimationTrack(0, 2);
            turns->keys[1].angle = 0.5f;
            turns->keys[1].value = {0, 0, 1};
            QelAnimationSetTrack(kQelRotationTrack, bone, turns);
        }
        QelAnimationSetTrack(kQelPositionTrack, fKnee, QelCreateAnimationTrack(0, 2));
        fKnee->tracks[0]->keys[0].value = fKnee->tracks[0]->keys[1].value = {0, -3, 1};
        if (hasSkeletonRoot) {
            fRoot = fScene.AddNode("skeleton", 9);
            fRoot->nodeType = 7;
            fRoot->isSkeletonRoot = 1;
        }
        // Hosts don't give one to every node.
        if (hasStiffHip) fKnee->restMatrix = kQelIdentity;
    }

    QelScene* Scene() { return fScene.Get(); }

    // Corners of the body and ends of the leg at both frames.
    std::vector<QelVector3> Places() const {
        const QelSSEMatrix root = fRoot && fRoot->hasPlacement ? fRoot->placement : kQelIdentity;
        std::vector<QelVector3> places;
        for (int i = 0; i < fBody->vertices; ++i)
            places.push_back(Place(*fBody, i));
        for (const int frame : {0, 1}) {
            const bool isPlaced = !fHip->tracks[1] && fHip->hasPlacement;
            const QelSSEMatrix hip =
                root * (isPlaced ? fHip->placement : QelAnimationEvaluateFrame(*fHip, frame, {}));
            const QelSSEMatrix knee = hip * QelAnimationEvaluateFrame(*fKnee, frame, {});
            for (const QelSSEMatrix& bone : {hip, knee})
                places.push_back(TransformPoint(bone, {1, 2, 3}));
        }
        return places;
    }

private:
    HostScene fScene;
    QelMesh* fBody;
    QelAnimation *fHip, *fKnee, *fRoot = nullptr;
};

TEST(SceneTransform, TakesCharactersAlong) {
    constexpr QelBoundingBox9 kBox = {2, 6, 4, 2, 6, 4, 2, 6, 4};
    const QelSSEMatrix fit = Scaling({0.5f, 0.5f, 0.5f}) * Translation({-2, -2, -4});
    for (const int kind : {0, 1, 2, 3, 4, 5, 6, 7}) {
        SCOPED_TRACE(kind);
        const bool fitsToSize = kind & 1;
        Character character(kind & 2, kind & 4);
        const std::vector<QelVector3> before = character.Places();
        if (fitsToSize)
            EXPECT_FLOAT_EQ(QelSceneFitToSize(4, character.Scene(), 1, &kBox), 0.5f);
        else
            QelSceneTransform(character.Scene(), fit);
        const std::vector<QelVector3> after = character.Places();
        for (size_t i = 0; i < before.size(); ++i) {
            SCOPED_TRACE(i);
            const QelVector3 expected = TransformPoint(fit, before[i]);
            ExpectPoint(after[i], expected.x, expected.y, expected.z);
        }
    }
}

// A mesh that has no matrix yet is where its nodes place it.
TEST(SceneTransform, KeepsThePlacementsOfNodes) {
    HostScene scene;
    QelMesh* box = scene.AddBox("box", 0, 1);
    QelMesh* child = scene.AddBox("child", 0, 1);
    QelAnimation* nodes[] = {scene.AddNode("box", 1), scene.AddNode("group", 2),
                             scene.AddNode("child", 3, 2)};
    for (QelAnimation* node : nodes) {
        node->hasPlacement = 1;
        node->placement = Translation({5, 0, 0});
    }
    for (const float moved : {0, 1}) { // the second time, the meshes have a matrix
        QelSceneTransform(scene.Get(), moved ? Translation({1, 0, 0})
                                             : Scaling({2, 2, 2}) * Translation({1, 0, 0}));
        ExpectPoint(TransformPoint(nodes[0]->placement, {1, 1, 1}), 14 + moved, 2, 2);
        ExpectPoint(TransformPoint(nodes[1]->placement, {1, 1, 1}), 14 + moved, 2, 2);
        ExpectPoint(TransformPoint(nodes[2]->placement, {1, 1, 1}), 6, 1, 1); // with the group
        ExpectPoint(Place(*box, 7), 14 + moved, 2, 2);
        ExpectPoint(Place(*child, 7), 24 + moved, 2, 2);
    }
}

TEST(SceneTransform, MovesThousandsOfPartsQuickly) {
    constexpr int kParts = 40'000;
    HostScene scene;
    QelMesh** lastMesh = &scene->meshList;
    QelAnimation** lastNode = &scene->animationList;
    for (int i = 0; i < kParts; ++i) {
        const std::string name = "part " + std::to_string(i);
        *lastMesh = QelCreateMesh(name.c_str(), 0, 0, 0, 0, 0, 0);
        *lastNode = QelCreateAnimation();
        strcpy((*lastNode)->name, name.c_str());
        (*lastNode)->parentId = kQelNoAnimationParent;
        (*lastNode)->hasPlacement = 1;
        lastMesh = &(*lastMesh)->next;
        lastNode = &(*lastNode)->next;
    }
    const std::clock_t start = std::clock();
    QelSceneTransform(scene.Get(), Translation({1, 0, 0}));
    QelSceneComputeBoundingBox(scene.Get());
    EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
    EXPECT_EQ(scene->meshList->objectMatrix[12], 1);
}

TEST(SceneTransform, EndsWhereParentsFormACircle) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 0, 1);
    for (QelAnimation* node : {scene.AddNode("box", 1, 2), scene.AddNode("group", 2, 1)}) {
        node->hasPlacement = 1;
        node->placement = Translation({5, 0, 0});
    }
    scene.AddNode("other", 3);
    QelSceneTransform(scene.Get(), Translation({1, 0, 0}));
    ExpectPoint(Place(*mesh, 0), 6, 0, 0);
}

TEST(SceneTransform, FitsAndMergesWhatNodesPlaceWhereItIsMeasured) {
    for (const bool merges : {false, true}) {
        HostScene scene;
        scene.AddBox("chair", 0, 1);
        QelAnimation* chair = scene.AddNode("chair", 1, 2);
        for (QelAnimation* node : {chair, scene.AddNode("room", 2)}) {
            node->hasPlacement = 1;
            node->placement = Translation({5, 0, 0});
        }
        chair->hasPivot = 1;
        chair->pivot = {0, 2, 0};
        const QelBoundingBox9& box = scene->globalBoundingBox;
        QelSceneComputeBoundingBox(scene.Get());
        ExpectPoint({box.xMin, box.yMin, box.zCentre}, 10, -2, 0.5f);
        if (merges)
            QelSceneMergeMeshes(scene.Get(), -1);
        else
            QelSceneFitToSize(4, scene.Get(), 1, nullptr);
        QelSceneComputeBoundingBox(scene.Get());
        if (merges)
            ExpectPoint({box.xMin, box.yMin, box.zCentre}, 10, -2, 0.5f);
        else
            ExpectPoint({box.xMin, box.yMin, box.yMax}, 0, 0, 2);
    }
}

TEST(SceneTransform, LeavesPivotsWhereTheyAreInTheirMesh) {
    const QelBoundingBox9 box = {2, 6, 4, 2, 6, 4, 2, 6, 4};
    const QelSSEMatrix fit = Scaling({0.5f, 0.5f, 0.5f}) * Translation({-2, -2, -4});
    for (const int kind : {0, 1, 2, 3}) {
        SCOPED_TRACE(kind);
        HostScene scene;
        QelMesh* mesh = scene.AddBox("box", 2, 6);
        mesh->hasObjectMatrix = 1;
        mesh->objectMatrix = Translation({1, 2, 3}) * RotationZ(0.5f);
        QelAnimation* node = scene.AddNode("box", 1);
        node->hasPivot = 1;
        node->pivot = {1, 2, 3};
        node->hasPlacement = kind & 1; // as in an animation
        const auto corner = [&] {
            return TransformPoint(mesh->objectMatrix, mesh->vertex[7] - node->pivot);
        };
        const QelVector3 expected = TransformPoint(fit, corner());
        if (kind & 2)
            QelSceneFitToSize(4, scene.Get(), 1, &box);
        else
            QelSceneTransform(scene.Get(), fit);
        ExpectPoint(corner(), expected.x, expected.y, expected.z);
    }
}

// Which way the faces, their triangles and the mesh's triangles run. They enclose the origin.
void ExpectOutward(const QelMesh& mesh) {
    const auto expectOutward = [&](uint32_t a, uint32_t b, uint32_t c) {
        const QelVector3 *v = mesh.vertex, normal = Cross(v[b] - v[a], v[c] - v[a]);
        EXPECT_GT(Dot(normal, v[a]), 0);
    };
    for (const QelMeshFace& face : std::span(mesh.face, mesh.faces)) {
        expectOutward(face.points[0], face.points[1], face.points[2]);
        for (uint32_t i = 0; face.triangleCorners && i < face.numTriangles; ++i) {
            const uint32_t* corners = face.triangleCorners + 3 * i;
            expectOutward(face.points[corners[0]], face.points[corners[1]],
                          face.points[corners[2]]);
        }
        for (int i = 0; mesh.edge && i < 3; ++i) {
            const QelMeshHalfEdge* side = QelMeshGetHalfEdge(mesh, face.halfEdgeIndexes[i]);
            ASSERT_TRUE(side);
            EXPECT_EQ(side->startVertex, face.points[i]);
            EXPECT_EQ(QelMeshGetHalfEdge(mesh, side->next)->startVertex, side->endVertex);
        }
    }
    for (int i = 0; i < mesh.triangles; ++i)
        expectOutward(mesh.triangle[3 * i], mesh.triangle[3 * i + 1], mesh.triangle[3 * i + 2]);
}

TEST(SceneTransform, MirrorsWithoutTurningFacesInsideOut) {
    for (const bool isPrepared : {false, true}) {
        HostScene scene;
        QelMesh* mesh = scene.AddBox("box", -1, 1);
        for (QelMeshFace& face : std::span(mesh->face, mesh->faces))
            QelTriangulateFace(&face, mesh->vertex);
        if (isPrepared) QelPrepareMesh(mesh, {});
        ExpectOutward(*mesh);
        QelSceneTransform(scene.Get(), Scaling({-1, 1, 1}));
        ExpectOutward(*mesh);
    }
}

// The preparation keeps the normals that a host has supplied, and turns the triangles by them.
TEST(SceneTransform, TurnsTheNormalsOfWhatItTurns) {
    for (const QelSSEMatrix& turn : {Scaling({-2, 2, 2}), RotationZ(3)}) {
        HostScene scene;
        QelMesh* mesh = scene.AddBox("box", -1, 1);
        mesh->normals = mesh->vertices;
        mesh->normal = QelAllocateArray<QelVector3>(mesh->normals);
        std::transform(mesh->vertex, mesh->vertex + mesh->vertices, mesh->normal,
                       [](const QelVector3& corner) { return Normalized(corner); });
        for (QelMeshFace& face : std::span(mesh->face, mesh->faces))
            face.normals = face.points;
        QelSceneTransform(scene.Get(), turn);
        QelPrepareMesh(mesh, {});
        ExpectOutward(*mesh);
        for (int i = 0; i < mesh->vertices; ++i)
            EXPECT_GT(Dot(mesh->normal[i], Normalized(mesh->vertex[i])), 0.99f);
    }
}

// Creases and bump maps go by these, and a prepared mesh isn't prepared again.
TEST(SceneTransform, TurnsFaceNormalsAndTangentsOfPreparedMeshes) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", -1, 1);
    mesh->textures = mesh->vertices;
    mesh->texture = QelAllocateArray<QelVector2>(mesh->textures);
    for (int i = 0; i < mesh->vertices; ++i)
        mesh->texture[i] = {mesh->vertex[i].x + mesh->vertex[i].z, mesh->vertex[i].y};
    for (QelMeshFace& face : std::span(mesh->face, mesh->faces))
        face.textures = face.points;
    QelPrepareMesh(mesh, {});
    QelSceneTransform(scene.Get(), RotationZ(1) * Scaling({-2, 2, 2}));

    const std::vector<QelMeshFace> faces(mesh->face, mesh->face + mesh->faces);
    const std::vector<QelVector3> tangents(mesh->tangent, mesh->tangent + mesh->tangents),
        binormals(mesh->binormal, mesh->binormal + mesh->binormals);
    for (int i = 0; i < mesh->faces; ++i) {
        QelMeshComputeFaceNormal(mesh, i);
        EXPECT_TRUE(NearlyEqual(faces[i].faceNormal, mesh->face[i].faceNormal, 0.01));
    }
    QelMeshComputeTangents(mesh, true);
    for (int i = 0; i < mesh->vertices; ++i) {
        EXPECT_TRUE(NearlyEqual(tangents[i], mesh->tangent[i], 0.01));
        EXPECT_TRUE(NearlyEqual(binormals[i], mesh->binormal[i], 0.01));
    }
}

TEST(SceneTransform, MeasuresTheCreasesOfWhatItFlattens) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", -1, 1);
    QelPrepareMesh(mesh, {});
    constexpr float kEighthTurn = std::numbers::pi_v<float> / 4; // leaves the axes of one length
    QelSceneTransform(scene.Get(), Scaling({1, 0.5f, 1}) * RotationZ(kEighthTurn));
    const std::vector<QelMeshEdge> edges(mesh->edge, mesh->edge + mesh->numEdges);
    QelBuildMeshEdges(mesh);
    for (size_t i = 0; i < edges.size(); ++i)
        EXPECT_NEAR(edges[i].creaseCosine, mesh->edge[i].creaseCosine, 1e-5f);
}

// Millions of edges take longer than everything else that moves.
TEST(SceneTransform, KeepsTheCreasesOfWhatItTurns) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", -1, 1);
    QelPrepareMesh(mesh, {});
    mesh->edge[0].creaseCosine = 0.5f;
    QelSceneTransform(scene.Get(), RotationXYZ({1, 2, 3}) * Scaling({-2, 2, 2}));
    EXPECT_EQ(mesh->edge[0].creaseCosine, 0.5f);
}

// A slope that is flattened to half its height faces more upwards than before, not less.
TEST(SceneTransform, KeepsNormalsUprightOnWhatItFlattens) {
    for (const bool merges : {false, true}) {
        HostScene scene;
        QelMesh* slope = scene.AddBox("slope", 0, 1);
        slope->normals = 1;
        slope->normal = QelAllocateArray<QelVector3>(1);
        slope->normal[0] = Normalized(QelVector3{-1, 1, 0}); // along the line from 0 to (1, 1, 0)
        for (QelMeshFace& face : std::span(slope->face, slope->faces))
            face.normals = QelAllocateZeroed<uint32_t>(4);
        const QelSSEMatrix flatten = RotationY(1) * Scaling({-1, 0.5f, 1});
        if (merges) {
            slope->hasObjectMatrix = 1;
            slope->objectMatrix = flatten;
            slope = QelSceneMergeMeshes(scene.Get(), -1);
        } else {
            QelSceneTransform(scene.Get(), flatten);
        }
        const QelVector3 normal = slope->normal[0];
        EXPECT_NEAR(Dot(normal, slope->vertex[3] - slope->vertex[0]), 0, 1e-5f);
        EXPECT_NEAR(normal.y, 2 / std::sqrt(5.0f), 1e-5f);
    }
}

TEST(SceneTransform, MovesInstancesAsTheirSource) {
    const QelSSEMatrix fit = Scaling({2, 2, 2}) * Translation({1, 2, 3});
    for (const bool isAnimated : {false, true}) {
        HostScene scene;
        QelMesh* chair = scene.AddBox("chair", 0, 1);
        QelMesh* other = scene.AddInstance(chair);
        chair->hasObjectMatrix = other->hasObjectMatrix = 1;
        chair->objectMatrix = Translation({4, 0, 0}) * RotationAbout({0, 1, 0}, 0.5f);
        other->objectMatrix = Translation({-4, 0, 0});
        if (isAnimated) scene.AddNode("lamp", 1)->hasPlacement = 1;
        const QelVector3 before = TransformPoint(other->objectMatrix, chair->vertex[7]);
        QelSceneTransform(scene.Get(), fit);
        const QelVector3 expected = TransformPoint(fit, before);
        ExpectPoint(TransformPoint(other->objectMatrix, chair->vertex[7]), expected.x, expected.y,
                    expected.z);
    }
}

TEST(SceneTransform, FitsEverythingAlike) {
    HostScene scene;
    QelMesh* mesh = scene.AddBox("box", 2, 6);
    QelMesh* ground = scene.AddBox("ground", 2, 6);
    ground->meshKind = kQelMeshGroundPlane;
    QelLight* light = QelAddSpotLight(&scene->lightList, {6, 6, 6}, {1, 1, 1}, false);
    light->target = {2, 2, 2};
    light->attenuationOuter = 8;
    light->attenuationInner = INFINITY;
    QelCamera* camera = QelCreateCamera();
    camera->position = {2, 2, 4};
    camera->hostScale = 1;
    QelAppendRecord(&scene->cameraList, camera);

    const QelBoundingBox9 box = {2, 6, 4, 2, 6, 4, 2, 6, 4};
    EXPECT_FLOAT_EQ(QelSceneFitToSize(4, scene.Get(), 3, &box), 1.5f);
    for (const QelMesh* moved : {mesh, ground}) {
        ExpectPoint(moved->vertex[0], 0, 0, -3);
        ExpectPoint(moved->vertex[7], 6, 6, 3);
    }
    ExpectPoint(light->position, 6, 6, 3);
    ExpectPoint(light->target, 0, 0, -3);
    EXPECT_EQ(light->attenuationOuter, 12);
    EXPECT_EQ(light->attenuationInner, 0);
    ExpectPoint(camera->position, 0, 0, 0);
    EXPECT_EQ(camera->hostScale, 1.5f);

    // Without a box the scene's own counts, and the factor doesn't.
    scene->globalBoundingBox = box;
    EXPECT_FLOAT_EQ(QelSceneFitToSize(4, scene.Get(), 3, nullptr), 0.5f);
    EXPECT_EQ(QelSceneFitToSize(4, nullptr, 3, nullptr), 1);
}

} // namespace
