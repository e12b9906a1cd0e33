// One pass over the controls. It draws either the picture or the hit test, in which every part of a
// control has its own colour, the key, by which the host finds it.
#pragma once

#include "overlay/controls/QelCanvasControls.h"
#include "overlay/controls/QelScreen.h"
#include "records/controls/QelOverlayProjectionState.h"

class QelPNGResourceManager;

class QelControlFrame {
public:
    // Without `controls` it is the picture. All arguments must outlive the frame.
    QelControlFrame(const QelOverlayProjectionState& view, QelPNGResourceManager& images,
                    QelCanvasControls* controls = nullptr)
        : view(view),
          overlay(view.overlayState),
          screen(view),
          images(images),
          fControls(controls) {}

    const QelOverlayProjectionState& view;
    const QelOverlayState& overlay; // what the host wants to see
    const QelScreen screen;
    QelPNGResourceManager& images;

    bool IsHitTest() const { return fControls; }
    // Screen pixels for a size in the pixels that controls are designed in.
    float Pixels(float size) const { return size * overlay.deviceScale; }

    // Where the viewer stands. In an orthographic view that is a direction, with w = 0.
    float4 Eye() const;
    float4 DirectionToViewer(const float4& point) const;
    float4 ImagePlaneNormal() const;

    // Does nothing while the picture is drawn.
    void Register(const QelCanvasControl& control) const {
        if (fControls) fControls->Add(control);
    }

private:
    QelCanvasControls* const fControls;
};

// A key as a colour that OpenGL stores without loss.
float4 QelKeyColor(uint32_t key);

// The parts of one control and their colours. Parts are numbered without overlap over all widgets;
// of several lights each has an index.
class QelControlParts {
public:
    explicit QelControlParts(const QelControlFrame& frame, uint32_t index = 0);

    uint32_t Key(uint32_t part) const { return fIndex << 16 | part; }
    bool IsHovered(uint32_t part) const { return !fHitTest && fHovered && fHovered == part; }
    uint32_t Hovered() const { return fHovered; } // 0: none of this control's

    float4 Color(uint32_t part, const float4& usual, const float4& hovered) const;
    float4 Color(uint32_t part, const float4& usual) const { return Color(part, usual, usual); }

private:
    bool fHitTest;
    uint32_t fIndex;
    uint32_t fHovered;
};
