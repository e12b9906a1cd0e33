#include "gl/surface/QelSurfaceShaderTest.h"

#include "base/QelLog.h"
#include "gl/shaders/QelChooseCgProfiles.h"
#include "gl/surface/QelCgSurfaceShader.h"

bool QelSurfaceShadersWork(QelShaderProviderCallback provider, bool useCg) {
    QelShaderKey key;
    key.lightCount = 6;
    key.lights = {1, 1, 1, true, true};
    key.spotlights = key.twoSided = true;
    key.maps.fill(true);
    const auto profiles = QelChooseCgProfiles(QelGetLatestCgProfiles());
    if (!profiles || !QelCgSurfaceShader::Generate(provider, key, useCg)) {
        QelLogPrint("--- Cg context: FAILED to initialize Cg, Cg shaders will not be used\n");
        return false;
    }
    QelLogPrint("+++ Cg context: Initialized, Cg is usable\n");
    QelLogPrint("+++ Best Cg Vertex Profile Detected: '%s'\n",
                QelGetCgProfileName(profiles->vertex));
    QelLogPrint("+++ Best Cg Fragment Profile Detected: '%s'\n",
                QelGetCgProfileName(profiles->fragment));
    return true;
}
