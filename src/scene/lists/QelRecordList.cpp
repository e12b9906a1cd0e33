#include "scene/lists/QelRecordList.h"

#include "base/QelAssert.h"
#include "scene/lists/QelExtensionBlocks.h"

void QelReleaseRecord(QelLight* light) {
    QelFreeExtensionBlock(light->extension);
    QelMemoryFree(light);
}

void QelReleaseRecord(QelCamera* camera) {
    QelFreeExtensionBlock(camera->extension);
    QelMemoryFree(camera);
}

bool QelIsListKind(QelRecordKind kind) {
    return QEL_ASSERT(kind != QelRecordKind::Material,
                      "This function should not be used with materials!");
}

QelLight* QelFindImageBasedLight(QelLight* const* lights) {
    QelLight* light = lights ? *lights : nullptr;
    while (light && light->type != kQelLightImageBased)
        light = light->next;
    return light;
}
