#include "zyn/instances/GeometryInst.h"

#include "zyn/core/Trace.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/log/ILog.h"

namespace ZYN {

void GeometryInst::setShader(const Ref<IShader>& shader) {
    const Ref<Shader> surface(shader);
    if (surface == mpShader) return;
    invalidateNodes(); // their meshes point at the old one
    mpShader = surface;
}

void GeometryInst::setGeometry(const Ref<IGeometry>& geometry) {
    const Ref<Geometry> shape(geometry);
    if (shape == mpGeometry) return;
    invalidateNodes(); // their meshes point at the old one
    mpGeometry = shape;
}

void GeometryInst::setClipper(const Ref<IClipper>& clipper) { mpClipper = Ref<Clipper>(clipper); }

void GeometryInst::setLightCollection(const Ref<ILightCollection>& lights) {
    mpLightCollection = Ref<LightCollection>(lights);
}

void GeometryInst::setSecondLightCollection(const Ref<ILightCollection>& lights) {
    mpSecondLightCollection = Ref<LightCollection>(lights);
}

void GeometryInst::ensureLoaded() {
    if (mpGeometry) mpGeometry->ensureLoaded();
}

bool GeometryInst::isModifiedSince(uint32_t stamp) const {
    return IsLaterStamp(getChangeStamp(), stamp) ||
           (mpGeometry && IsLaterStamp(mpGeometry->getChangeStamp(), stamp)) ||
           (mpClipper && IsLaterStamp(mpClipper->getChangeStamp(), stamp));
}

Ref<TransformedTriMesh> GeometryInst::createTransformedGeometry(const Matrix4& matrix) {
    const Ref<TriangleMesh> mesh(mpGeometry);
    if (!mesh) {
        postLogEntry("Unsupported Geometry Type", SEVERITY_ERROR);
        ZYN_QEL_ASSERT(mesh);
        return nullptr;
    }
    return new TransformedTriMesh(*mesh, matrix, *this);
}

} // namespace ZYN
