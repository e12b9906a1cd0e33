// The animation nodes of a scene, and where they place its meshes. Valid while nobody changes the
// list, a name or a parent.
#pragma once

#include <unordered_map>

#include "math/matrix/QelSSEMatrix.h"
#include "scene/lists/QelRecordNames.h"

constexpr uint32_t kQelSkeletonRootType = 7; // QelAnimation::nodeType

class QelSceneNodes {
public:
    explicit QelSceneNodes(QelAnimation* first);

    // The mesh's node has its name. Of several nodes with one name, the first has it.
    QelAnimation* Find(const char* name) const { return fByName.Find(name); }

    // Null for a root, also for one that names a missing parent.
    QelAnimation* ParentOf(const QelAnimation& node) const;
    // The topmost above the node, or the node itself. Null if the parents form a circle.
    QelAnimation* RootOf(QelAnimation* node) const;

    // The node's own placement; the identity if it has none.
    static QelSSEMatrix PlacementOf(const QelAnimation& node);

    // The mesh's matrix. One that has none is where its node and those above that one place it.
    QelSSEMatrix MatrixOf(const QelMesh& mesh) const;
    // From the mesh's positions into the scene: the pivot is taken off before the matrix acts.
    QelSSEMatrix PlaceOf(const QelMesh& mesh) const;

private:
    const QelRecordNames<QelAnimation> fByName;
    std::unordered_map<uint32_t, QelAnimation*> fById;
};
