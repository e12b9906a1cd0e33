#include "gl/surface/QelSurfaceShaderTest.h"

#include "base/QelLog.h"
#include "gl/surface/QelCgSurfaceShader.h"

bool QelSurfaceShadersWork(QelShaderProviderCallback provider, bool useCg) {
    QelShaderKey key;
    key.lightCount = 6;
    key.lights = {1, 1, 1, true, true};
    key.spotlights = key.twoSided = true;
    key.maps.fill(true);
    const bool work = QelCgSurfaceShader::Generate(provider, key, useCg) != nullptr;
    QelLogPrint(work ? "+++ Cg context: Initialized, Cg is usable\n"
                     : "--- Cg context: FAILED to initialize Cg, Cg shaders will not be used\n");
    return work;
}
