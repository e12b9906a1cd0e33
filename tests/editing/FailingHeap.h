// Lets the standard containers run out of memory on demand.
#pragma once

// As long as this lives, `allocations` succeed and all later ones throw std::bad_alloc.
class FailingHeap {
public:
    explicit FailingHeap(int allocations);
    ~FailingHeap();
};
