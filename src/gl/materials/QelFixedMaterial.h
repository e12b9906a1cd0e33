// Materials without a program, drawn by fixed-function OpenGL: their colours and their diffuse map
// in the light of the scene's strongest lights.
#pragma once

#include "gl/frame/QelPassInput.h"

struct QelGLCachedMaterial;

struct QelFixedMaterial {
    QelVector3 diffuse = {1, 1, 1};
    QelVector3 specular = {0, 0, 0};
    QelVector3 emission = {0, 0, 0};
    float opacity = 1;
    float shininess = 128; // OpenGL's exponent
};

void QelBindFixedMaterial(const QelPassInput& pass, const QelFixedMaterial& material);
void QelBindFixedMaterial(const QelPassInput& pass, const QelGLCachedMaterial& material);
void QelUnbindFixedMaterial();
