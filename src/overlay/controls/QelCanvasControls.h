// The list of controls that a hit test found, as the host reads it in place.
#pragma once

#include <optional>
#include <vector>

#include "math/float4.h"
#include "records/QelDrawBuffer.h"
#include "records/controls/QelCanvasControl.h"
#include "records/controls/QelOnCanvasControlID.h"
#include "records/controls/QelOverlayProjectionState.h"

// One part of a control that can be grabbed, and what a drag on it does. Leave out what it doesn't
// need:
//     frame.Register({.id = kQelCageFace, .key = parts.Key(80), .plane = plane});
struct QelCanvasControl {
    uint32_t id = kQelNoControl; // QelOnCanvasControlID
    uint32_t key = 0;            // its colour in the hit test
    float4 plane = float4(0.0f); // in which the drag moves
    std::optional<float4> values = {};
    uint32_t partIndex = 0;

    struct Pivot {
        float4 point, axis;
    };
    std::optional<Pivot> pivot = {};
    std::optional<float4> clockPivot = {};

    const QelDrevaneInteractionBlock* drevane = nullptr;
    const QelRingInteractionBlock* ring = nullptr;
    const QelLight* light = nullptr;
};

class QelCanvasControls {
public:
    // Forgets the controls of the last hit test. The records point at a copy of the view, since the
    // host reads them after the frame.
    void Begin(const QelOverlayProjectionState& view);
    void Add(const QelCanvasControl& control);

    // Stays at its place, and valid as long as this object.
    const QelCanvasControlArray& Array() const { return fArray; }
    QelCanvasControlArray& Array() { return fArray; }

    QelCanvasControls() = default;
    QelCanvasControls(const QelCanvasControls&) = delete;
    QelCanvasControls& operator=(const QelCanvasControls&) = delete;

private:
    std::vector<QelCanvasControlRecord> fRecords;
    QelCanvasControlArray fArray = {};
    QelOverlayProjectionState fView = {};
    QelDrawBuffer fItemBuffer = {}; // as the view describes it
};
