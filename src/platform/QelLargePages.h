// What the standard library doesn't know about memory.
#pragma once

#include <cstddef>

// Lets the system map a block of many megabytes in larger pieces than usual, which makes the first
// writes to it much cheaper. Only a wish: the block works the same without. Call it before the
// block is written to.
void QelPreferLargePages(void* block, size_t byteCount);
