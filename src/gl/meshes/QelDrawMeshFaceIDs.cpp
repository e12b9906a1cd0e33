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
#include "gl/materials/QelFaceCulling.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "gl/meshes/QelMeshInTile.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "scene/skin/QelPosedMesh.h"

namespace {

struct ColoredTriangles {
    std::vector<QelVector3> places;
    std::vector<std::array<uint8_t, 3>> colors;

    void Draw() const {
        if (places.empty()) return;
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_COLOR_ARRAY);
        glVertexPointer(3, GL_FLOAT, 0, places.data());
        glColorPointer(3, GL_UNSIGNED_BYTE, 0, colors.data());
        glDrawArrays(GL_TRIANGLES, 0, GLsizei(places.size()));
        glPopClientAttrib();
    }
};

// By whether the material hides their backs, through which the host points at what lies behind.
struct FaceTriangles {
    ColoredTriangles twoSided, oneSided;
};

class Collector {
public:
    Collector(const QelPassInput& pass, const QelDrawItem& item)
        : fMaterials(pass.caches.Materials()), fItem(item), fMesh(*item.mesh, item.node) {}

    // Neighbours share vertices but not their colour, so each triangle gets its own.
    void Add(const QelTriangleRanges& ranges, int face) {
        ColoredTriangles& side = IsOneSided(face) ? triangles.oneSided : triangles.twoSided;
        for (const auto& corners : ranges.TrianglesOf(face)) {
            if (std::ranges::max(corners) >= fMesh.places.size()) continue;
            for (const uint32_t corner : corners)
                side.places.push_back(fMesh.places[corner]);
            side.colors.insert(side.colors.end(), 3, QelGetFaceColor(fItem, face));
        }
    }

    FaceTriangles triangles;

private:
    bool IsOneSided(int face) const {
        const int material = std::max(int(fItem.mesh->face[face].materialID), 0);
        const QelGLCachedMaterial* cached = fMaterials.Get(material);
        return cached && !cached->material->twoSided;
    }

    const QelMaterialStore& fMaterials;
    const QelDrawItem& fItem;
    const QelPosedMesh fMesh;
};

// The host mostly asks for the few pixels under a pointer.
FaceTriangles CollectTriangles(const QelPassInput& pass, const QelFaceFilter& filter,
                               const QelDrawItem& item, const QelSSEMatrix& toTile) {
    Collector collector(pass, item);
    const std::span<const QelFaceBlock> blocks = pass.caches.Geometry().Blocks(item);
    if (blocks.empty() || filter.HasFaceList()) {
        const QelTriangleRanges ranges(*item.mesh);
        filter.ForEachFace(item, [&](int face) { collector.Add(ranges, face); });
        return std::move(collector.triangles);
    }
    for (const QelFaceBlock& block : blocks) {
        if (QelIsOutsidePicture(block.box, toTile)) continue;
        const QelTriangleRanges ranges(*item.mesh, block);
        filter.ForEachFace(item, block.firstFace, block.endFace,
                           [&](int face) { collector.Add(ranges, face); });
    }
    return std::move(collector.triangles);
}

} // namespace

void QelDrawMeshFaceIDs(const QelPassInput& pass, const QelRenderMode& mode,
                        const QelFaceFilter& filter, const QelDrawItem& item) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_TRANSFORM_BIT | GL_CURRENT_BIT |
                                         GL_POLYGON_BIT);
    const QelGLCut cut(pass.view);
    for (const GLenum blurring : {GL_LIGHTING, GL_TEXTURE_2D, GL_CULL_FACE, GL_BLEND, GL_DITHER,
                                  GL_MULTISAMPLE, GL_POLYGON_SMOOTH})
        glDisable(blurring);
    if (pass.scene.state->faceIDsInBoundingBoxMode) {
        glColor3ubv(QelGetFaceColor(item, 0).data());
        QelDrawBoxSides(item.mesh->untransformedBBox);
        return;
    }
    const QelSSEMatrix toTile =
        pass.view.camera->GetProjectionMatrix(QelViewPart::kTile) * QelMeshToEye(pass.view, item);
    const FaceTriangles triangles = CollectTriangles(pass, filter, item, toTile);
    QelSetFrontFaces(toTile);
    QelCullBackFaces(mode.cullBackFaces);
    triangles.twoSided.Draw();
    QelCullBackFaces(true);
    triangles.oneSided.Draw();
}
