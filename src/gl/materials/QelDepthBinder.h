// How near a surface is, as brightness; or only in the depth buffer, without any colour.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelDepthBinder : public QelProgramBinder {
public:
    QelDepthBinder(const QelPassInput& pass, const QelRenderMode& mode);
    ~QelDepthBinder() override;
};
