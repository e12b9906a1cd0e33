// The colour and the opacity that the user gives to each density of a volume.
#pragma once

#include "gl/context/objects/QelGLObject.h"

struct QelRenderSettings;

class QelTransferTexture : public QelGLObject {
public:
    QelTransferTexture();

    void Update(const QelRenderSettings& settings);
};
