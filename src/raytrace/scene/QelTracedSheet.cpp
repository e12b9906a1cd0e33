#include "raytrace/scene/QelTracedSheet.h"

#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelRenderState.h"

void QelTracedSheet::Load(const QelTracedCutMarks& marks, ZYN::IContext& context,
                          ZYN::IGeometryGroupInst* meshes) {
    Clear();
    if (!marks.sheet || !meshes) return;
    static constexpr uint32_t kTriangles[4][3] = {{0, 1, 2}, {0, 2, 3}, {2, 1, 0}, {3, 2, 0}};
    static constexpr uint32_t kWithoutShadows[4] = {};
    fCorners = *marks.sheet;
    fShader = QelMade(context.createShader("QuillmereUnshadedColorShader"));
    const auto geometry =
        QelMade(ZYN::Ref<ZYN::ITriangleMesh>(context.createGeometry("TriangleMesh")));
    geometry->setCounts(int32_t(fCorners.size()), marks.isCulled ? 4 : 2);
    geometry->setVertexStream(ZYN::VERTEX_POSITION, 3, ZYN::FLOAT, fCorners.data());
    geometry->setFaceStream(ZYN::FACE_INDICES, 3, ZYN::UINT, kTriangles);
    geometry->setFaceStream(ZYN::FACE_FLAGS, 1, ZYN::UINT, kWithoutShadows);
    const auto instance = QelMade(context.createGeometryInst());
    instance->setGeometry(geometry);
    instance->setShader(fShader);
    meshes->addChild(instance);
}

void QelTracedSheet::UpdateColor(const QelRaytraceRequest& request) const {
    const QelClipPlaneSettings& cut = request.renderState.clipPlane;
    if (fShader)
        fShader->setParameter("ConstantColor", cut.planeColor.x, cut.planeColor.y, cut.planeColor.z,
                              cut.planeOpacity);
}
