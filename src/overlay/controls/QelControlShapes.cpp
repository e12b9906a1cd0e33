/*
 * Gathers the geometry of one control and draws it with the line width, smoothing and blending
 * that suit the picture or the hit test. The Add methods store shapes already placed in the world,
 * and the Draw methods then render them without emptying the lists, so the order of the calls
 * decides what lies on top.
 */
#include "overlay/controls/QelControlShapes.h"

#include <GL/glew.h>

#include "gl/context/QelGLGuards.h"
#include "gl/draw/GLTexturedTriangleCache.h"

namespace {

constexpr int kDegreesPerCircleSegment = 10;
constexpr int kDegreesPerSphereSegment = 5;
constexpr float kQuarterTurn = 1.5707964f;

} // namespace

void QelControlShapes::AddDisc(const float4& point, float pixels, const float4& color) {
    const auto m = QelGetConstantScreenSizeTransform(fFrame.screen, point, pixels);
    if (!m) return;
    triangles.AddDisc(*m, kDegreesPerCircleSegment, color);
    // The rim takes smooth lines to soften the disc's edge, so hit tests go without it.
    if (!fFrame.IsHitTest()) fRims.AddCircle(*m, kDegreesPerCircleSegment, color);
}

void QelControlShapes::AddWireSphere(const QelSSEMatrix& m, float radius,
                                     const float4 (&colors)[3]) {
    const QelSSEMatrix size = QelSSEMatrix::Scaling(radius, radius, radius);
    // The circle is made in the xy plane, scaled first and then turned: about y it lands in yz,
    // about x in xz. The colours follow that order.
    const QelSSEMatrix planes[3] = {m * size, m * RotationY(kQuarterTurn) * size,
                                    m * RotationX(kQuarterTurn) * size};
    for (int i = 0; i < 3; ++i)
        lines.AddCircle(planes[i], kDegreesPerSphereSegment, colors[i]);
}

void QelControlShapes::AddIcon(const char* name, const float4& point) {
    if (fFrame.IsHitTest()) return;
    const auto image = fFrame.images.GetResource(name, fFrame.overlay.deviceScale);
    if (!image) return;
    // The image was fetched for the device scale, so its size is already in screen pixels and
    // doesn't go through Pixels.
    const auto m = QelGetConstantScreenSizeTransform(
        fFrame.screen, point, static_cast<float>(image->width), static_cast<float>(image->height));
    if (m) AddImage(*image, *m);
}

void QelControlShapes::AddImage(const QelControlImage& image, const QelSSEMatrix& m) {
    fImages.push_back({image, m});
}

void QelControlShapes::Draw(const GLLineCache& others, float width) const {
    const bool smooth = !fFrame.IsHitTest();
    if (smooth) glEnable(GL_LINE_SMOOTH);
    glLineWidth(width);
    others.Render();
    // Width and smoothing go back to their defaults here, as no guard does it.
    glLineWidth(1);
    if (smooth) glDisable(GL_LINE_SMOOTH);
}

void QelControlShapes::DrawHiddenLines(float width, const float4& share) const {
    if (fFrame.IsHitTest() || !(share.x > 0 || share.y > 0 || share.z > 0)) return;
    const QelGLAttributeGuard attributes(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_LINE_BIT);
    glDisable(GL_DEPTH_TEST);
    // The share replaces the line's alpha: with a share of 0.25, a line of 1.0 over a scene of 0.2
    // gives 0.25 + 0.15 = 0.4.
    glBlendFuncSeparate(GL_CONSTANT_COLOR, GL_ONE_MINUS_CONSTANT_COLOR, GL_ONE, GL_ONE);
    glBlendColor(share.x, share.y, share.z, 1);
    // Not smoothed, because the overlapping ends of smooth lines would show as dots.
    glLineWidth(width);
    lines.Render();
}

void QelControlShapes::DrawTriangles() const {
    triangles.Render();
    Draw(fRims, 1);
}

void QelControlShapes::DrawImages() const {
    for (const auto& [image, m] : fImages) {
        // The first row of pixels is at the bottom, and so is the image's top.
        GLTexturedTriangleCache quad;
        quad.AddQuad({m * float4(-1, -1, 0, 1), m * float4(-1, 1, 0, 1), m * float4(1, 1, 0, 1),
                      m * float4(1, -1, 0, 1)},
                     {{0, 1}, {0, 0}, {1, 0}, {1, 1}});
        QelTexturedLook look;
        look.texture = image.texture;
        look.mipmapped = image.mipmapped;
        quad.Render(look);
    }
    // Shapes drawn next have plain colours, which an enabled texture would alter.
    glDisable(GL_TEXTURE_2D);
}
