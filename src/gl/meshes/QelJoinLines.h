// OpenGL ends wide lines square, which leaves notches where they meet at a corner.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

class QelGLVertexBuffer;

// Draws lines of a mesh, two indices each, with round ends.
void QelDrawJoinedLines(const QelGLVertexBuffer& buffer, std::span<const uint32_t> vertices);

// The ends alone, of lines that were drawn otherwise: as wide as those. `drawDots` draws each.
void QelJoinLines(const std::function<void()>& drawDots);
