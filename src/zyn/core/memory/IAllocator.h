#pragma once

#include <cstdint>

namespace ZYN {

// The source of the library's memory, which the client passes to CreateContext().
// Render threads call it concurrently.
class IAllocator {
public:
    virtual void* allocate(uint64_t size) = 0; // null when there is no memory
    virtual void deallocate(void* block) = 0;

protected:
    ~IAllocator() = default;
};

} // namespace ZYN
