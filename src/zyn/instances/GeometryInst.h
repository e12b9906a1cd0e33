#pragma once

#include "zyn/geometry/Geometry.h"
#include "zyn/instances/BaseGeometryInst.h"
#include "zyn/instances/IGeometryInst.h"
#include "zyn/lighting/LightCollection.h"
#include "zyn/ray/Shader.h"
#include "zyn/rayquery/Clipper.h"

namespace ZYN {

class GeometryInst : public BaseGeometryInst, public virtual IGeometryInst {
public:
    void setShader(const Ref<IShader>& shader) override;
    void setClipper(const Ref<IClipper>& clipper) override;
    void setGeometry(const Ref<IGeometry>& geometry) override;
    void setLightCollection(const Ref<ILightCollection>& lights) override;
    void setSecondLightCollection(const Ref<ILightCollection>& lights) override;

    void ensureLoaded() override;
    bool isModifiedSince(uint32_t stamp) const override;
    Ref<TransformedTriMesh> createTransformedGeometry(const Matrix4& matrix) override;

    // Without counting: pre-shaders and render threads read them.
    Shader* getShader() const { return mpShader.get(); }
    const Geometry* getGeometry() const override { return mpGeometry.get(); }
    const Clipper* getClipper() const { return mpClipper.get(); }
    const LightCollection* getLightCollection() const { return mpLightCollection.get(); }
    const LightCollection* getSecondLightCollection() const {
        return mpSecondLightCollection.get();
    }

private:
    Ref<Geometry> mpGeometry;
    Ref<Shader> mpShader;
    Ref<Clipper> mpClipper;
    Ref<LightCollection> mpLightCollection;
    Ref<LightCollection> mpSecondLightCollection;
};

} // namespace ZYN
