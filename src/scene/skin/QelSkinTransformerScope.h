// Makes a skin transformer the active one while the scope lives, so that mesh functions far below
// see the bent mesh. There is one active transformer in the process, for the host's thread.
#pragma once

#include "scene/skin/QelSkinTransformer.h"

class QelSkinTransformerScope {
public:
    // Makes a transformer of its own. Without bones or a pose there is none, and the mesh is seen
    // as it is. Refused, with a report, while another transformer is active.
    QelSkinTransformerScope(const QelMesh* mesh, const QelDLNode* node, uint32_t streams,
                            bool activate);
    // Lends a valid transformer, which must outlive the scope; refused in the same way.
    QelSkinTransformerScope(const QelSkinTransformer* transformer, bool activate);
    ~QelSkinTransformerScope();

    QelSkinTransformerScope(const QelSkinTransformerScope&) = delete;
    QelSkinTransformerScope& operator=(const QelSkinTransformerScope&) = delete;

private:
    static bool IsSlotFree();

    std::unique_ptr<QelSkinTransformer> fOwned;
    bool fActive = false;
};

// The active transformer, or null.
const QelSkinTransformer* QelGetActiveSkinTransformer();
