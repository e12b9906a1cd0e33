#pragma once

#include <cstdint>

namespace ZYN {

// Where the library gets its memory: the client hands one to CreateContext().
// Render threads call it too, all at the same time.
class IAllocator {
public:
    virtual void* allocate(uint64_t size) = 0; // null when there is no memory
    virtual void deallocate(void* block) = 0;

protected:
    ~IAllocator() = default;
};

} // namespace ZYN
