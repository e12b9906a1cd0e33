// What a person sees while working in a 3D layer: the picture with all the controls.
#pragma once

#include <string>
#include <vector>

#include "host/controls/ControlsView.h"
#include "host/models/ModelLayer.h"
#include "records/controls/QelDrevaneControlState.h"

class ControlsPicture {
public:
    // Throws std::runtime_error when the model or the picture can't be had.
    ControlsPicture(const EngineLibrary& library, const std::string& model, int width, int height);

    // "mesh", "spot", "point", "sun", "sky" (lights of these kinds), "extrude", "bevel" or "print".
    static const std::vector<std::string>& Subjects();
    void WorkOn(const std::string& subject);

    // Puts the pointer there. What lies under it lights up.
    void Hover(int x, int y);

    void Save(const std::string& picture);
    void SaveKeys(const std::string& picture); // which control lies where

private:
    QelDLNode* FirstMesh() const;
    void SelectMesh();
    void SelectLight(QelLight* light);
    void SelectSky();
    void ShowPanel(uint32_t mode);
    void ShowPrinter();

    ModelLayer fLayer;
    Editor fEditor;
    QelScene& fScene;
    QelDLNode fLightNode = {};
    QelDLNode* fMesh = nullptr;
    const char* fLightID = nullptr;
    QelDrevaneControlState fPanel = {};
    ControlsView fView;
};
