/*
 * Finds the viewer's position or direction from the camera matrices, and packs a control's index
 * and part into a key that serves both as hit test colour and as hover state.
 */
#include "overlay/controls/QelControlFrame.h"

#include "math/QelSSEVector.h"

float4 QelControlFrame::Eye() const {
    const QelSSEMatrix& m = screen.toClip;
    // These entries make the clip w depend on the position; when all are zero, there is no
    // perspective.
    const bool orthographic = !m[3] && !m[7] && !m[11];
    return orthographic ? ImagePlaneNormal() : QelSSEMatrix(view.inverseModelview).columns[3];
}

float4 QelControlFrame::DirectionToViewer(const float4& point) const {
    const float4 eye = Eye();
    return Normalized(eye.w != 0 ? eye - point : eye, 1e-30f);
}

float4 QelControlFrame::ImagePlaneNormal() const {
    return QelSSEMatrix(view.inverseModelview).columns[2];
}

float4 QelKeyColor(uint32_t key) {
    const auto channel = [key](int shift) {
        return static_cast<float>(key >> shift & 255) / 255.0f;
    };
    return float4(channel(16), channel(8), channel(0), 1);
}

QelControlParts::QelControlParts(const QelControlFrame& frame, uint32_t index)
    : fHitTest(frame.IsHitTest()), fIndex(index & 255) {
    const uint32_t key = frame.view.hoveredControlKey;
    // Key 0x20050 means part 80 for index 2 and nothing for any other index.
    fHovered = key >> 16 == fIndex ? key & 0xFFFF : 0;
}

float4 QelControlParts::Color(uint32_t part, const float4& usual, const float4& hovered) const {
    if (fHitTest) return QelKeyColor(Key(part));
    return IsHovered(part) ? hovered : usual;
}
