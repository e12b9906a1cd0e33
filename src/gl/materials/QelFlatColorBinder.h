// Everything in the colour of the mode: plain faces, lines and dots.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelFlatColorBinder : public QelProgramBinder {
public:
    QelFlatColorBinder(const QelPassInput& pass, const QelRenderMode& mode);
};
