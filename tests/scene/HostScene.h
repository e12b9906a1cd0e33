// A scene as the host builds it, for tests of what changes scenes. Checks at its end that
// everything was released.
#pragma once

#include <gtest/gtest.h>

#include "HostMemory.h"
#include "PolygonMesh.h"
#include "editing/animation/QelAnimationNodes.h"
#include "editing/contents/QelSceneLifecycle.h"
#include "editing/operations/QelSceneMaterials.h"
#include "math/matrix/QelMatrix.h"
#include "scene/lists/QelRecordList.h"
#include "scene/lists/QelSceneMemory.h"
#include "scene/mesh/QelMeshArrays.h"

class HostScene {
public:
    HostScene() : fScene(QelCreateScene()) {}
    ~HostScene() {
        QelKillScene(fScene);
        EXPECT_EQ(fMemory.BlocksOut(), 0u);
    }

    QelScene* Get() { return fScene; }
    QelScene* operator->() { return fScene; }
    HostMemory& Memory() { return fMemory; }

    // A box of six squares with the given corners, without normals and texture coordinates.
    QelMesh* AddBox(const char* name, float minimum, float maximum, int material = 0) {
        const std::vector<PolygonMesh::Indices> sides = CubeSides();
        QelMesh* mesh = QelCreateMesh(name, 8, 6, 0, 0, 0, 0);
        for (int i = 0; i < 8; ++i) {
            mesh->vertex[i] = {i & 1 ? maximum : minimum, i & 2 ? maximum : minimum,
                               i & 4 ? maximum : minimum};
        }
        for (int i = 0; i < 6; ++i) {
            QelMeshFace& face = mesh->face[i];
            face.numPoints = 4;
            face.points = PolygonMesh::NewArray(sides[i]);
            face.flags = kQelNewFaceFlags;
            face.materialID = material;
        }
        QelAppendRecord(&fScene->meshList, mesh);
        return mesh;
    }

    // Shows `source` at a place of its own.
    QelMesh* AddInstance(QelMesh* source) {
        QelMesh* mesh = QelCreateMesh("instance", 0, 0, 0, 0, 0, 0);
        mesh->isInstance = 1;
        mesh->instanceSource = source;
        QelAppendRecord(&fScene->meshList, mesh);
        return mesh;
    }

    QelAnimation* AddNode(const char* name, uint32_t id, uint32_t parent = kQelNoAnimationParent) {
        QelAnimation* node = QelCreateAnimation();
        strcpy(node->name, name);
        node->nodeId = id;
        node->parentId = parent;
        QelAppendRecord(&fScene->animationList, node);
        return node;
    }

    // With a colour, so that materials of different colours differ.
    QelMaterial* AddMaterial(const char* name, float red = 0) {
        QelMaterial* material = QelSceneAddMaterial(fScene, name);
        material->diffuse.x = red;
        return material;
    }

private:
    HostMemory fMemory;
    QelScene* fScene;
};
