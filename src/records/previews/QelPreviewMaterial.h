// Replaces one material of the scene while the host previews a change.
#pragma once

#include "records/QelTypes.h"

struct QelMaterial;

struct QelPreviewMaterial {
    uint32_t materialIndex; // into the display list's materials
    uint8_t pad4[4];
    QelMaterial* material;
};

QEL_RECORD_SIZE(QelPreviewMaterial, 16);
QEL_RECORD_OFFSET(QelPreviewMaterial, materialIndex, 0);
QEL_RECORD_OFFSET(QelPreviewMaterial, material, 8);
