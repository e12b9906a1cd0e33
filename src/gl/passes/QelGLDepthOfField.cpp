// Each pixel gathers what its surroundings spread over it. How far a place spreads follows from its
// depth; what is behind a pixel counts as far as the pixel itself spreads, so that a soft
// background doesn't run into sharp things before it, and shines through the rims of soft ones.
// What is before a pixel covers it with as much as reaches it. Colours are already multiplied by
// their opacity, which keeps the rims clean.
#include "gl/passes/QelGLDepthOfField.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelGLSL.h"
#include "math/QelScalar.h"
#include "records/QelRenderState.h"

namespace {

constexpr int kLargestBlur = 256;    // pixels
constexpr float kLensRadius = 0.25f; // over the distance of the focus, at a blur of 1

constexpr char kVertexText[] = R"(#version 130
void main() { gl_Position = gl_Vertex; }
)";

constexpr char kFragmentText[] = R"(#version 130
uniform sampler2D colors;
uniform sampler2D depths;
uniform vec2 origin;      // of the frame in the picture, in pixels
uniform vec2 tile;        // of the frame in the image, in pixels
uniform vec2 nearInverse; // 1 / near distance, and what to add to it for the far one
uniform float focus;      // distance
uniform float aperture;   // pixels of blur at infinity
uniform float largest;    // blur in this scene, in pixels

const int kSamples = 160;
const float kGoldenAngle = 2.39996323;

float distanceAt(ivec2 place) {
    return 1.0 / (nearInverse.x + nearInverse.y * texelFetch(depths, place, 0).x);
}

float blurAt(float distance) {
    return min(aperture * abs(distance - focus) / distance, largest);
}

// How much of a place reaches a pixel that far away. Little light comes from the lens's rim.
float shareOf(float blur, float away) {
    float reach = 1.0 / max(blur * blur, 0.5);
    return 2.0 * reach * max(1.0 - away * away * reach, 0.0);
}

void main() {
    // Whole pixels only: between two of them, the depth would be that of neither.
    ivec2 last = textureSize(colors, 0) - 1;
    vec2 middle = gl_FragCoord.xy - origin;
    ivec2 here = ivec2(middle);
    float distance = distanceAt(here);
    float blur = blurAt(distance);

    float weight = shareOf(blur, 0.0) / 3.1416, covered = 0.0;
    vec4 sum = texelFetch(colors, here, 0) * weight, cover = vec4(0.0);
    // Samples lie closer together near the pixel, where they count for less. Each pixel turns them,
    // so that their pattern can't be seen.
    vec2 place = gl_FragCoord.xy + tile;
    float turn = fract(52.9829189 * fract(dot(place, vec2(0.06711056, 0.00583715))));
    for (int i = 0; i < kSamples; i++) {
        float part = (float(i) + turn) / float(kSamples);
        float away = part * largest;
        float angle = (float(i) + turn) * kGoldenAngle;
        vec2 aside = away * vec2(cos(angle), sin(angle));
        ivec2 there = clamp(ivec2(middle + aside), ivec2(0), last);
        float otherDistance = distanceAt(there);
        float otherBlur = otherDistance > distance ? blur : blurAt(otherDistance);
        float share = shareOf(otherBlur, away) * 2.0 * away * largest / float(kSamples);
        vec4 color = texelFetch(colors, there, 0) * share;
        if (otherDistance < distance) {
            cover += color;
            covered += share;
        } else {
            sum += color;
            weight += share;
        }
    }
    gl_FragColor = sum / weight * max(1.0 - covered, 0.0) + cover / max(covered, 1.0);
    gl_FragDepth = texelFetch(depths, here, 0).x;
}
)";

// How many pixels a place spreads over, to each side: `atInfinity` for the farthest.
struct Blur {
    Blur(const QelGLCamera& camera, const QelRenderState& state)
        : focus(camera.GetDepthAtFraction(state.focusFraction)) {
        const float slope = 1 / std::tan(QelDegToRad(camera.GetFieldOfView()) / 2);
        const float halfHeight = 0.5f * float(camera.GetBase3DLayerSize().height);
        atInfinity = kLensRadius * std::fabs(state.focalBlur) * slope * halfHeight;
        const QelDepthRange& range = camera.GetSceneRange();
        largest = std::min(std::max(At(range.nearPlane), At(range.farPlane)), float(kLargestBlur));
        if (std::isnan(largest)) largest = 0; // an endless lens
    }
    float At(float distance) const {
        return distance > 0 ? atInfinity * std::fabs(distance - focus) / distance : 0;
    }

    float focus;
    float atInfinity;
    float largest; // in the scene
};

QelGLCamera WithMargin(const QelGLCamera& camera, int margin) {
    QelGLCamera wider = camera;
    const QelRect tile = camera.GetTileRect();
    wider.SetTileRect(
        {tile.top - margin, tile.left - margin, tile.bottom + margin, tile.right + margin});
    return wider;
}

void SetUniforms(uint32_t program, const QelPassInput& pass, int margin, const Blur& blur) {
    const auto at = [&](const char* name) { return glGetUniformLocation(program, name); };
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    const QelDepthRange& range = pass.view.camera->GetClipRange();
    glUniform1i(at("colors"), 0);
    glUniform1i(at("depths"), 1);
    glUniform2f(at("origin"), float(viewport[0] - margin), float(viewport[1] - margin));
    const QelRect& tile = pass.view.camera->GetTileRect();
    glUniform2f(at("tile"), float(tile.left - viewport[0]), float(tile.top - viewport[1]));
    glUniform2f(at("nearInverse"), 1 / range.nearPlane, 1 / range.farPlane - 1 / range.nearPlane);
    glUniform1f(at("focus"), blur.focus);
    glUniform1f(at("aperture"), blur.atInfinity);
    glUniform1f(at("largest"), blur.largest);
}

void DrawWholeFrame() {
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
        glVertex2i(x, y);
    glEnd();
}

} // namespace

QelGLDepthOfField::Picture::Picture(int width, int height)
    : color(GL_RGBA8, width, height), depth(GL_DEPTH_COMPONENT24, width, height) {
    const QelGLFramebufferGuard before;
    framebuffer.bind();
    framebuffer.attachTexture2D(color);
    glFramebufferTexture2DEXT(GL_FRAMEBUFFER_EXT, GL_DEPTH_ATTACHMENT_EXT, GL_TEXTURE_2D,
                              depth.objectID(), 0);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
}

void QelGLDepthOfField::Release() {
    fPicture.reset();
    if (fProgram) QelGLSLDeleteProgram(&fProgram);
    fProgram = 0;
}

bool QelGLDepthOfField::PreparePicture(int width, int height) {
    if (fPicture && fPicture->color.width() == width && fPicture->color.height() == height)
        return true;
    fPicture.reset();
    try {
        fPicture = std::make_unique<Picture>(width, height);
    } catch (const InternalException&) {
        QelLogPrint("ERROR: No room for a blurred picture of %d x %d, it stays sharp.\n", width,
                    height);
    }
    return fPicture != nullptr;
}

void QelGLDepthOfField::Draw(const QelPassInput& pass, const DrawScene& drawScene) {
    const Blur blur(*pass.view.camera, *pass.scene.state);
    if (!fProgram) fProgram = QelGLSLCreateProgram(kVertexText, kFragmentText);
    if (fProgram == kQelGLNoObject || blur.largest < 0.5f) return drawScene(pass.view, pass.target);

    const int margin = int(std::ceil(blur.largest));
    QelGLTarget target = pass.target;
    target.width += 2 * margin;
    target.height += 2 * margin;
    target.depthIsRead = true;
    const QelGLCamera camera = WithMargin(*pass.view.camera, margin);
    QelGLView view = pass.view;
    view.camera = &camera;
    if (!PreparePicture(target.width, target.height)) return drawScene(pass.view, pass.target);
    {
        const QelGLFramebufferGuard framebuffer;
        const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT);
        fPicture->framebuffer.bind();
        glViewport(0, 0, target.width, target.height);
        glClearColor(0, 0, 0, target.keepsTransmittance ? 1 : 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        drawScene(view, target);
    }
    LayOverFrame(pass, margin);
}

void QelGLDepthOfField::LayOverFrame(const QelPassInput& pass, int margin) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                                         GL_POLYGON_BIT | GL_TEXTURE_BIT);
    QelGLZeroState();
    for (const GLenum test : {GL_CULL_FACE, GL_LIGHTING, GL_CLIP_PLANE0, GL_CLIP_PLANE1})
        glDisable(test);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    // Also writes the depth, which later passes test against.
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_TRUE);
    const bool keepsTransmittance = pass.target.keepsTransmittance;
    const GLenum uncovered = keepsTransmittance ? GL_SRC_ALPHA : GL_ONE_MINUS_SRC_ALPHA;
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_ONE, uncovered, keepsTransmittance ? GL_ZERO : GL_ONE, uncovered);

    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, fPicture->depth.objectID());
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, fPicture->color.objectID());
    glUseProgram(fProgram);
    SetUniforms(fProgram, pass, margin, Blur(*pass.view.camera, *pass.scene.state));
    DrawWholeFrame();
    QelGLZeroState();
}

float QelGetLargestBlur(const QelGLCamera& camera, const QelRenderState& state) {
    return Blur(camera, state).largest;
}
