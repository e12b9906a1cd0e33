// Each pixel gathers what its surroundings spread over it. How far a place spreads follows from its
// depth. The picture has two layers: what lies before the focus and spreads far over a pixel, and
// what is behind that. The second is blurred first, and goes on under the things before it as it is
// at their rims; then those are spread over it. In the second layer, what is behind a pixel counts
// as far as the pixel itself spreads, so that a soft background doesn't run into sharp things
// before it; what is before the pixel covers it with as much as reaches it. Colours are already
// multiplied by their opacity, which keeps the rims clean.
#include "gl/passes/QelGLDepthOfField.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>

#include "base/QelLog.h"
#include "gl/camera/QelGLCamera.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLExceptions.h"
#include "math/QelScalar.h"
#include "records/QelRenderState.h"

namespace {

constexpr int kLargestBlur = 256;    // pixels
constexpr float kLensRadius = 0.25f; // over the distance of the focus, at a blur of 1

constexpr char kVertexText[] = R"(#version 130
void main() { gl_Position = gl_Vertex; }
)";

constexpr char kLensText[] = R"(#version 130
uniform sampler2D colors;
uniform sampler2D depths;
uniform vec2 origin;      // of the target in the picture, in pixels
uniform vec2 tile;        // of the target in the image, in pixels
uniform vec2 nearInverse; // 1 / near distance, and what to add to it for the far one
uniform float focus;      // distance
uniform float aperture;   // pixels of blur at infinity
uniform float largest;    // blur in this scene, in pixels

const int kSearches = 64;
const int kNeighbors = 2; // to each side
const int kSamples = 128;
const float kGoldenAngle = 2.39996323;
const float kCore = 2.59; // pixels: as far as each pixel counts, so that fine outlines stay whole

float distanceAt(ivec2 there) {
    return 1.0 / (nearInverse.x + nearInverse.y * texelFetch(depths, there, 0).x);
}

// Above 0 before the focus, below 0 behind it.
float blurAt(float distance) {
    return clamp(aperture * (focus - distance) / distance, -largest, largest);
}

// How much of a place reaches a pixel that far away. Little light comes from the lens's rim.
float shareOf(float blur, float away) {
    float reach = 1.0 / max(blur * blur, 0.5);
    return 2.0 * reach * max(1.0 - away * away * reach, 0.0);
}

// The pixel that is drawn. Whole pixels only: between two of them, the depth would be that of
// neither.
ivec2 place;
float ownDistance, ownBlur;
float front; // the blur of the front layer here; none below half a pixel
float turn;  // of the samples, another for each pixel, so that their pattern can't be seen

bool isInFront(float blur) { return front > 0.5 && blur > 0.5 * front; }

ivec2 placeAside(float away, float number) {
    float angle = (number + turn) * kGoldenAngle;
    vec2 there = vec2(place) + 0.5 + away * vec2(cos(angle), sin(angle));
    return clamp(ivec2(there), ivec2(0), textureSize(colors, 0) - 1);
}

void lookHere() {
    place = ivec2(gl_FragCoord.xy - origin);
    turn = fract(52.9829189 * fract(dot(gl_FragCoord.xy + tile, vec2(0.06711056, 0.00583715))));
    ownDistance = distanceAt(place);
    ownBlur = front = blurAt(ownDistance);
}
)";

// Finds the front layer. Where little of it is near, some pixels miss it: the others ask their
// neighbours, too.
constexpr char kSearchText[] = R"(
void main() {
    lookHere();
    for (int i = 0; i < kSearches; i++) {
        // Every other one lies close to the pixel, where also what spreads little is found.
        float part = (float(i) + turn) / float(kSearches);
        float away = i % 2 == 0 ? largest * sqrt(part) : pow(largest, part);
        float blur = blurAt(distanceAt(placeAside(away, float(i))));
        if (blur > away) front = max(front, blur);
    }
    gl_FragColor = vec4(front);
}
)";

constexpr char kGatherText[] = R"(
uniform sampler2D fronts;

void lookAround() {
    lookHere();
    ivec2 last = textureSize(fronts, 0) - 1;
    for (int y = -kNeighbors; y <= kNeighbors; y++)
        for (int x = -kNeighbors; x <= kNeighbors; x++)
            front = max(front, texelFetch(fronts, clamp(place + ivec2(x, y), ivec2(0), last), 0).x);
}

// Adds a place to the pixel. `area` counts in circles with a radius of one pixel.
void take(ivec2 there, float away, float area);

void gather(float reach) {
    for (int y = -2; y <= 2; y++) {
        for (int x = -2; x <= 2; x++) {
            float away = length(vec2(float(x), float(y)));
            ivec2 there = clamp(place + ivec2(x, y), ivec2(0), textureSize(colors, 0) - 1);
            if (away < kCore) take(there, away, 0.3183);
        }
    }
    float ring = reach - kCore;
    for (int i = 0; i < kSamples && ring > 0.0; i++) {
        float away = kCore + ring * (float(i) + turn) / float(kSamples);
        take(placeAside(away, float(i)), away, 2.0 * away * ring / float(kSamples));
    }
}
)";

constexpr char kBackText[] = R"(
vec4 sum = vec4(0.0), cover = vec4(0.0);
float weight = 0.0, covered = 0.0;

void take(ivec2 there, float away, float area) {
    float distance = distanceAt(there);
    float blur = blurAt(distance);
    if (isInFront(blur)) return;
    vec4 color = texelFetch(colors, there, 0);
    if (distance < ownDistance) {
        float share = shareOf(blur, away) * area;
        cover += color * share;
        covered += share;
    } else {
        float share = shareOf(ownBlur, away) * area;
        sum += color * share;
        weight += share;
    }
}

void main() {
    lookAround();
    gl_FragColor = texelFetch(colors, place, 0);
    if (isInFront(ownBlur)) return;
    gather(max(abs(ownBlur), 0.5 * front)); // what spreads farther is in front
    gl_FragColor = sum / weight * max(1.0 - covered, 0.0) + cover / max(covered, 1.0);
}
)";

constexpr char kFrontText[] = R"(
uniform sampler2D backs;

vec4 sum = vec4(0.0), rims = vec4(0.0);
float weight = 0.0, rimWeight = 0.0;
float gaps = 0.0; // what the front layer would have here if it had no gaps

void take(ivec2 there, float away, float area) {
    float blur = blurAt(distanceAt(there));
    if (isInFront(blur)) {
        float share = shareOf(blur, away) * area;
        sum += texelFetch(colors, there, 0) * share;
        weight += share;
        return;
    }
    gaps += shareOf(front, away) * area;
    float nearness = area / pow(away * away + 0.5, 2.0);
    rims += texelFetch(backs, there, 0) * nearness;
    rimWeight += nearness;
}

void main() {
    lookAround();
    vec4 color = texelFetch(backs, place, 0);
    if (front > 0.5) {
        gather(front);
        if (isInFront(ownBlur) && rimWeight > 0.0) color = rims / rimWeight;
        color = (sum + color * gaps) / (weight + gaps);
    }
    gl_FragColor = color;
    gl_FragDepth = texelFetch(depths, place, 0).x;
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

// Where the first pixel of a target lies.
struct Place {
    int inPictureX, inPictureY;
    int inImageX, inImageY;
};

void UseProgram(const QelGLProgram& program, const QelPassInput& pass, const Place& place) {
    const auto at = [&](const char* name) { return glGetUniformLocation(program.ID(), name); };
    const Blur blur(*pass.view.camera, *pass.scene.state);
    const QelDepthRange& range = pass.view.camera->GetClipRange();
    glUseProgram(program.ID());
    glUniform1i(at("colors"), 0);
    glUniform1i(at("depths"), 1);
    glUniform1i(at("fronts"), 2);
    glUniform1i(at("backs"), 3);
    glUniform2f(at("origin"), float(-place.inPictureX), float(-place.inPictureY));
    glUniform2f(at("tile"), float(place.inImageX), float(place.inImageY));
    glUniform2f(at("nearInverse"), 1 / range.nearPlane, 1 / range.farPlane - 1 / range.nearPlane);
    glUniform1f(at("focus"), blur.focus);
    glUniform1f(at("aperture"), blur.atInfinity);
    glUniform1f(at("largest"), blur.largest);
}

void BindTextures(std::initializer_list<const QelGLTexture2D*> textures) {
    GLenum unit = GL_TEXTURE0;
    for (const QelGLTexture2D* texture : textures) {
        glActiveTexture(unit++);
        glBindTexture(GL_TEXTURE_2D, texture->objectID());
    }
    glActiveTexture(GL_TEXTURE0);
}

void DrawWholeFrame() {
    glBegin(GL_QUADS);
    for (const auto& [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
        glVertex2i(x, y);
    glEnd();
}

} // namespace

QelGLDepthOfField::Picture::Picture(int width, int height)
    : color(GL_RGBA8, width, height),
      depth(GL_DEPTH_COMPONENT24, width, height),
      front(GL_R16F, width, height),
      back(GL_RGBA8, width, height) {
    const QelGLFramebufferGuard before;
    framebuffer.bind();
    framebuffer.attachTexture2D(color);
    framebuffer.attach(GL_DEPTH_ATTACHMENT_EXT, depth);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
    frontFramebuffer.bind();
    frontFramebuffer.attachTexture2D(front);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
    backFramebuffer.bind();
    backFramebuffer.attachTexture2D(back);
    QelGLRequire(QelGLIsFramebufferComplete(), "statusOkay(&eStatus)");
}

QelGLDepthOfField::QelGLDepthOfField()
    : fSearch(kVertexText, std::string(kLensText) + kSearchText),
      fBack(kVertexText, std::string(kLensText) + kGatherText + kBackText),
      fFront(kVertexText, std::string(kLensText) + kGatherText + kFrontText) {}

bool QelGLDepthOfField::PreparePicture(int width, int height) {
    if (fPicture && fPicture->color.width() == width && fPicture->color.height() == height)
        return true;
    fPicture.reset();
    try {
        fPicture = std::make_unique<Picture>(width, height);
        QelLogPrint("%d x %d DOF colorbuffer OK.\n", width, height);
    } catch (const InternalException&) {
        QelLogPrint("ERROR: No room for a blurred picture of %d x %d, it stays sharp.\n", width,
                    height);
    }
    return fPicture != nullptr;
}

void QelGLDepthOfField::Draw(const QelPassInput& pass, const DrawScene& drawScene) {
    const Blur blur(*pass.view.camera, *pass.scene.state);
    const bool hasPrograms = fSearch.Prepare() && fBack.Prepare() && fFront.Prepare();
    if (!hasPrograms || blur.largest < 0.5f) return drawScene(pass.view, pass.target);

    const int margin = int(std::ceil(blur.largest));
    QelGLTarget target = pass.target;
    target.width += 2 * margin;
    target.height += 2 * margin;
    target.depthIsRead = true;
    const QelGLCamera camera = WithMargin(*pass.view.camera, margin);
    QelGLView view = pass.view;
    view.camera = &camera;
    if (!PreparePicture(target.width, target.height)) return drawScene(pass.view, pass.target);
    QelLogPrint("Rendering DOF: Depth Of Field!\n");
    {
        const QelGLFramebufferGuard framebuffer;
        const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT);
        fPicture->framebuffer.bind();
        glViewport(0, 0, target.width, target.height);
        glClearColor(0, 0, 0, target.keepsTransmittance ? 1 : 0);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        drawScene(view, target);
    }
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT |
                                         GL_POLYGON_BIT | GL_TEXTURE_BIT);
    QelGLZeroState();
    for (const GLenum test : {GL_CULL_FACE, GL_LIGHTING, GL_CLIP_PLANE0, GL_CLIP_PLANE1})
        glDisable(test);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    BlurBack(pass, margin);
    LayOverFrame(pass, margin);
    QelGLZeroState();
}

void QelGLDepthOfField::BlurBack(const QelPassInput& pass, int margin) {
    const QelGLFramebufferGuard framebuffer;
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_ENABLE_BIT);
    for (const GLenum test : {GL_BLEND, GL_DEPTH_TEST, GL_SCISSOR_TEST})
        glDisable(test);
    glViewport(0, 0, fPicture->back.width(), fPicture->back.height());
    const QelRect& tile = pass.view.camera->GetTileRect();
    const Place place = {0, 0, tile.left - margin, tile.top - margin};
    fPicture->frontFramebuffer.bind();
    BindTextures({&fPicture->color, &fPicture->depth});
    UseProgram(fSearch, pass, place);
    DrawWholeFrame();
    fPicture->backFramebuffer.bind();
    BindTextures({&fPicture->color, &fPicture->depth, &fPicture->front});
    UseProgram(fBack, pass, place);
    DrawWholeFrame();
}

void QelGLDepthOfField::LayOverFrame(const QelPassInput& pass, int margin) {
    // Also writes the depth, which later passes test against.
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_TRUE);
    const bool keepsTransmittance = pass.target.keepsTransmittance;
    const GLenum uncovered = keepsTransmittance ? GL_SRC_ALPHA : GL_ONE_MINUS_SRC_ALPHA;
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_ONE, uncovered, keepsTransmittance ? GL_ZERO : GL_ONE, uncovered);

    BindTextures({&fPicture->color, &fPicture->depth, &fPicture->front, &fPicture->back});
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    const QelRect& tile = pass.view.camera->GetTileRect();
    UseProgram(fFront, pass,
               {margin - viewport[0], margin - viewport[1], tile.left - viewport[0],
                tile.top - viewport[1]});
    DrawWholeFrame();
}

float QelGetLargestBlur(const QelGLCamera& camera, const QelRenderState& state) {
    return Blur(camera, state).largest;
}
