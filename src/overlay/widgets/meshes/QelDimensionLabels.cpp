#include "overlay/widgets/meshes/QelDimensionLabels.h"

#include <GL/gl.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <vector>

#include "math/QelSSEVector.h"
#include "math/QelUnits.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"

namespace {

constexpr float kTextHeight = 24;
constexpr float kGap = 0.9f; // from the box to the middle of the text, in heights

// The two axes along which sizes are written.
std::array<int, 2> PlaneAxes(int32_t mode, bool zUp) {
    constexpr int kX = 0, kY = 1, kZ = 2;
    if (mode == 1 || mode == 2) return {kY, kZ};
    const bool ground = mode != 5 && mode != 6;
    return {kX, ground == zUp ? kY : kZ};
}

std::string MakeText(float extent, const QelRenderState& state) {
    constexpr const char* kSuffixes[] = {" px", " in", " cm", " mm"};
    const QelDocumentScaleRecord& scale = state.documentScale;
    const double density = state.resolution / 25.4;
    const double value =
        extent * scale.scale * QelUnitConversionFactor(scale.unit, kQelUnitMillimetres, &density);
    const bool known = scale.unit >= 0 && scale.unit < int32_t(std::size(kSuffixes));
    char text[64];
    std::snprintf(text, sizeof text, "%0.2f%s", value, known ? kSuffixes[scale.unit] : "");
    return text;
}

// The host looks a key up by what stands before "=", and would show the first size for ever. So
// each has a number that no other had.
std::string MakeKey(const char* name, const std::string& text) {
    static long long number = 0;
    return "$$$/3D/OnCanvasUI/Width/" + std::string(name) + "Units" + std::to_string(++number) +
           "=" + text;
}

// An image whose left edge is at -1 and whose top is at y = -1, along a line and upright for the
// viewer.
QelSSEMatrix LabelMatrix(const QelControlFrame& frame, const float4& middle, float4 along,
                         float4 across, float width, float height) {
    const QelSSEMatrix toEye = frame.view.modelview;
    if ((toEye * along).x < 0) along = -along;
    if ((toEye * Cross(along, across)).z < 0) across = -across;
    return {{along * (width / 2), across * (-height / 2), Cross(along, across), middle}};
}

} // namespace

// Two opposite sides of the box in the plane.
struct QelDimensionLabels::Side {
    std::string key;      // of its text
    float4 middle;        // of the box in the plane
    float4 along, across; // unit directions in the plane
    float length, depth;  // of the box in these directions
};

void QelDimensionLabels::AddLabels(QelControlShapes& shapes, const QelControlFrame& frame,
                                   const Side& side) {
    const float scale = frame.overlay.deviceScale;
    const auto image = frame.images.GetResource(side.key, scale);
    if (!image) return;
    for (const float direction : {-1.0f, 1.0f}) {
        const float4 edge = side.middle + side.across * (direction * side.depth / 2);
        const float height =
            2 * WorldLengthOfScreenOffset(frame.screen, edge, frame.Pixels(kTextHeight));
        if (!(height > 0)) continue;
        const float width =
            height * static_cast<float>(image->width) / static_cast<float>(image->height);
        // A text that is longer than the side makes room for those round the corner.
        const float room = kGap * height + std::max(0.0f, width - side.length) / 2;
        shapes.AddImage(*image, LabelMatrix(frame, edge + side.across * (direction * room),
                                            side.along, side.across, width, height));
    }
}

void QelDimensionLabels::Draw(const QelControlFrame& frame, const QelScene& scene,
                              const QelRenderState& state, const float4& ground, bool overAll) {
    const int32_t mode = frame.overlay.dimensionLabelMode;
    const auto [first, second] = PlaneAxes(mode, scene.upAxis == kQelZUp);
    const int third = 3 - first - second, up = scene.upAxis == kQelZUp ? 2 : 1;
    const QelBoundingBox9& box = scene.globalBoundingBox;
    const float low[] = {box.xMin, box.yMin, box.zMin}, high[] = {box.xMax, box.yMax, box.zMax};
    float4 middle(0, 0, 0, 1), axes[3] = {float4(0.0f), float4(0.0f), float4(0.0f)};
    for (int i = 0; i < 3; ++i) {
        axes[i][i] = 1;
        middle[i] = i != third ? (low[i] + high[i]) / 2 : i == up ? ground[i] : low[i];
    }

    // All old images go before a new one is asked for: two labels may share one.
    std::vector<Side> sides;
    const char* const names[] = {"Width0", "Depth0"};
    for (int i = 0; i < 2; ++i) {
        const int along = i ? second : first, across = i ? first : second;
        const float length = high[along] - low[along], depth = high[across] - low[across];
        const std::string text = MakeText(length, state);
        Label& label = fLabels[i];
        if (text != label.text) {
            frame.images.Remove(label.key, frame.overlay.deviceScale);
            label = {text, MakeKey(names[i], text)};
        }
        sides.push_back({label.key, middle, axes[along], axes[across], length, depth});
    }
    QelControlShapes shapes(frame);
    for (const Side& side : sides)
        AddLabels(shapes, frame, side);
    if (mode > 0 || overAll) glDisable(GL_DEPTH_TEST);
    shapes.DrawImages();
    glEnable(GL_DEPTH_TEST);
}
