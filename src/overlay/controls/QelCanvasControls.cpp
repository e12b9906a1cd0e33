/*
 * Collects the controls of one hit test into an array that the host can read after the frame.
 * Begin copies the view and empties the list; each Add then appends a record pointing at that copy
 * and refreshes the array's description.
 */
#include "overlay/controls/QelCanvasControls.h"

#include "base/QelAssert.h"
#include "math/QelVector.h"

namespace {

constexpr size_t kFirstCapacity = 32;
constexpr size_t kSpareRecords = 3; // the array always has some after the last record

QelCanvasControlRecord MakeRecord(const QelCanvasControl& control) {
    QelCanvasControlRecord record = {};
    const float4& plane = control.plane;
    record.controlID = control.id;
    record.colorKey = control.key;
    record.interactionPlane = {plane.x, plane.y, plane.z, plane.w};
    record.partIndex = control.partIndex;
    if (control.values) {
        // The flag tells values of zero from values left out.
        record.valuesSet = 1;
        record.values = ToVector3(*control.values);
    }
    if (control.pivot) {
        record.pivotPoint = ToVector3(control.pivot->point);
        record.pivotAxis = ToVector3(control.pivot->axis);
    }
    if (control.clockPivot) {
        record.clockPivotSet = 1;
        record.clockPivotPoint = ToVector3(*control.clockPivot);
    }
    if (control.drevane) record.drevane = *control.drevane;
    if (control.ring) record.ring = *control.ring;
    if (control.light) {
        record.light = *control.light;
        // The copy is cut off from its list, so the record doesn't lead on to other lights.
        record.light.next = nullptr;
    }
    return record;
}

} // namespace

void QelCanvasControls::Begin(const QelOverlayProjectionState& view) {
    fView = view;
    fView.controls = nullptr;
    if (view.itemBuffer) {
        fItemBuffer = *view.itemBuffer;
        // The copied view must point at the copied buffer, not at the caller's.
        fView.itemBuffer = &fItemBuffer;
    }
    fRecords.clear();
    fRecords.reserve(kFirstCapacity);
    fArray = {fRecords.data(), fRecords.capacity(), 0};
}

void QelCanvasControls::Add(const QelCanvasControl& control) {
    const float4& plane = control.plane;
    QEL_ASSERT(std::isfinite(plane.x + plane.y + plane.z + plane.w), " bad interactionPlane set");
    // With capacity 32, the record after the 29th makes it grow to 64, so three places stay free.
    if (fRecords.size() + kSpareRecords >= fRecords.capacity())
        fRecords.reserve(2 * fRecords.capacity());
    fRecords.push_back(MakeRecord(control));
    fRecords.back().projection = &fView;
    // Growing moves the records, so the pointer is taken anew after every addition.
    fArray = {fRecords.data(), fRecords.capacity(), fRecords.size()};
}
