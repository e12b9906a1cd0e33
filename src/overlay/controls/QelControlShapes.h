// The lines, triangles and images of one control, in world coordinates. A widget fills it and draws
// it; nothing is kept for the next frame.
#pragma once

#include <vector>

#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTriangleCache.h"
#include "overlay/controls/QelControlFrame.h"
#include "overlay/controls/QelPNGResourceManager.h"

class QelControlShapes {
public:
    explicit QelControlShapes(const QelControlFrame& frame) : fFrame(frame) {}

    GLLineCache lines;
    GLTriangleCache triangles;

    // Adds a handle that is `pixels` wide on the screen at any distance. A point behind the viewer
    // gets none.
    void AddDisc(const float4& point, float pixels, const float4& color);

    // The circles of a sphere about the origin of the matrix, in its xy, yz and xz planes.
    void AddWireSphere(const QelSSEMatrix& m, float radius, const float4 (&colors)[3]);

    // An icon at the point, as large as the host drew it. Hit tests leave it out.
    void AddIcon(const char* name, const float4& point);
    // The square from -1 to 1 shows the image.
    void AddImage(const QelControlImage& image, const QelSSEMatrix& m);

    // Lines are smooth in the picture and hard in a hit test, where keys must not mix. Widths are
    // in screen pixels. Everything else in OpenGL's state is up to the pass.
    void DrawLines(float width) const { Draw(lines, width); }
    // Faintly, over everything: for what the scene hides. `share` tells how much of red, green and
    // blue one sees. Hit tests leave them out.
    void DrawHiddenLines(float width, const float4& share) const;
    void DrawTriangles() const;
    void DrawImages() const;

    // For further lines of the same control.
    void Draw(const GLLineCache& others, float width) const;

private:
    struct PlacedImage {
        QelControlImage image;
        QelSSEMatrix matrix;
    };

    const QelControlFrame& fFrame;
    GLLineCache fRims; // smooth the discs
    std::vector<PlacedImage> fImages;
};
