#pragma once

#include <cstdint>

namespace ZYN {

enum PROCESSOR_FEATURE { FEATURE_SSE = 0, FEATURE_SSE2 = 1, FEATURE_SSE3 = 2 };

// What the processor says about itself.
struct ProcessorRecord {
    uint32_t mnHighestLeaf = 0;
    char mVendor[13] = {};
    uint32_t mLeaf1[4] = {}; // EAX, EBX, ECX, EDX

    bool hasFeature(int feature) const; // a PROCESSOR_FEATURE; false for any other number
};

const ProcessorRecord& GetProcessorRecord();

} // namespace ZYN
