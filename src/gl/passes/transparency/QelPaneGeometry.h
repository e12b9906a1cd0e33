// How large flat see-through faces lie relative to each other, and where they cross.
#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "math/float4.h"
#include "records/QelTypes.h"

struct QelSeeThroughFace {
    QelVector3 corners[3];
    QelVector3 centre; // decides where a face counts that reaches over another's plane
};

// The faces that others are sorted by, the largest first: all of a small scene, else those that
// stand out.
std::vector<uint32_t> QelFindPanes(std::span<const QelSeeThroughFace> faces);

// How far from a plane a place still counts as in it.
float QelPaneTolerance(std::span<const QelSeeThroughFace> faces, std::span<const uint32_t> panes);

float4 QelPlaneOf(const QelSeeThroughFace& face);

// Whether there are corners on both sides of a plane.
bool QelReachesOver(std::span<const QelVector3> corners, const float4& plane, float tolerance);

// Whether two ranges have a piece in common, not only a touch. Each may be given either way round.
bool QelRangesOverlap(std::pair<double, double> a, std::pair<double, double> b,
                      double least = 1e-6);

// The part of a face on one side of others. Its corners are given by the weights of the face's.
struct QelPanePart {
    uint32_t face;
    QelVector3 corners[3];
};

// The point that weights of the corners stand for.
QelVector3 QelWeigh(const QelVector3 (&corners)[3], const QelVector3& weights);

// Cuts panes where they reach through each other, since neither is then before the other. A face
// without parts stays whole.
std::vector<QelPanePart> QelCutCrossingPanes(std::span<const QelSeeThroughFace> faces,
                                             std::span<const uint32_t> panes);
