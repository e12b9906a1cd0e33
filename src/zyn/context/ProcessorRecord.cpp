/*
 * Asks the processor about itself once, with the CPUID instruction, and answers questions about
 * features from the stored copy.
 */
#include "zyn/context/ProcessorRecord.h"

#include <cpuid.h>

#include <cstring>

namespace ZYN {

static ProcessorRecord ReadProcessorRecord() {
    ProcessorRecord record;
    uint32_t vendor[3]; // the leaf's order is EBX, EDX, ECX
    __cpuid(0, record.mnHighestLeaf, vendor[0], vendor[2], vendor[1]);
    // This fills 12 of the 13 bytes; the last one stays 0 and ends the string.
    std::memcpy(record.mVendor, vendor, sizeof vendor);
    uint32_t* leaf = record.mLeaf1;
    // Without leaf 1 the words stay 0, and hasFeature() then returns false for every feature.
    if (record.mnHighestLeaf >= 1) __cpuid(1, leaf[0], leaf[1], leaf[2], leaf[3]);
    return record;
}

const ProcessorRecord& GetProcessorRecord() {
    static const ProcessorRecord record = ReadProcessorRecord();
    return record;
}

bool ProcessorRecord::hasFeature(int feature) const {
    const uint32_t ecx = mLeaf1[2];
    const uint32_t edx = mLeaf1[3];
    switch (feature) {
        case FEATURE_SSE:
            return edx & bit_SSE;
        case FEATURE_SSE2:
            return edx & bit_SSE2;
        case FEATURE_SSE3:
            return ecx & bit_SSE3;
        default:
            return false;
    }
}

} // namespace ZYN
