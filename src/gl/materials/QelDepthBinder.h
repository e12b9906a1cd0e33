// Shows the distance of surfaces as brightness, or only writes it to the depth buffer.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelDepthBinder : public QelProgramBinder {
public:
    QelDepthBinder(const QelPassInput& pass, const QelRenderMode& mode);
    ~QelDepthBinder() override;
};
