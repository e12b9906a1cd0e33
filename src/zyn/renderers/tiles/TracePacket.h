// Traces and shades the four camera rays of a packet.
#pragma once

#include "zyn/ray/RayPacket4.h"

namespace ZYN {

class RenderContext;

// The nearest hit of each ray among triangles and analytic primitives. First set the rays and their
// intervals, and clear mnHitMask.
void traceClosestPacket4(const RenderContext& context, RayPacket4* packet);

// The same if the common signs of the directions are known (see TreeWalk.h).
void traceClosestPacket4WithSignMask(const RenderContext& context, RayPacket4* packet,
                                     int32_t nRaySignMask);

// Only the analytic primitives that are nearer than the packet's present hits.
void tracePrimitivesPacket4(const RenderContext& context, RayPacket4* packet);

// Traces a camera's rays and stores their colours in packet->mResults.
void traceAndShadePacket(RenderContext& context, RayPacket4* packet);

} // namespace ZYN
