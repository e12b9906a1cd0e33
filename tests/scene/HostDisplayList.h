// A display list as the host builds it, for tests: owns its nodes, meshes, lights and materials.
#pragma once

#include <deque>
#include <vector>

#include "math/matrix/QelMatrix.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelMaterial.h"
#include "records/QelMesh.h"

// Builds a display list in memory and hands out raw pointers into it. Add links a new node into
// the tree; AddMesh and AddLight call it and then hang their record on the node. The records live
// in deques, whose emplace_back leaves existing elements where they are, so the pointers between
// them stay good as long as this object lives.
class HostDisplayList {
public:
    HostDisplayList() { fList.rootNode = Add(nullptr, QelDLGroupNode); }

    QelDisplayList* Get() { return &fList; }
    QelDLNode* Root() { return fList.rootNode; }

    QelDLNode* Add(QelDLNode* parent, QelDLNodeType type) {
        QelDLNode* node = &fNodes.emplace_back();
        node->nodetype = type;
        node->matrix = kQelIdentity;
        if (parent) {
            // Walks to the first null link, which is firstChild itself or the last child's
            // nextSibling. Children thus keep the order of adding, and a first child needs no
            // special case.
            QelDLNode** link = &parent->firstChild;
            while (*link)
                link = &(*link)->nextSibling;
            *link = node;
        }
        return node;
    }

    // A mesh with shown faces, in the unit cube.
    QelDLNode* AddMesh(QelDLNode* parent, int faces) {
        QelMesh* mesh = &fMeshes.emplace_back();
        mesh->faces = faces;
        // The inner vector is never resized, so this pointer to its faces stays valid.
        mesh->face = fFaces.emplace_back(faces).data();
        for (int i = 0; i < faces; ++i)
            mesh->face[i].flags = kQelNewFaceFlags;
        mesh->receiveShadows = mesh->castShadows = 1;
        mesh->opacity = 1;
        // Three numbers for an axis: lower end, upper end, middle.
        mesh->untransformedBBox = {0, 1, 0.5f, 0, 1, 0.5f, 0, 1, 0.5f};
        QelDLNode* node = Add(parent, QelDLGeometryNode);
        node->mesh = mesh;
        return node;
    }

    QelDLNode* AddLight(QelDLNode* parent, QelLightType type) {
        QelDLNode* node = Add(parent, QelDLLightNode);
        node->light = &fLights.emplace_back();
        node->light->type = type;
        node->light->transform = kQelIdentity;
        return node;
    }

    QelDLOverrides* Override(QelDLNode* node) {
        if (!node->overrides) node->overrides = &fOverrides.emplace_back();
        return node->overrides;
    }

    QelMaterial* AddMaterial(char id) {
        QelMaterial* material = &fMaterials.emplace_back();
        for (char& character : material->id)
            character = id;
        fMaterialPointers.push_back(material);
        QelMaterial** first = fMaterialPointers.data();
        // push_back can move the pointer array, so the list's pointers are set anew after every
        // addition. The second and third both mark the end of the used part.
        fList.materials = {first, first + fMaterialPointers.size(),
                           first + fMaterialPointers.size()};
        return material;
    }

private:
    QelDisplayList fList = {};
    std::deque<QelDLNode> fNodes;
    std::deque<QelMesh> fMeshes;
    std::deque<QelLight> fLights;
    std::deque<QelMaterial> fMaterials;
    std::deque<QelDLOverrides> fOverrides;
    std::deque<std::vector<QelMeshFace>> fFaces;
    std::vector<QelMaterial*> fMaterialPointers;
};
