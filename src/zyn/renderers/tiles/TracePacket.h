// What the four camera rays of a packet see.
#pragma once

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

class RenderContext;

// The nearest hit of each ray among triangles and analytic primitives. The caller has filled the
// rays and their intervals, and cleared mnHitMask. Analytic primitives ignore the intervals.
void traceClosestPacket4(const RenderContext& context, RayPacket4* packet);

// The same for a caller who knows which signs the directions share (see TreeWalk.h).
void traceClosestPacket4WithSignMask(const RenderContext& context, RayPacket4* packet,
                                     int32_t nRaySignMask);

// The analytic primitives alone, as far as they are nearer than the hits that the packet holds.
void tracePrimitivesPacket4(const RenderContext& context, RayPacket4* packet);

// Traces the rays that a camera made, and leaves what they see in packet->mResults.
void traceAndShadePacket(RenderContext& context, RayPacket4* packet, float sampleWeight);

} // namespace ZYN
