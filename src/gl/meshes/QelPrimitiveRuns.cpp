#include "gl/meshes/QelPrimitiveRuns.h"

#include <GL/glew.h>

#include <algorithm>

#include "gl/draw/QelGLVertexBuffer.h"
#include "gl/frame/QelMaterialBinder.h"
#include "gl/meshes/QelJoinLines.h"

std::vector<uint32_t>& QelPrimitiveRuns::Of(int material) {
    const auto index = size_t(std::max(material, 0));
    if (index >= fRuns.size()) fRuns.resize(index + 1);
    return fRuns[index];
}

void QelPrimitiveRuns::Draw(uint32_t primitive, const QelGLVertexBuffer& buffer,
                            QelMaterialBinder& materials) const {
    for (size_t material = 0; material < fRuns.size(); material++) {
        if (fRuns[material].empty() || !materials.Bind(int(material))) continue;
        if (primitive == GL_LINES)
            QelDrawJoinedLines(buffer, fRuns[material]);
        else
            buffer.DrawPrimitives(primitive, fRuns[material]);
    }
}
