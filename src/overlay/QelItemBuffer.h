// The image in which the host looks up what lies under the pointer: a key for each pixel.
#pragma once

#include <cstdint>
#include <functional>

#include "gl/context/QelGLExtraBuffer.h"

struct QelDrawBuffer;

// Draws with `draw` into the borrowed buffer, which is cleared to `background` (a key), and copies
// the part that the host wants: the allTileRect of its item buffer. Returns false and writes
// nothing when the borrowed buffer doesn't cover that part.
bool QelDrawItemBuffer(const QelGLExtraBuffer::Loan& loan, const QelDrawBuffer& itemBuffer,
                       uint32_t background, const std::function<void()>& draw);
