// The lights of a scene that has none, and those of a print preview.
#pragma once

#include "records/QelLight.h"

class QelDefaultLights {
public:
    QelDefaultLights() = default;
    ~QelDefaultLights();
    QelDefaultLights(const QelDefaultLights&) = delete;
    QelDefaultLights& operator=(const QelDefaultLights&) = delete;

    // Linked lists, made at the first call. Throw qel_exception without memory.
    QelLight* ForScene();
    QelLight* ForPrintPreview();

private:
    QelLight* fSceneLights = nullptr;
    QelLight* fPrintLights = nullptr;
};
