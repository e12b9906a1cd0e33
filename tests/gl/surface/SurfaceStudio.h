// A ball, seen along -z without perspective, and what it takes to light it.
#pragma once

#include "base/QelMemory.h"
#include "gl/surface/QelCgSurfaceShader.h"
#include "host/editor/ShaderFiles.h"
#include "scene/lights/QelLights.h"
#include "scene/material/QelMaterials.h"
#include "tests/gl/Canvas.h"

// A light that stands at a place and looks at another one, changed as the test likes.
template <typename Change>
QelGLCachedLight MakeLight(QelLightType type, const QelVector3& place, const QelVector3& target,
                           Change change) {
    const QelMemoryPtr<QelLight> light(QelCreateLight());
    light->type = type;
    light->color = {1, 0.9f, 0.8f};
    light->intensity = 1;
    light->specularOn = 1;
    change(*light);
    QelLightSetPositionAndTarget(light.get(), &place, &target);
    return QelCacheLight(*light);
}

inline QelShaderKey KeyFor(const QelGLCachedLight& light) {
    QelShaderKey key;
    key.lightCount = 1;
    key.lights.infinite = light.light.type == kQelLightInfinite;
    key.lights.spot = light.light.type == kQelLightSpot;
    key.lights.point = light.light.type == kQelLightPoint;
    return key;
}

inline QelMaterial MakeMaterial(const QelVector3& diffuse) {
    QelMaterial material;
    QelInitMaterial(&material);
    material.ambient = {1, 1, 1};
    material.diffuse = diffuse;
    material.specular = {0.5f, 0.5f, 0.5f};
    material.shininess = 0.5f;
    return material;
}

// The ball fills the picture but for a thin frame.
constexpr float kBallRadius = 0.95f;

inline void ShowBall(QelCgSurfaceShader& shader) {
    shader.SetTransforms({.modelView = QelSSEMatrix::Identity(),
                          .projection = QelSSEMatrix::Scaling(kBallRadius, kBallRadius, -0.1f)});
    QelSurfaceView view;
    view.orthographic = true;
    shader.SetView(view);
}

inline void DrawBall(Canvas& canvas, const QelCgSurfaceShader& shader) {
    canvas.Clear();
    shader.Bind();
    Canvas::DrawSphere();
    shader.Unbind();
}
