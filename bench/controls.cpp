// How long a person waits for the controls: the picture that they lie over is the yardstick. The
// scene is a still life with one selected mesh and 20 lights, or 200.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <deque>
#include <stdexcept>

#include "host/controls/ControlsView.h"
#include "host/models/ModelLayer.h"
#include "math/matrix/QelMatrix.h"
#include "records/QelPluginSelector.h"

namespace {

// Measures how long a rendered picture, the controls drawn over it and a hit test of them take on
// one prepared scene. Desk's constructor loads the model, selects a mesh, links the lights into
// the editor's display list and warms the caches; Time then repeats one Desk method, so that setup
// stays out of the measured loop.
constexpr int kWidth = 640, kHeight = 480;

class Desk {
public:
    explicit Desk(int lights) {
        fLayer.FillRecord(&fEditor.Record(), true);
        fView = std::make_unique<ControlsView>(fEditor);
        QelDLNode* root = fEditor.Record().displayList->rootNode;
        // There is no break, so the last mesh that is not a ground plane ends up selected. The
        // search runs before AddLight puts its nodes into the same list.
        for (QelDLNode* node = root->firstChild; node; node = node->nextSibling)
            if (node->nodetype == QelDLGeometryNode && node->mesh->meshKind != kQelMeshGroundPlane)
                fSelected = node;
        for (int i = 0; i < lights; ++i)
            AddLight(i, root);
        QelOverlayState& state = fView->State();
        state.drawGroundPlane = state.drawLights = state.drawSelection = 1;
        state.selectedNodes = &fSelected;
        state.selectedNodeCount = 1;
        fView->Draw(); // fills the caches
        fView->FindControls();
    }

    void DrawScene() {
        if (fEditor.Send(kSelectorRender) != kResultNoError) throw std::runtime_error("No picture");
        // Without this wait the measurement could end before the picture is done.
        fView->Window().ReadPicture(); // waits
    }
    void DrawControls() {
        fView->State().overlayPass = 1;
        DrawScene();
        fView->State().overlayPass = 0;
    }
    void FindControls() { fView->FindControls(); }

private:
    // They shine from afar and from all sides, as a heap of lamps does.
    void AddLight(int i, QelDLNode* root) {
        QelLight& light = fLights.emplace_back();
        light = {};
        std::snprintf(light.id, sizeof light.id, "light %d", i);
        light.type = i % 2 ? kQelLightInfinite : kQelLightPoint;
        light.color = {1, 0.9f, 0.8f};
        light.intensity = 0.02f;
        light.specularOn = 1;
        // Each light turns 0.7 radians further on a circle of radius 9 at height 5. Light 9 stands
        // at 6.3, just past a full turn, so later rounds fall between the earlier lights.
        const float turn = 0.7f * float(i);
        light.transform =
            CameraToWorld({9 * std::cos(turn), 5, 9 * std::sin(turn)}, {0, 0, 0}, {0, 1, 0});
        QelDLNode& node = fNodes.emplace_back();
        node = {};
        node.nodetype = QelDLLightNode;
        node.light = &light;
        node.matrix = light.transform;
        node.nextSibling = root->firstChild;
        root->firstChild = &node;
    }

    const EngineLibrary fLibrary;
    ModelLayer fLayer{QUILLMERE_SAMPLE_MODEL};
    // The display list keeps pointers to these elements. A deque leaves them in place as it grows
    // at the end, where a vector would move them.
    std::deque<QelLight> fLights;
    std::deque<QelDLNode> fNodes;
    // Has to come after fLibrary, which it is built from. As members die in reverse order, the
    // view goes first, then the editor, and only then the nodes and lights that its list points
    // to.
    Editor fEditor{fLibrary, kWidth, kHeight};
    std::unique_ptr<ControlsView> fView;
    QelDLNode* fSelected = nullptr;
};

template <void (Desk::*kDraw)()>
void Time(benchmark::State& state) {
    Desk desk(int(state.range(0)));
    for (auto _ : state)
        (desk.*kDraw)();
}

BENCHMARK(Time<&Desk::DrawScene>)->Name("shaded picture")->Arg(20)->Unit(benchmark::kMillisecond);
BENCHMARK(Time<&Desk::FindControls>)
    ->Name("hit test")
    ->Arg(20)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(Time<&Desk::DrawControls>)
    ->Name("controls over it")
    ->Arg(20)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);

} // namespace
