#include "zyn/geometry/Geometry.h"

#include "zyn/core/Trace.h"

namespace ZYN {

void Geometry::setLoader(const Ref<IGeometryLoader>& loader) {
    mpLoader = loader;
    if (!mbLoaded) touch(); // scenes may have found it empty
}

uint32_t Geometry::touch() {
    markChanged();
    return getChangeStamp();
}

void Geometry::ensureLoaded() {
    if (mbLoaded || !mpLoader) return;
    try {
        mpLoader->load(Ref<IGeometry>(this));
    } catch (...) {
        mbLoaded = false; // which the first stream set: the next scene asks again
        throw;
    }
    mbLoaded = true;
}

void Geometry::unload() {
    ZYN_QEL_ASSERT(mbLoaded);
    if (mpLoader) mpLoader->unload(Ref<IGeometry>(this));
    mbLoaded = false;
    touch(); // what scenes made from the data still points at them
}

} // namespace ZYN
