// Shows a model as a person has it before them who has just selected it: with all that can be
// grabbed, and a second picture that tells where.
#include <cstdio>
#include <stdexcept>

#include "host/ControlsView.h"
#include "host/ModelLayer.h"

namespace {

constexpr int kWidth = 960, kHeight = 720;

QelDLNode* FindMesh(const QelDisplayList& scene) {
    for (QelDLNode* node = scene.rootNode->firstChild; node; node = node->nextSibling)
        if (node->nodetype == QelDLGeometryNode && node->mesh->meshKind != kQelMeshGroundPlane)
            return node;
    return nullptr;
}

} // namespace

int main(int count, char** arguments) try {
    if (count != 4) {
        std::fputs("quillmere-controls MODEL.obj PICTURE.png KEYS.png\n", stderr);
        return 2;
    }
    const EngineLibrary library;
    ModelLayer layer(arguments[1]);
    Editor editor(library, kWidth, kHeight);
    layer.FillRecord(&editor.Record());

    ControlsView view(editor);
    QelDLNode* selected = FindMesh(*editor.Record().displayList);
    QelOverlayState& state = view.State();
    state.drawGroundPlane = state.drawLights = state.drawSelection = 1;
    state.selectedNodes = &selected;
    state.selectedNodeCount = selected ? 1 : 0;
    view.Draw();
    view.FindControls();
    if (!view.SavePicture(arguments[2]) || !view.SaveKeys(arguments[3]))
        throw std::runtime_error("The pictures couldn't be written");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
