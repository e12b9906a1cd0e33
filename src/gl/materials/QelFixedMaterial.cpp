/*
 * Draws materials with OpenGL's fixed pipeline instead of a shader. Binding first sets the lights
 * and then the material's colours; for a cached material the diffuse texture follows.
 * QelUnbindFixedMaterial() has to come after the last one, since lighting, lights and texturing
 * stay enabled until then. The modelview matrix must be the current one on entry, because the
 * lights are placed through it.
 */
#include "gl/materials/QelFixedMaterial.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <vector>

#include "gl/cache/QelGLCacher.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/materials/QelMapTexture.h"

namespace {

constexpr int kMostLights = 8; // OpenGL has no more
constexpr float kBlack[] = {0, 0, 0, 1};

void SetLight(GLenum name, const QelGLCachedLight& light) {
    constexpr float kWidestCone = 89, kNoCone = 180; // degrees, half the angle
    glLightfv(name, GL_AMBIENT, kBlack);
    glLightfv(name, GL_DIFFUSE, &light.color.x);
    glLightfv(name, GL_SPECULAR, &light.color.x);
    glLightfv(name, GL_POSITION, &light.position.x);
    const bool isSpot = light.light.type == kQelLightSpot;
    // OpenGL takes half the cone's angle, from 0 to 90 degrees, or 180 for none. A falloff of 60
    // gives 30, one of 200 is held at 89.
    glLightf(name, GL_SPOT_CUTOFF,
             isSpot ? std::clamp(light.light.falloff / 2, 1.0f, kWidestCone) : kNoCone);
    if (isSpot) {
        const float4 way = light.target - light.position;
        glLightfv(name, GL_SPOT_DIRECTION, &way.x);
    }
    glEnable(name);
}

std::vector<const QelGLCachedLight*> FindStrongest(std::span<const QelGLCachedLight> lights) {
    std::vector<const QelGLCachedLight*> strongest;
    for (const QelGLCachedLight& light : lights)
        if (light.light.type != kQelLightImageBased) strongest.push_back(&light);
    // Stable, so that lights of equal effect keep their order and the choice among them doesn't
    // vary.
    std::ranges::stable_sort(strongest, std::greater(), &QelGLCachedLight::effect);
    strongest.resize(std::min(strongest.size(), size_t(kMostLights)));
    return strongest;
}

// Lights stand in the world.
void SetLights(const QelPassInput& pass) {
    glPushMatrix();
    // OpenGL transforms positions and directions by the current matrix when they are set, so that
    // of a mesh would move the lights along with it.
    glLoadMatrixf(pass.view.camera->GetModelViewMatrix().Data());
    int count = 0;
    for (const QelGLCachedLight* light : FindStrongest(pass.caches.Lights().Lights()))
        SetLight(GLenum(GL_LIGHT0 + count++), *light);
    glPopMatrix();
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, kBlack);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_TRUE);
    glEnable(GL_LIGHTING);
    // Matrices that scale would otherwise change the length of normals and so the brightness.
    glEnable(GL_NORMALIZE);
}

} // namespace

void QelBindFixedMaterial(const QelPassInput& pass, const QelFixedMaterial& material) {
    SetLights(pass);
    const auto set = [&](GLenum what, const QelVector3& color) {
        const float values[] = {color.x, color.y, color.z, material.opacity};
        glMaterialfv(GL_FRONT_AND_BACK, what, values);
    };
    set(GL_DIFFUSE, material.diffuse);
    set(GL_AMBIENT, {0, 0, 0});
    set(GL_EMISSION, material.emission);
    set(GL_SPECULAR, material.specular);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, material.shininess);
}

void QelBindFixedMaterial(const QelPassInput& pass, const QelGLCachedMaterial& cached) {
    constexpr float kSharpest = 128;
    const QelMaterial& material = *cached.material;
    const auto texture = QelFindMapTexture(pass.scene, cached, QelDiffuseMap);
    const QelVector3& light = pass.scene.ambientColor;
    QelFixedMaterial fixed;
    if (!texture) fixed.diffuse = material.diffuse;
    fixed.specular = material.specular;
    // OpenGL's own ambient terms are all black; the scene's ambient light comes in as emission,
    // which needs no light source.
    fixed.emission = {material.ambient.x * light.x, material.ambient.y * light.y,
                      material.ambient.z * light.z};
    fixed.opacity = 1 - material.transparency;
    // Grows exponentially up to OpenGL's limit: 0 gives 2, 0.5 gives 64, and from 0.6 on it is
    // 128.
    fixed.shininess = std::min(2 * std::exp2(10 * material.shininess), kSharpest);
    QelBindFixedMaterial(pass, fixed);

    glActiveTexture(GL_TEXTURE0);
    if (!texture) return glDisable(GL_TEXTURE_2D);
    glMatrixMode(GL_TEXTURE);
    glLoadMatrixf(texture->placement.Data());
    // Later matrix calls, such as those in SetLights(), rely on this mode.
    glMatrixMode(GL_MODELVIEW);
    glEnable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, texture->texture);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
}

void QelUnbindFixedMaterial() {
    glActiveTexture(GL_TEXTURE0);
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_LIGHTING);
    // Nobody keeps count of the lights in use, so all eight are turned off.
    for (int light = 0; light < kMostLights; light++)
        glDisable(GLenum(GL_LIGHT0 + light));
}
