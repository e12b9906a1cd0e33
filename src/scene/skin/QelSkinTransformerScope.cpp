#include "scene/skin/QelSkinTransformerScope.h"

#include "base/QelAssert.h"

namespace {

const QelSkinTransformer* gActiveTransformer = nullptr;

}

const QelSkinTransformer* QelGetActiveSkinTransformer() { return gActiveTransformer; }

QelSkinTransformerScope::QelSkinTransformerScope(const QelMesh* mesh, const QelDLNode* node,
                                                 uint32_t streams, bool activate) {
    if (!activate || !IsSlotFree()) return;
    auto transformer = std::make_unique<QelSkinTransformer>(mesh, node, streams);
    if (!transformer->IsValid()) return;
    fOwned = std::move(transformer);
    gActiveTransformer = fOwned.get();
    fActive = true;
}

QelSkinTransformerScope::QelSkinTransformerScope(const QelSkinTransformer* transformer,
                                                 bool activate) {
    if (!activate || !transformer || !transformer->IsValid() || !IsSlotFree()) return;
    gActiveTransformer = transformer;
    fActive = true;
}

QelSkinTransformerScope::~QelSkinTransformerScope() {
    if (fActive) gActiveTransformer = nullptr;
}

bool QelSkinTransformerScope::IsSlotFree() {
    QEL_ASSERT(gActiveTransformer == NULL,
               "Cannot install other skin transformer while the previous one still active. Check "
               "your stack!");
    return !gActiveTransformer;
}
