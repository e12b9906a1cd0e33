#include "editing/operations/QelTextureNames.h"

#include <cstring>
#include <string>

namespace {

template <class Edit>
void ForEachTextureName(QelScene* scene, Edit edit) {
    for (QelMaterial* material : scene->matPropList) {
        for (int slot = 0; material && slot < kMax3DMapTypes; ++slot) {
            char(&name)[2048] = material->maps[slot].map;
            if (!name[0]) continue;
            std::string text(name, strnlen(name, sizeof(name)));
            if (!edit(&text, material, slot)) continue;
            name[text.copy(name, sizeof(name) - 1)] = 0;
        }
    }
}

// The position of the extension's dot; npos without one. Folder names may have dots too.
size_t FindExtension(const std::string& name) {
    const size_t dot = name.find_last_of("./\\");
    return dot != std::string::npos && name[dot] == '.' ? dot : std::string::npos;
}

} // namespace

void QelSceneSetTextureExtensions(QelScene* scene, const char* extension) {
    ForEachTextureName(scene, [=](std::string* name, QelMaterial*, int) {
        const size_t end = FindExtension(*name);
        if (!extension && end != std::string::npos) return false;
        *name = name->substr(0, end) + "." + (extension ? extension : "qmd");
        return true;
    });
}

QelMaterial* QelSceneReplaceTextureName(QelScene* scene, const char* search, const char* newName,
                                        int* slot) {
    QelMaterial* last = nullptr;
    ForEachTextureName(scene, [&](std::string* name, QelMaterial* material, int changedSlot) {
        if (name->find(search) == std::string::npos) return false;
        *name = newName;
        last = material;
        if (slot) *slot = changedSlot;
        return true;
    });
    return last;
}
