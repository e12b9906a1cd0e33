#include "gl/frame/QelDrawItem.h"

#include "records/QelMesh.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"

std::array<uint8_t, 3> QelGetFaceColor(const QelDrawItem& item, int face) {
    const uint32_t id = item.firstFaceID + uint32_t(face);
    return {uint8_t(id >> 16), uint8_t(id >> 8), uint8_t(id)};
}

std::vector<QelDrawItem> QelWalkScene(QelDLNode* start) {
    std::vector<QelDrawItem> items;
    uint32_t faces = 0;
    int geometryNodes = 0;
    for (QelDLNode* node : QelDLWalk(start)) {
        const QelMesh* mesh = QelDLMeshOf(*node);
        if (!mesh) continue;
        QelDrawItem& item = items.emplace_back();
        item.mesh = mesh;
        item.node = node;
        item.transform = node->matrix;
        item.firstFaceID = faces;
        item.geometryIndex = QelDLModelOf(*node) ? geometryNodes++ : -1;
        const QelDLShadowSettings* shadows =
            node->overrides ? node->overrides->shadowSettings : nullptr;
        item.shadowOpacity = shadows ? shadows->opacity : mesh->opacity;
        item.renderFlags = QelDLGetNodeRenderFlags(node);
        item.isVisible = QelDLIsNodeVisible(node);
        item.isVolume = QelMeshIsVolume(*mesh);
        item.onlyCatchesShadows =
            mesh->meshKind == kQelMeshGroundPlane || (item.renderFlags & QEL_DL_CATCHES_SHADOWS);
        faces += uint32_t(mesh->faces > 0 ? mesh->faces : 0);
    }
    return items;
}
