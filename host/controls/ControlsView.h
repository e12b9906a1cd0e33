// The editor's view while a person works: the picture with the controls over it, drawn by the
// engine straight into a framebuffer of the editor's own, and the answer to what lies under the
// pointer.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "host/controls/WidgetModels.h"
#include "host/editor/Editor.h"
#include "records/controls/QelCanvasControl.h"
#include "records/controls/QelHostOffscreenBuffer.h"

// The editor's OpenGL, with a picture to draw into. Current as long as it lives.
class EditorWindow {
public:
    EditorWindow(int width, int height);
    ~EditorWindow();
    EditorWindow(const EditorWindow&) = delete;
    EditorWindow& operator=(const EditorWindow&) = delete;

    void Clear() const;
    // Red, green and blue of each pixel, the top row first.
    std::vector<uint8_t> ReadPicture() const;
    // For models that the engine draws finer than the screen.
    QelHostOffscreenBuffer* LentBuffer() { return &fLent; }

private:
    const int fWidth, fHeight;
    void *fDisplay = nullptr, *fContext = nullptr;
    uint32_t fFramebuffer = 0, fTexture = 0, fLentDepth = 0;
    QelHostOffscreenBuffer fLent = {};
};

class ControlsView {
public:
    // Works on the editor's record, which must describe a scene. The record's own picture isn't
    // used.
    explicit ControlsView(Editor& editor);
    ~ControlsView(); // with the engine, which has objects in this window's OpenGL
    ControlsView(const ControlsView&) = delete;
    ControlsView& operator=(const ControlsView&) = delete;

    // Throws std::runtime_error when the engine fails.
    void Draw();
    void SavePicture(const std::string& path) const;

    // Finds the controls anew. Keys are stored as the engine writes them, a row after the other.
    void FindControls();
    void SaveKeys(const std::string& path) const; // in colours that can be told apart
    uint32_t KeyAt(int x, int y) const;
    const QelCanvasControlRecord* ControlAt(int x, int y) const; // null: none with a record

    QelOverlayState& State() { return fRecord.overlayState; }
    const EditorWindow& Window() const { return fWindow; }

private:
    void Ask(int selector);

    Editor& fEditor;
    RenderRecord& fRecord;
    const int fWidth, fHeight;
    EditorWindow fWindow;
    std::vector<uint32_t> fKeys;
    WidgetModel fAxisModel, fSunModel, fSkyModel;
};
