// Named pieces of a control. Each has a place and a look of its own, and geometry that is built
// once. For clients, as QelGLUIDrawableCollection, which keeps them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "gl/draw/GLLineCache.h"
#include "gl/draw/GLTexturedTriangleCache.h"
#include "gl/draw/GLTriangleCache.h"

// Which control is under the cursor. The others fade while there is one.
struct QelHoveredControl {
    int32_t key = -1; // none
    float dimming = 0.5f;
};

struct GLElement {
    explicit GLElement(const std::string& name) : name(name) {}

    const std::string name;
    QelSSEMatrix matrix = QelSSEMatrix::Identity();
    std::optional<float4> color; // in place of the vertices' own colours
    bool blends = true;
    bool isHiddenByScene = false; // tests and writes depth
    bool isBuilt = false;         // for the owner: the geometry is there
    int32_t control = -1;         // colour key of the control that it belongs to
};

struct GLLineElement : GLElement {
    using GLElement::GLElement;
    void Draw() const;

    GLLineCache lines;
    std::optional<float> width; // in pixels; none: as it was set
};

struct GLTriangleElement : GLElement {
    using GLElement::GLElement;
    void Draw() const { triangles.Render(!color); }

    GLTriangleCache triangles;
};

// Many of them can show the same icon, which belongs to somebody else.
struct GLInstancedTexturedElement : GLElement {
    using GLElement::GLElement;
    void Draw() const {
        if (icon) icon->Render(look);
    }

    const GLTexturedTriangleCache* icon = nullptr;
    QelTexturedLook look;
};
