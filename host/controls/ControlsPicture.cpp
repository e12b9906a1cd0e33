#include "host/controls/ControlsPicture.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/lights/QelLights.h"

namespace {

RenderRecord* Filled(ModelLayer* layer, RenderRecord* record) {
    layer->FillRecord(record, true);
    return record;
}

} // namespace

ControlsPicture::ControlsPicture(const EngineLibrary& library, const std::string& model, int width,
                                 int height)
    : fLayer(model),
      fEditor(library, width, height),
      fScene(**Filled(&fLayer, &fEditor.Record())->data),
      fView(fEditor) {
    QelOverlayState& state = fView.State();
    state.drawGroundPlane = state.drawLights = state.drawSelection = 1;
}

const std::vector<std::string>& ControlsPicture::Subjects() {
    static const std::vector<std::string> subjects = {"mesh", "spot",    "point", "sun",
                                                      "sky",  "extrude", "bevel", "print"};
    return subjects;
}

void ControlsPicture::WorkOn(const std::string& subject) {
    const QelVector3 middle = Centre(fScene.globalBoundingBox);
    const float size = Length(Extent(fScene.globalBoundingBox));
    const QelVector3 place = middle + QelVector3{-0.15f, 0.28f, 0.3f} * size;
    if (subject == "mesh") return SelectMesh();
    if (subject == "sky") return SelectSky();
    if (subject == "extrude") return ShowPanel(1);
    if (subject == "bevel") return ShowPanel(2);
    if (subject == "print") return ShowPrinter();

    QelLight** lights = &fScene.lightList;
    QelLight* light = nullptr;
    if (subject == "sun") light = fScene.lightList;
    if (subject == "spot") light = QelAddSpotLight(lights, {0, 0, 0}, {1, 0.9f, 0.7f}, false);
    if (subject == "point") light = QelAddPointLight(lights, {0, 0, 0}, {1, 0.9f, 0.7f}, false);
    if (!light) throw std::runtime_error("Unknown subject: " + subject);
    if (subject != "sun") {
        QelLightSetPositionAndTarget(light, &place, &middle);
        light->attenuationOn = 1;
        light->attenuationInner = size * (subject == "spot" ? 0.45f : 0.12f);
        light->attenuationOuter = size * (subject == "spot" ? 0.6f : 0.2f);
    }
    SelectLight(light);
}

QelDLNode* ControlsPicture::FirstMesh() const {
    QelDLNode* node = const_cast<Editor&>(fEditor).Record().displayList->rootNode->firstChild;
    while (node &&
           (node->nodetype != QelDLGeometryNode || node->mesh->meshKind == kQelMeshGroundPlane))
        node = node->nextSibling;
    return node;
}

void ControlsPicture::SelectMesh() {
    fMesh = FirstMesh();
    fView.State().selectedNodes = &fMesh;
    fView.State().selectedNodeCount = fMesh ? 1 : 0;
}

void ControlsPicture::SelectLight(QelLight* light) {
    std::snprintf(light->id, sizeof light->id, "selected light");
    fLightID = light->id;
    fView.State().selectedLightIDs = &fLightID;
    fView.State().selectedLightCount = 1;
    fView.State().currentWidgetRenderSettings.widgetLight = light;

    QelDLNode* root = fEditor.Record().displayList->rootNode;
    for (QelDLNode* node = root->firstChild; node; node = node->nextSibling)
        if (node->nodetype == QelDLLightNode && node->light == light) return;
    fLightNode.nodetype = QelDLLightNode;
    fLightNode.light = light;
    fLightNode.matrix = light->transform;
    fLightNode.timestamp = 1;
    fLightNode.nextSibling = root->firstChild;
    root->firstChild = &fLightNode;
}

// The layer has one, in place of its other lights.
void ControlsPicture::SelectSky() {
    for (QelLight* light = fScene.lightList; light; light = light->next) {
        light->specularOn = light->type == kQelLightImageBased;
        if (light->specularOn) SelectLight(light);
    }
}

void ControlsPicture::ShowPanel(uint32_t mode) {
    SelectMesh();
    fPanel.mode = mode;
    fPanel.twistAngle = 50;
    fPanel.bevelAngle = 40;
    fPanel.inflateAngle = 30;
    fView.State().drevaneControlState = &fPanel;
    fView.State().drevaneCageMode = 1;
}

// A printer whose plate has room for the model.
void ControlsPicture::ShowPrinter() {
    const QelVector3 size = Extent(fScene.globalBoundingBox);
    const auto scale = static_cast<float>(fEditor.Record().renderState.documentScale.scale);
    const float side = 1.5f * std::max(size.x, size.z) * scale;
    fEditor.Record().printSettings.PrintVolume = {side, side, 1.2f * size.y * scale};
    fEditor.Record().printSettings.showBuildVolume = 1;
    fView.State().drawDimensionLabels = 1;
    fView.State().drawLights = 0;
}

void ControlsPicture::Hover(int x, int y) {
    fView.Draw();
    fView.FindControls();
    fEditor.Record().renderState.hoveredControlKey = fView.KeyAt(x, y);
}

void ControlsPicture::Save(const std::string& picture) {
    fView.Draw();
    fView.SavePicture(picture);
}

void ControlsPicture::SaveKeys(const std::string& picture) {
    fView.FindControls();
    fView.SaveKeys(picture);
}
