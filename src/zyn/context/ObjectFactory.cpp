#include "zyn/context/ObjectFactory.h"

#include "zyn/backgrounds/BackgroundShader.h"
#include "zyn/geometry/TriangleMesh.h"

namespace ZYN {

// The one list of the classes that clients create by name, a line each.
ObjectFactory::ObjectFactory() {
    for (const AssetType* type : {
             &BackgroundShader::staticType(), // known by name, but abstract
             &TriangleMesh::staticType(),
         })
        registerType(*type);
}

} // namespace ZYN
