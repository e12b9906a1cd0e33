#include "overlay/QelMaterialTint.h"

#include <GL/gl.h>

#include <algorithm>
#include <functional>
#include <iterator>
#include <span>
#include <vector>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/context/QelGLGuards.h"
#include "gl/frame/QelMaterialBinder.h"
#include "overlay/styles/QelControlStyles.h"
#include "records/controls/QelOverlayState.h"
#include "scene/displaylist/QelDLMaterials.h"

namespace {

constexpr double kTintDepth = 0.999999; // wins over the faces that it lies on

class Tint : public QelMaterialBinder {
public:
    // Materials by their place in the display list; -1: none is hovered.
    Tint(std::vector<int32_t> selected, int32_t hovered, const MaterialOverlayColorScheme& colors)
        : fSelected(std::move(selected)), fHovered(hovered), fColors(colors) {}

    void Begin(const QelDrawItem&) override {}
    bool Bind(int material) override {
        const float4 color = ColorOf(material);
        glColor4fv(&color.x);
        return color.w > 0;
    }

private:
    float4 ColorOf(int material) const {
        if (std::ranges::find(fSelected, material) != fSelected.end()) return fColors.selected;
        if (material == fHovered) return fColors.hovered;
        return fSelected.empty() ? float4(0.0f) : fColors.unselected;
    }

    const std::vector<int32_t> fSelected;
    const int32_t fHovered;
    const MaterialOverlayColorScheme& fColors;
};

int32_t HoveredMaterial(const QelOverlayInput& input) {
    const QelMaterial* hovered = input.overlay.hoveredMaterial;
    if (!hovered) return -1;
    const int32_t index = QelDLFindMaterialByID(&input.displayList, hovered);
    if (index < 0) QelLogPrint("Hovered material disappears!\n");
    return index;
}

void Draw(const QelOverlayInput& input, Tint tint, std::span<QelDLNode* const> nodes) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_CURRENT_BIT);
    glDepthRange(0, kTintDepth);
    for (const QelDLNode* node : nodes)
        input.scenery.drawMeshes(tint, node);
}

} // namespace

void QelTintSelectedMaterials(const QelOverlayInput& input,
                              const MaterialOverlayColorScheme& colors) {
    constexpr int32_t kMost = 256;
    const QelOverlayState& overlay = input.overlay;
    const int32_t count = overlay.selectedMaterialCount;
    if (!input.scenery.drawMeshes || !overlay.drawSelection || count < 1 ||
        !overlay.selectedMaterialPtrMulti)
        return;
    QEL_ASSERT(count <= kMost, "Too Many materials selected!");
    if (count > kMost) return;

    std::vector<int32_t> selected;
    for (const QelMaterial* material : std::span(overlay.selectedMaterialPtrMulti, size_t(count))) {
        if (!material) continue;
        if (material->noSelectionHighlight) return;
        selected.push_back(QelDLFindMaterialByID(&input.displayList, material));
        QEL_ASSERT(selected.back() >= 0,
                   "WARNING: Cannot find a selected material from .selectedMaterialPtrMulti");
    }
    QelDLNode* const all[] = {nullptr};
    Draw(input, Tint(std::move(selected), HoveredMaterial(input), colors), all);
}

void QelTintHoveredMaterial(const QelOverlayInput& input,
                            const MaterialOverlayColorScheme& colors) {
    const QelOverlayState& overlay = input.overlay;
    const int32_t hovered = HoveredMaterial(input);
    if (hovered < 0 || !input.scenery.drawMeshes || !overlay.drawSelection ||
        !overlay.selectedNodes || overlay.selectedNodeCount < 1)
        return;
    const std::span selected(overlay.selectedNodes, size_t(overlay.selectedNodeCount));
    std::vector<QelDLNode*> nodes; // a null would stand for all
    std::ranges::copy_if(selected, std::back_inserter(nodes), std::identity());
    Draw(input, Tint({}, hovered, colors), nodes);
}
