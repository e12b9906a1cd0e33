#pragma once

#include "zyn/geometry/Geometry.h"
#include "zyn/scene/BaseGeometryInst.h"
#include "zyn/scene/Clipper.h"
#include "zyn/scene/IGeometryInst.h"
#include "zyn/scene/LightCollection.h"
#include "zyn/shaders/Shader.h"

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

    // Without a count: pre-shaders and render threads read them.
    Shader* getShader() const { return mpShader.get(); }
    Geometry* getGeometry() const { return mpGeometry.get(); }
    const LightCollection* getLightCollection() const { return mpLightCollection.get(); }
    const LightCollection* getSecondLightCollection() const {
        return mpSecondLightCollection.get();
    }

    // The geometry as it stands in the world with this matrix, ready to be traced. Null when there
    // is none or when it is no triangle mesh.
    Ref<TransformedGeometry> createTransformedGeometry(const Matrix4& matrix);

private:
    Ref<Geometry> mpGeometry;
    Ref<Shader> mpShader;
    Ref<Clipper> mpClipper;
    Ref<LightCollection> mpLightCollection;
    Ref<LightCollection> mpSecondLightCollection;
};

} // namespace ZYN
