// Collects lines, dots or triangles of a mesh by material, and draws them.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

class QelGLVertexBuffer;
class QelMaterialBinder;

class QelPrimitiveRuns {
public:
    // The indices of the vertices of one material.
    std::vector<uint32_t>& Of(int material);
    // `primitive` as OpenGL names it.
    void Draw(uint32_t primitive, const QelGLVertexBuffer& buffer,
              QelMaterialBinder& materials) const;

private:
    std::map<int, std::vector<uint32_t>> fRuns; // by material, which may be any damaged number
};
