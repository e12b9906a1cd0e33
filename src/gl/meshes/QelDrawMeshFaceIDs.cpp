#include "gl/meshes/QelDrawMeshFaceIDs.h"

#include <GL/glew.h>

#include <algorithm>
#include <array>
#include <vector>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelGLCut.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

using Color = std::array<uint8_t, 4>;

Color ColorOf(uint32_t faceID) {
    return {uint8_t(faceID >> 16), uint8_t(faceID >> 8), uint8_t(faceID), 255};
}

struct ColoredTriangles {
    std::vector<QelVector3> places;
    std::vector<Color> colors;

    void Draw() const {
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_COLOR_ARRAY);
        glVertexPointer(3, GL_FLOAT, 0, places.data());
        glColorPointer(4, GL_UNSIGNED_BYTE, 0, colors.data());
        glDrawArrays(GL_TRIANGLES, 0, GLsizei(places.size()));
        glPopClientAttrib();
    }
};

// Neighbours share vertices but not their colour, so each triangle gets its own.
ColoredTriangles CollectTriangles(const QelFaceFilter& filter, const QelDrawItem& item) {
    const QelMesh& mesh = *item.mesh;
    const QelSkinTransformer skin(&mesh, item.node, kQelSkinVertexStreams);
    const QelVector3* bent = skin.IsValid() ? skin.GetSkinnedVertices() : nullptr;
    const QelVector3* places = bent ? bent : mesh.vertex;
    const QelTriangleRanges ranges(mesh);

    ColoredTriangles triangles;
    filter.ForEachFace(item, [&](int face) {
        for (const auto& corners : ranges.TrianglesOf(face)) {
            if (std::ranges::max(corners) >= uint32_t(mesh.vertices)) continue;
            for (const uint32_t corner : corners)
                triangles.places.push_back(places[corner]);
            triangles.colors.insert(triangles.colors.end(), 3,
                                    ColorOf(item.firstFaceID + uint32_t(face)));
        }
    });
    return triangles;
}

} // namespace

void QelDrawMeshFaceIDs(const QelPassInput& pass, const QelFaceFilter& filter,
                        const QelDrawItem& item) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_TRANSFORM_BIT | GL_CURRENT_BIT);
    const QelGLCut cut(pass.view);
    for (const GLenum blurring : {GL_LIGHTING, GL_TEXTURE_2D, GL_CULL_FACE, GL_BLEND, GL_DITHER,
                                  GL_MULTISAMPLE, GL_POLYGON_SMOOTH})
        glDisable(blurring);
    if (pass.scene.state->faceIDsInBoundingBoxMode) {
        glColor4ubv(ColorOf(item.firstFaceID).data());
        QelDrawBoxSides(item.mesh->untransformedBBox);
        return;
    }
    CollectTriangles(filter, item).Draw();
}
