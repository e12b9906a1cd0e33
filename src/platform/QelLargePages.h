// Memory functions that the standard library lacks.
#pragma once

#include <cstddef>

// Asks the system to map a large block in larger pages than usual, which makes the first writes
// much cheaper. Only a hint. Call it before the block is written to.
void QelPreferLargePages(void* block, size_t byteCount);
