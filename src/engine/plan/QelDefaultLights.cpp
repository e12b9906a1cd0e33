#include "engine/plan/QelDefaultLights.h"

#include <span>

#include "base/QelMemory.h"
#include "scene/lights/QelLights.h"
#include "scene/lists/QelRecordList.h"

namespace {

struct WhiteLight {
    QelVector3 direction;
    float intensity;
    bool isOn;
};

constexpr WhiteLight kSceneLights[] = {
    {{0.3613f, 0.1987f, -0.45071f}, 1.0f, true},
    {{-0.1457f, -0.00029999949f, 0.58929f}, 0.75f, true},
};
constexpr WhiteLight kPrintLights[] = {
    {{-0.07353f, -0.30836f, -0.94842f}, 0.85f, true},
    {{0.06004f, -0.83888f, 0.54102f}, 0.45f, false},
    {{0.8629f, 0.50432f, 0.03272f}, 0.3f, false},
    {{-0.8629f, 0.47354f, 0.17654f}, 0.3f, false},
};

QelLight* MakeLights(std::span<const WhiteLight> descriptions) {
    QelLight* lights = nullptr;
    for (const WhiteLight& description : descriptions) {
        QelLight* light = QelAddInfiniteLight(&lights, description.direction, {1, 1, 1}, false,
                                              description.intensity, 0);
        if (!light) {
            QelFreeRecordList(&lights); // some of them would light every later picture wrongly
            QelThrowMemoryError();
        }
        light->isOn = description.isOn;
    }
    return lights;
}

} // namespace

QelDefaultLights::~QelDefaultLights() {
    QelFreeRecordList(&fSceneLights);
    QelFreeRecordList(&fPrintLights);
}

QelLight* QelDefaultLights::ForScene() {
    if (!fSceneLights) fSceneLights = MakeLights(kSceneLights);
    return fSceneLights;
}

QelLight* QelDefaultLights::ForPrintPreview() {
    if (!fPrintLights) fPrintLights = MakeLights(kPrintLights);
    return fPrintLights;
}
