#include "host/ControlsView.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "host/ModelLayer.h"
#include "records/controls/QelOnCanvasControlID.h"

namespace {

// A wall that faces the viewer, selected.
class ControlsViewTest : public testing::Test {
protected:
    ControlsViewTest() {
        layer.FillRecord(&editor.Record());
        for (QelDLNode* node = editor.Record().displayList->rootNode->firstChild; node;
             node = node->nextSibling)
            if (node->nodetype == QelDLGeometryNode && node->mesh->meshKind != kQelMeshGroundPlane)
                wall = node;
    }

    static std::string WriteWall() {
        const std::string path =
            std::filesystem::temp_directory_path() / ("wall" + std::to_string(getpid()) + ".obj");
        std::ofstream(path) << "v -1 0 0\nv 1 0 0\nv 1 2 0\nv -1 2 0\nf 1 2 3 4\n";
        return path;
    }

    const EngineLibrary library;
    ModelLayer layer{WriteWall()};
    Editor editor{library, 320, 240};
    QelDLNode* wall = nullptr;
};

TEST_F(ControlsViewTest, FindsTheCageUnderThePointer) {
    ControlsView view(editor);
    view.State().drawSelection = 1;
    view.State().selectedNodes = &wall;
    view.State().selectedNodeCount = 1;
    view.Draw();
    view.FindControls();
    EXPECT_EQ(view.KeyAt(2, 2), 0u);
    const QelCanvasControlRecord* control = view.ControlAt(120, 90);
    ASSERT_TRUE(control);
    EXPECT_EQ(control->controlID, uint32_t(kQelCageFace));

    // And once more, from the start.
    view.Draw();
    view.FindControls();
    EXPECT_TRUE(view.ControlAt(120, 90));
    EXPECT_EQ(editor.Record().renderState.canvasControls->count, 38u); // two lights
}

TEST_F(ControlsViewTest, LeavesNoListBehind) {
    {
        ControlsView view(editor);
        view.State().drawSelection = 1;
        view.Draw();
        view.FindControls();
        EXPECT_TRUE(editor.Record().renderState.canvasControls);
    }
    EXPECT_FALSE(editor.Record().renderState.canvasControls);
}

} // namespace
