// The pieces that a control consists of. In each frame the control asks for them by name, builds
// those that are new, moves and colours them, and has them all drawn.
//
// For clients; the library's own controls don't use it.
#pragma once

#include <algorithm>
#include <deque>

#include "gl/draw/GLElement.h"

class QelGLUIDrawableCollection {
public:
    // The piece of that name, a new one the first time. It stays where it is until ReleaseAll().
    GLLineElement& Lines(const std::string& name) { return Get(&fLines, name); }
    GLTriangleElement& Triangles(const std::string& name) { return Get(&fTriangles, name); }
    GLInstancedTexturedElement& Icon(const std::string& name) { return Get(&fIcons, name); }

    // Triangles first, then icons, then lines, each in the order in which they were made.
    void DrawAll(const QelHoveredControl& hovered = {}) const;

    // Forgets all pieces. Needs the context, as does the destructor.
    void ReleaseAll();

private:
    template <typename Element>
    static Element& Get(std::deque<Element>* elements, const std::string& name) {
        const auto found = std::ranges::find(*elements, name, &Element::name);
        return found != elements->end() ? *found : elements->emplace_back(name);
    }

    std::deque<GLLineElement> fLines;
    std::deque<GLTriangleElement> fTriangles;
    std::deque<GLInstancedTexturedElement> fIcons;
};
