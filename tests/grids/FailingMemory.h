// Lets the trees run out of memory on demand.
#pragma once

#include "base/QelMemory.h"

// Refuses the memory of nodes and their arrays.
class NoTreeMemory {
public:
    NoTreeMemory();
    ~NoTreeMemory();
};

// Refuses the memory of elements. Blocks that exist can still be freed.
class NoElementMemory {
public:
    NoElementMemory();
    ~NoElementMemory();
};
