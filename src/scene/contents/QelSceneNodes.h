// The animation nodes of a scene, and where they place its meshes. Valid while nobody changes the
// list, a name or a parent.
#pragma once

#include <unordered_map>

#include "math/matrix/QelSSEMatrix.h"
#include "scene/lists/QelRecordNames.h"

class QelSceneNodes {
public:
    explicit QelSceneNodes(QelAnimation* first);

    // The mesh's node has its name. Of several nodes with one name, the first has it.
    QelAnimation* Find(const char* name) const { return fByName.Find(name); }

    // The mesh's matrix. One that has none is where its node and those above that one place it.
    QelSSEMatrix MatrixOf(const QelMesh& mesh) const;
    // From the mesh's positions into the scene: the pivot is taken off before the matrix acts.
    QelSSEMatrix PlaceOf(const QelMesh& mesh) const;

private:
    const QelAnimation* ParentOf(const QelAnimation& node) const;

    const QelRecordNames<QelAnimation> fByName;
    std::unordered_map<uint32_t, const QelAnimation*> fById;
};
