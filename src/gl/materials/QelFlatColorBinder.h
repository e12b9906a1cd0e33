// Draws plain faces, lines and dots in the one colour of the mode.
#pragma once

#include "gl/materials/QelProgramBinder.h"

class QelFlatColorBinder : public QelProgramBinder {
public:
    QelFlatColorBinder(const QelPassInput& pass, const QelRenderMode& mode);
};
