#include "gl/meshes/QelPrimitiveRuns.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/draw/QelGLVertexBuffer.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/meshes/QelJoinLines.h"

std::vector<uint32_t>& QelPrimitiveRuns::Of(int material) { return fRuns[std::max(material, 0)]; }

void QelPrimitiveRuns::Draw(uint32_t primitive, const QelGLVertexBuffer& buffer,
                            QelMaterialBinder& materials) const {
    for (const auto& [material, vertices] : fRuns) {
        if (vertices.empty() || !materials.Bind(material)) continue;
        if (primitive == GL_LINES)
            QelDrawJoinedLines(buffer, vertices);
        else
            buffer.DrawPrimitives(primitive, vertices);
    }
}
