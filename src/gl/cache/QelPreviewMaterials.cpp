#include "gl/cache/QelPreviewMaterials.h"

#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLMaterials.h"
#include "scene/material/QelPreviewMaterials.h"
#include "scene/print/QelPrintNoise.h"

void QelPreviewMaterials::Refresh(const QelSceneInput& scene) {
    const QelRenderState& state = *scene.state;
    const bool showsGeometry =
        state.currentRenderSettings.face_style == k3DStyleGeometryPreview && scene.displayList;
    fMode = state.printPreview ? QelPreviewMode::kPrint
            : showsGeometry    ? QelPreviewMode::kGeometry
                               : QelPreviewMode::kNone;
    fNoise = {};
    if (state.printPreview && scene.print) fNoise = QelFindPrintNoise(*scene.print);

    fMaterials.clear();
    if (!showsGeometry) return;
    for (int i = 0; i < QelDLGetMaterialCount(*scene.displayList); ++i)
        fMaterials.push_back(QelMakePreviewMaterial(*scene.displayList, i, state));
}

const QelMaterial* QelPreviewMaterials::Get(int index) const {
    const bool isThere = index >= 0 && size_t(index) < fMaterials.size();
    return isThere ? &fMaterials[size_t(index)] : nullptr;
}
