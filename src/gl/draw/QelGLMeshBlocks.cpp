#include "gl/draw/QelGLMeshBlocks.h"

#include <GL/glew.h>

#include <utility>

namespace {

constexpr size_t kVertices = 8192, kTriangles = 16384; // of a block
constexpr size_t kFewestMeshes = 8;                    // that it has room for

bool HasBlocks() {
    return QelGLVertexArrayObject::IsSupported() &&
           (GLEW_VERSION_3_2 || GLEW_ARB_draw_elements_base_vertex);
}

// A bit for each.
unsigned AttributesOf(const QelGLStreams& mesh) {
    unsigned bits = 0;
    for (size_t i = 0; i < std::size(mesh.attributes); ++i)
        if (mesh.attributes[i].HasData()) bits |= 1u << i;
    return bits;
}

} // namespace

bool QelGLMeshBlocks::Put(const QelGLStreams& mesh, bool withAttributes, Place* place) {
    const size_t vertices = mesh.attributes[0].Count(), triangles = mesh.triangles.Count();
    const bool isSmall = vertices > 0 && vertices <= kVertices / kFewestMeshes &&
                         triangles <= kTriangles / kFewestMeshes;
    if (!isSmall || !HasBlocks()) {
        *place = {};
        return false;
    }
    if (!place->block || AttributesOf(*place->block) != AttributesOf(mesh) ||
        place->vertices.count < vertices || place->triangles.count < triangles) {
        *place = {};
        *place = FindPlace(mesh);
        withAttributes = true;
    }
    if (withAttributes)
        for (size_t i = 0; i < std::size(mesh.attributes); ++i)
            place->block->attributes[i].Write(place->vertices.first, mesh.attributes[i]);
    place->block->triangles.Write(place->triangles.first, mesh.triangles);
    return true;
}

QelGLMeshBlocks::Place QelGLMeshBlocks::FindPlace(const QelGLStreams& mesh) {
    const size_t vertices = mesh.attributes[0].Count(), triangles = mesh.triangles.Count();
    Block& block = fOpen[AttributesOf(mesh)];
    if (block.streams.use_count() == 1) block.vertices = block.triangles = 0; // all have gone
    if (!block.streams || block.vertices + vertices > kVertices ||
        block.triangles + triangles > kTriangles) {
        block = {};
        const auto streams = std::make_shared<QelGLStreams>();
        for (size_t i = 0; i < std::size(mesh.attributes); ++i)
            if (mesh.attributes[i].HasData()) streams->attributes[i].Reserve(kVertices);
        streams->triangles.Reserve(kTriangles);
        streams->RememberPlaces();
        block.streams = streams;
    }
    return {block.streams,
            {std::exchange(block.vertices, block.vertices + vertices), vertices},
            {std::exchange(block.triangles, block.triangles + triangles), triangles}};
}
