#include "gl/meshes/QelDrawMeshFaceIDs.h"

#include <GL/glew.h>

#include <algorithm>
#include <array>
#include <span>
#include <utility>
#include <vector>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/cut/QelGLCut.h"
#include "gl/draw/QelTriangleRanges.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelMeshToEye.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "gl/meshes/QelMeshInTile.h"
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

class Collector {
public:
    explicit Collector(const QelDrawItem& item)
        : fItem(item), fSkin(item.mesh, item.node, kQelSkinVertexStreams) {
        const QelVector3* bent = fSkin.IsValid() ? fSkin.GetSkinnedVertices() : nullptr;
        fPlaces = bent ? bent : item.mesh->vertex;
        if (fPlaces) fCount = uint32_t(item.mesh->vertices); // the host may count without any
    }

    // Neighbours share vertices but not their colour, so each triangle gets its own.
    void Add(const QelTriangleRanges& ranges, int face) {
        for (const auto& corners : ranges.TrianglesOf(face)) {
            if (std::ranges::max(corners) >= fCount) continue;
            for (const uint32_t corner : corners)
                triangles.places.push_back(fPlaces[corner]);
            triangles.colors.insert(triangles.colors.end(), 3,
                                    ColorOf(fItem.firstFaceID + uint32_t(face)));
        }
    }

    ColoredTriangles triangles;

private:
    const QelDrawItem& fItem;
    const QelSkinTransformer fSkin;
    const QelVector3* fPlaces;
    uint32_t fCount = 0;
};

// The host mostly asks for the few pixels under a pointer.
ColoredTriangles CollectTriangles(const QelPassInput& pass, const QelFaceFilter& filter,
                                  const QelDrawItem& item) {
    Collector collector(item);
    const std::span<const QelFaceBlock> blocks = pass.caches.Geometry().Blocks(item);
    if (blocks.empty() || filter.HasFaceList()) {
        const QelTriangleRanges ranges(*item.mesh);
        filter.ForEachFace(item, [&](int face) { collector.Add(ranges, face); });
        return std::move(collector.triangles);
    }
    const QelSSEMatrix toTile =
        pass.view.camera->GetProjectionMatrix(QelViewPart::kTile) * QelMeshToEye(pass.view, item);
    for (const QelFaceBlock& block : blocks) {
        if (QelIsOutsidePicture(block.box, toTile)) continue;
        const QelTriangleRanges ranges(*item.mesh, block);
        filter.ForEachFace(item, block.firstFace, block.endFace,
                           [&](int face) { collector.Add(ranges, face); });
    }
    return std::move(collector.triangles);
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
    CollectTriangles(pass, filter, item).Draw();
}
