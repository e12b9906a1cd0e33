// Small meshes lie together on the graphics card, since going from buffer to buffer takes longer
// than drawing them.
#pragma once

#include <cstddef>
#include <map>
#include <memory>

#include "gl/draw/QelGLStreams.h"

class QelGLMeshBlocks {
public:
    struct Room {
        size_t first = 0, count = 0;
    };
    // Where a mesh lies. The block lives as long as one of its meshes does.
    struct Place {
        std::shared_ptr<const QelGLStreams> block; // null: nowhere
        Room vertices, triangles;
    };

    // Sends a mesh to the card, to where it was before if it still fits there. Without attributes
    // only its triangles have changed. False, and the place is given up, when it is too large.
    // Throws ExceptionOGL when the card has no room.
    bool Put(const QelGLStreams& mesh, bool withAttributes, Place* place);

private:
    struct Block {
        std::shared_ptr<QelGLStreams> streams;
        size_t vertices = 0, triangles = 0; // that are taken
    };
    Place FindPlace(const QelGLStreams& mesh);

    std::map<unsigned, Block> fOpen; // by the attributes that its meshes have
};
