#include "overlay/widgets/ground/QelGroundGrid.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>

#include "base/QelAssert.h"
#include "gl/camera/QelGLGroundPlaneSlice.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/meshes/QelDrawMeshBox.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelPlane.h"

namespace {

constexpr const char* kVertexShader = R"(#version 120
void main() {
    gl_TexCoord[0] = gl_MultiTexCoord0;
    gl_Position = ftransform();
}
)";

// Grid coordinates count cells from the middle of the scene. Each line is as wide on the screen as
// it should be, since its edges are measured in pixels; where several cells fall on one pixel the
// grid fades into an even tone.
constexpr const char* kFragmentShader = R"(#version 120
uniform vec4 groundPlaneColorOpacity;
uniform vec4 groundPlaneDistanceFadeColorOpacity;
uniform vec2 groundPlaneLineThickness; // of lines and axes, in pixels
uniform vec3 groundPlaneUColor;
uniform vec3 groundPlaneVColor;
uniform vec2 tickEveryUV;
uniform vec4 printPlateSizeUV; // z: the grid shows beyond the plate; w: opacity of everything
uniform vec3 printPlateColor;

// How much of a pixel lies between two lines, from the places of its corners.
float coverage(vec4 corners, float left, float right) {
    vec4 d = corners - left;
    float inside = dot(max(d, 0.0), vec4(1.0)), outside = dot(max(-d, 0.0), vec4(1.0));
    if (inside <= 0.0) return 0.0;
    if (outside > 0.0) return inside / (inside + outside);
    d = right - corners;
    inside = dot(max(d, 0.0), vec4(1.0));
    outside = dot(max(-d, 0.0), vec4(1.0));
    return inside > 0.0 ? inside / (inside + outside) : 0.0;
}

// The corners inside one cell, where lines run through 0.5.
vec4 wrapped(vec4 corners) {
    vec4 cell = floor(corners);
    float first = min(min(cell.x, cell.y), min(cell.z, cell.w));
    return corners - cell + step(first + 0.5, cell);
}

// The ruler along an axis of the plate.
float ticks(vec4 corners, float across, float every, float halfWidth) {
    float alpha = 0.0;
    if (across >= 0.4) return alpha;
    for (float i = 0.0; i <= 1.0 + every; i += every) {
        if (i < 1.0 && across > 0.2) continue;
        float width = halfWidth * (i < 1.0 ? 0.25 : 0.5);
        alpha = max(alpha, coverage(corners, i - width, i + width));
    }
    return alpha;
}

void main() {
    vec2 uv = gl_TexCoord[0].xy;
    vec2 dx = dFdx(uv), dy = dFdy(uv);
    vec2 pixel = sqrt(dx * dx + dy * dy);
    float density = max(pixel.x, pixel.y) / 0.25;
    float clutter = density > 1.0 ? 1.0 / (density * density) : 1.0;

    vec2 thickness = vec2(groundPlaneLineThickness.x);
    vec3 color = groundPlaneColorOpacity.rgb;
    if (abs(uv.x) < 2.0 * pixel.x) {
        color = groundPlaneVColor;
        thickness = vec2(groundPlaneLineThickness.y);
    }
    if (abs(uv.y) < 2.0 * pixel.y) {
        color = groundPlaneUColor;
        thickness = vec2(groundPlaneLineThickness.y);
    }

    vec2 a = 0.5 * (dx + dy), b = 0.5 * (dx - dy), middle = uv + 0.5;
    vec4 u = wrapped(middle.x + vec4(a.x, b.x, -a.x, -b.x));
    vec4 v = wrapped(middle.y + vec4(a.y, b.y, -a.y, -b.y));
    vec2 halfWidth = 0.5 * thickness * pixel;
    float alphaU = coverage(u, 0.5 - halfWidth.x, 0.5 + halfWidth.x);
    float alphaV = coverage(v, 0.5 - halfWidth.y, 0.5 + halfWidth.y);

    vec2 plate = 0.5 * printPlateSizeUV.xy;
    bool onPlate = plate.x > 0.0 && plate.y > 0.0 && abs(uv.x) < plate.x && abs(uv.y) < plate.y;
    if (onPlate) {
        float tick = thickness.x * pixel.x;
        alphaU = max(alphaU, ticks(u, abs(uv.y), tickEveryUV.x, tick));
        alphaV = max(alphaV, ticks(v, abs(uv.x), tickEveryUV.y, tick));
    }
    float line = clamp(1.0 - (1.0 - alphaU) * (1.0 - alphaV), 0.0, 1.0);
    float alpha = groundPlaneColorOpacity.a *
                  mix(groundPlaneDistanceFadeColorOpacity.a, line, clutter);
    if (onPlate) {
        color = mix(printPlateColor, color, alpha);
        alpha = 1.0;
    } else if (printPlateSizeUV.z < 0.5) {
        alpha = 0.0;
    }
    gl_FragColor = vec4(color, alpha * printPlateSizeUV.w);
}
)";

void SetUniforms(uint32_t program, const QelControlFrame& frame, const QelGround& ground,
                 const GroundPlaneWidgetColorScheme& colors) {
    const auto find = [program](const char* name) { return glGetUniformLocation(program, name); };
    const QelVector3& line = frame.overlay.currentWidgetRenderSettings.overlayLineColor;
    const float4 color = colors.colorFactor * float4(line.x, line.y, line.z, 1);
    const float4 &u = colors.axes[0], &v = colors.axes[ground.v];
    glUniform4f(find("groundPlaneColorOpacity"), color.x, color.y, color.z, color.w);
    glUniform4f(find("groundPlaneDistanceFadeColorOpacity"), color.x, color.y, color.z,
                colors.farOpacity * color.w);
    glUniform2f(find("groundPlaneLineThickness"), frame.Pixels(colors.lineWidth),
                frame.Pixels(colors.axisWidth));
    glUniform3f(find("groundPlaneUColor"), u.x, u.y, u.z);
    glUniform3f(find("groundPlaneVColor"), v.x, v.y, v.z);
    glUniform2f(find("tickEveryUV"), ground.tick, ground.tick);
    if (!ground.IsPrintPlate()) {
        glUniform4f(find("printPlateSizeUV"), 0, 0, 1, 1);
        return;
    }
    constexpr float kOpacityFromBelow = 0.3f;
    glUniform4f(find("printPlateSizeUV"), ground.volume.x / ground.cell,
                ground.volume[ground.v] / ground.cell, 0, ground.below ? kOpacityFromBelow : 1);
    glUniform3f(find("printPlateColor"), 0.33f, 0.33f, 0.33f);
}

void DrawSlice(const QelGLGroundPlaneSlice& slice, const QelGround& ground) {
    glBegin(GL_TRIANGLES);
    for (const float4& corner : slice.corners) {
        const float4 cells = (corner - ground.origin) * (1 / ground.cell);
        glTexCoord2f(cells.x, cells[ground.v]);
        glVertex3fv(&corner.x);
    }
    glEnd();
}

void DrawBuildVolume(const QelGround& ground, const float4& color, float width) {
    if (!ground.IsPrintPlate() || !ground.showsVolume) return;
    const QelGLAttributeGuard attributes(GL_LINE_BIT | GL_ENABLE_BIT | GL_CURRENT_BIT);
    glEnable(GL_LINE_SMOOTH);
    glLineWidth(width);
    glColor4fv(&color.x);
    QelDrawBoxLines(QelBuildVolumeBox(ground));
}

// ---- What lies beyond the reach of the camera

// A point of the far plane, in the picture from -1 to 1.
struct FarPoint {
    float x, y;
    float belowEye, aboveGround; // negative on the other side
};

FarPoint Between(const FarPoint& a, const FarPoint& b, float t) {
    return {std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t), std::lerp(a.belowEye, b.belowEye, t),
            std::lerp(a.aboveGround, b.aboveGround, t)};
}

// Leaves what isn't negative of a convex polygon, and collects the points where it is cut.
std::vector<FarPoint> Clip(const std::vector<FarPoint>& polygon, float FarPoint::*side,
                           std::vector<FarPoint>* cuts = nullptr) {
    std::vector<FarPoint> kept;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const FarPoint &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        if (a.*side >= 0) kept.push_back(a);
        if ((a.*side >= 0) == (b.*side >= 0)) continue;
        kept.push_back(Between(a, b, a.*side / (a.*side - b.*side)));
        if (cuts) cuts->push_back(kept.back());
    }
    return kept;
}

void DrawFarGround(const QelControlFrame& frame, const QelGround& ground,
                   const GroundPlaneWidgetColorScheme& colors) {
    const float4 eye = frame.Eye();
    if (eye.w == 0) return; // no horizon
    const float up = ground.below ? -1 : 1;
    std::vector<FarPoint> polygon;
    for (const auto& [x, y] : {QelVector2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
        const float4 p = frame.screen.Unproject(float4(x, y, 1, 1));
        polygon.push_back(
            {x, y, up * Dot3(eye - p, ground.normal), up * Dot3(p - ground.origin, ground.normal)});
    }
    std::vector<FarPoint> horizon;
    polygon = Clip(Clip(polygon, &FarPoint::belowEye, &horizon), &FarPoint::aboveGround);

    const QelGLMatrixGuard matrices;
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    const QelVector3& line = frame.overlay.currentWidgetRenderSettings.overlayLineColor;
    glColor4f(line.x, line.y, line.z, colors.farOpacity * colors.colorFactor.w);
    const auto emit = [](GLenum primitive, const std::vector<FarPoint>& points) {
        glBegin(primitive);
        for (const FarPoint& p : points)
            glVertex3f(p.x, p.y, 1);
        glEnd();
    };
    emit(GL_TRIANGLE_FAN, polygon);
    glColor4f(0.5f, 0.5f, 0.5f, 1);
    if (horizon.size() == 2) emit(GL_LINES, horizon);
}

} // namespace

QelGroundGrid::QelGroundGrid() : fProgram(kVertexShader, kFragmentShader) {}

void QelGroundGrid::Draw(const QelControlFrame& frame, const QelGround& ground,
                         const QelGLGroundPlaneSlice& slice,
                         const GroundPlaneWidgetColorScheme& colors, bool testsDepth) {
    if (!QEL_ASSERT(fProgram.Prepare(),
                    "Ground plane shaders preparation failure, ground plane no render"))
        return;
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_LINE_BIT |
                                         GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT | GL_POLYGON_BIT);
    glEnable(GL_BLEND);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE);
    glDisable(GL_CULL_FACE);
    // A scene that is still to be drawn has to know where the edges of the build volume are.
    glDepthMask(testsDepth ? GL_FALSE : GL_TRUE);
    glDepthFunc(GL_LEQUAL);
    glEnable(GL_DEPTH_TEST);
    if (ground.below) DrawBuildVolume(ground, colors.buildVolume, frame.Pixels(1.5f));
    if (!testsDepth) glDisable(GL_DEPTH_TEST);
    glUseProgram(fProgram.ID());
    SetUniforms(fProgram.ID(), frame, ground, colors);
    DrawSlice(slice, ground);
    glUseProgram(0);
    glEnable(GL_DEPTH_TEST);
    if (!ground.below) DrawBuildVolume(ground, colors.buildVolume, frame.Pixels(1.5f));
    if (testsDepth && !ground.IsPrintPlate()) DrawFarGround(frame, ground, colors);
    QelGLErrorCheckpoint();
}
