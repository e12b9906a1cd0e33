#include "editing/operations/QelSceneMaterials.h"

#include <algorithm>
#include <new>
#include <numeric>
#include <set>
#include <string>
#include <unordered_map>

#include "editing/contents/QelSceneFaces.h"
#include "scene/contents/QelSceneQueries.h"
#include "scene/lists/QelExtensionBlocks.h"
#include "scene/lists/QelRecordList.h"
#include "scene/material/QelMaterials.h"
#include "scene/mesh/QelMeshArrays.h"

namespace {

bool Append(QelMaterialList* list, QelMaterial* material) {
    if (list->last == list->capacityEnd) {
        const size_t count = size_t(list->last - list->first);
        const size_t capacity = std::max<size_t>(count * 2, 4);
        auto* larger =
            static_cast<QelMaterial**>(operator new(capacity * sizeof(QelMaterial*), std::nothrow));
        if (!larger) return false;
        std::copy(list->first, list->last, larger);
        operator delete(list->first);
        *list = {larger, larger + count, larger + capacity};
    }
    *list->last++ = material;
    return true;
}

void Release(QelMaterial* material) {
    if (!material) return;
    QelFreeExtensionBlock(material->extension);
    QelMemoryFree(material);
}

template <class Matches>
void RemoveIf(QelMaterialList* list, Matches matches) {
    QelMaterial** kept = list->first;
    for (QelMaterial* material : *list) {
        if (material && matches(*material)) {
            Release(material);
        } else {
            *kept++ = material;
        }
    }
    list->last = kept;
}

// Removes materials from the list and renumbers the faces. `successors` has an index for each
// material: its own if it stays, or that of its replacement. kNone removes a material without
// faces.
constexpr int kNone = -1;
void Replace(QelScene* scene, const std::vector<int>& successors) {
    QelMaterialList& list = scene->matPropList;
    const int count = int(successors.size());
    std::vector<int> places(successors.size());
    int stay = 0;
    for (int i = 0; i < count; ++i) {
        places[i] = stay;
        if (successors[i] == i) {
            list.first[stay++] = list.first[i];
        } else {
            Release(list.first[i]);
        }
    }
    list.last = list.first + stay;
    if (stay == count) return;

    const auto renumbered = [&](int index) {
        if (index < 0) return index;
        if (index >= count) return index - (count - stay);
        const int successor = successors[index];
        return places[successor == kNone ? index : successor];
    };
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        for (QelMeshFace& face : QelMeshGetFaces(*mesh))
            face.materialID = renumbered(face.materialID);
        for (int i = 0; mesh->faceMaterials && i < mesh->numFaceMaterials; ++i)
            mesh->faceMaterials[i] = uint32_t(renumbered(int(mesh->faceMaterials[i])));
    }
}

std::string NameOf(const char (&name)[256]) { return {name, strnlen(name, sizeof(name))}; }

// Truncates the name so that the number fits.
std::string Numbered(const std::string& name, int number) {
    const std::string suffix = ' ' + std::to_string(number);
    return name.substr(0, kQelNameLength - 1 - suffix.size()) + suffix;
}

// Also renames the animation node with the material's name.
void Rename(QelMaterial* material, QelScene* scene, const std::string& name) {
    QelAnimation* node = QelFindRecordByName(&scene->animationList, material->name);
    strcpy(material->name, name.c_str());
    if (!node) return;
    if (node->secondName[0] && !strncmp(node->secondName, node->name, kQelNameLength))
        strcpy(node->secondName, name.c_str());
    strcpy(node->name, name.c_str());
}

} // namespace

QelMaterial* QelSceneAddMaterial(QelScene* scene, const char* name) {
    if (QelMaterial* material = QelSceneFindMaterialByName(scene, name)) return material;
    QelMaterial* material = QelCreateMaterial();
    if (!material) return nullptr;
    strncpy(material->name, name, kQelNameLength - 1);
    if (Append(&scene->matPropList, material)) return material;
    QelMemoryFree(material);
    return nullptr;
}

bool QelSceneEnsureMaterial(QelScene* scene) {
    return QelSceneGetMaterialCount(*scene) || QelSceneAddMaterial(scene, "__QM_3D_Default");
}

void QelSceneRemoveMaterialAt(QelScene* scene, int index) {
    QelMaterialList& list = scene->matPropList;
    if (index < 0 || index >= list.last - list.first) return;
    Release(list.first[index]);
    list.last = std::copy(list.first + index + 1, list.last, list.first + index);
}

void QelMaterialListRemoveByName(QelMaterialList* materials, const char* name) {
    if (!name) return;
    RemoveIf(materials, [=](const QelMaterial& material) {
        return !strncmp(material.name, name, kQelNameLength - 1);
    });
}

void QelMaterialListRemoveById(QelMaterialList* materials, const char* id) {
    if (!id) return;
    RemoveIf(materials, [=](const QelMaterial& material) { return QelIdEquals(material.id, id); });
}

void QelSceneMergeDuplicateMaterials(QelScene* scene) {
    // A few duplicates aren't worth losing their names.
    constexpr size_t kFewestDuplicates = 8;
    std::vector<int> successors(QelSceneGetMaterialCount(*scene));
    std::iota(successors.begin(), successors.end(), 0);
    std::unordered_map<std::string, std::vector<int>> alike; // by their look
    for (const int i : successors)
        if (const QelMaterial* material = scene->matPropList.first[i])
            alike[QelMaterialGetLook(*material)].push_back(i);
    for (const auto& [look, materials] : alike) {
        if (materials.size() <= kFewestDuplicates) continue;
        for (const int i : materials)
            successors[i] = materials[0];
    }
    Replace(scene, successors);
}

void QelSceneRemoveUnusedMaterials(QelScene* scene) {
    const int count = QelSceneGetMaterialCount(*scene);
    std::vector<int> successors(count, kNone);
    for (int i = 0; i < count; ++i) {
        const QelMaterial* material = scene->matPropList.first[i];
        if (!material || material->isGroundPlaneMaterial) successors[i] = i;
    }
    for (const QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next) {
        for (const QelMeshFace& face : QelMeshGetFaces(*mesh)) {
            const int used = face.materialID;
            if (used >= 0 && used < count) successors[used] = used;
        }
    }
    Replace(scene, successors);
}

void QelMeshSortFacesByMaterial(QelMesh* mesh) {
    std::ranges::stable_sort(QelMeshGetFaces(*mesh), QelFaceMaterialLess);
}

void QelSceneSortFacesByMaterial(QelScene* scene) {
    for (QelMesh* mesh = scene->meshList; mesh; mesh = mesh->next)
        QelMeshSortFacesByMaterial(mesh);
}

void QelMakeMaterialNamesUnique(std::vector<QelMaterial*>* materials, QelScene* scene) {
    if (!scene) return;
    std::erase(*materials, nullptr);
    std::sort(materials->begin(), materials->end(), [](const QelMaterial* a, const QelMaterial* b) {
        return QelNameLess(a->name, b->name);
    });
    std::set<std::string> taken;
    for (const QelMaterial* material : *materials)
        taken.insert(NameOf(material->name));
    int number = 0;
    for (size_t i = 0; i + 1 < materials->size(); ++i) {
        const std::string name = NameOf((*materials)[i]->name);
        if (name != NameOf((*materials)[i + 1]->name)) continue;
        while (!taken.insert(Numbered(name, number)).second)
            ++number;
        Rename((*materials)[i], scene, Numbered(name, number++));
    }
    materials->clear();
}
