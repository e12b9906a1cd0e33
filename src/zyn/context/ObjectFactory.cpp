#include "zyn/context/ObjectFactory.h"

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/backgrounds/ConstantColorBackground.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/transformers/ConstVelocityTransformer.h"
#include "zyn/transformers/QuantumTransformer.h"

namespace ZYN {

// The one list of the classes that clients create by name, a line each.
ObjectFactory::ObjectFactory() {
    for (const AssetType* type : {
             &BackgroundShader::staticType(), // known by name, but abstract
             &ConstantColorBackground::staticType(),
             &ConstTransformer::staticType(),
             &ConstVelocityTransformer::staticType(),
             &QuantumTransformer::staticType(),
             &TriangleMesh::staticType(),
         })
        registerType(*type);
}

} // namespace ZYN
