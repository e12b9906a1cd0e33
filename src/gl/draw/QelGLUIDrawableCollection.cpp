#include "gl/draw/QelGLUIDrawableCollection.h"

#include <GL/gl.h>

#include "gl/context/QelGLGuards.h"

namespace {

void SetColor(const GLElement& element, const QelHoveredControl& hovered) {
    if (!element.color) return;
    constexpr float kFaded = 0.4f;
    float4 color = *element.color;
    if (hovered.key != -1 && hovered.key != element.control) color.w *= hovered.dimming * kFaded;
    glColor4f(color.x, color.y, color.z, color.w);
}

template <typename Element>
void DrawElement(const Element& element, const QelHoveredControl& hovered) {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT | GL_CURRENT_BIT |
                                         GL_LINE_BIT);
    SetColor(element, hovered);
    if (!element.blends) glDisable(GL_BLEND);
    (element.isHiddenByScene ? glEnable : glDisable)(GL_DEPTH_TEST);
    if (element.isHiddenByScene) glDepthMask(GL_TRUE);
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glMultMatrixf(element.matrix.Data());
    element.Draw();
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
}

} // namespace

void GLLineElement::Draw() const {
    if (width) glLineWidth(*width);
    lines.Render(!color);
}

void QelGLUIDrawableCollection::DrawAll(const QelHoveredControl& hovered) const {
    for (const GLTriangleElement& element : fTriangles)
        DrawElement(element, hovered);
    for (const GLInstancedTexturedElement& element : fIcons)
        DrawElement(element, hovered);
    for (const GLLineElement& element : fLines)
        DrawElement(element, hovered);
}

void QelGLUIDrawableCollection::ReleaseAll() {
    fLines.clear();
    fTriangles.clear();
    fIcons.clear();
}
