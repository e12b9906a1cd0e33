/*
 * Lays out a synthetic print job as paths of points and passes them to a primitive collection as
 * cylinders. The constructor does all the work: for each layer it appends one closed outline and
 * then one open zigzag to the shared path list. The other public methods only read that list, so
 * the object never changes afterwards.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "zyn/scene/IPrimitiveCollection.h"

// What a printer draws for a twisted tower: in every layer a wavy outline of short pieces, and long
// diagonals that fill it. The tower stands on z = 0 around the z axis.
class Toolpath {
public:
    struct Path {
        std::vector<ZYN::PathPoint> mPoints;
        bool mbClosed;
        int mnLayer;
    };

    static constexpr float kRadius = 20; // of the tower
    static constexpr float kLineRadius = 0.2f;
    static constexpr float kLayerHeight = 0.3f;

    // The piece count is approached, not met. For 10,000 segments inLayer is 76 and layers 131;
    // each outline has 57 pieces and each filling 9 lines, which makes 17 pieces with the links
    // between them, so 9,694 in all.
    explicit Toolpath(int segments) {
        const int inLayer = static_cast<int>(0.76 * std::sqrt(segments));
        const int layers = std::max(1, segments / inLayer);
        for (int layer = 0; layer < layers; ++layer) {
            addOutline(layer, inLayer * 3 / 4);
            addFilling(layer, inLayer / 8);
        }
    }

    const std::vector<Path>& paths() const { return mPaths; }
    int segmentCount() const {
        int count = 0;
        // A closed path of n points has n pieces, since the last point joins the first; an open
        // one has n - 1.
        for (const Path& path : mPaths)
            count += static_cast<int>(path.mPoints.size()) - !path.mbClosed;
        return count;
    }
    float height() const { return kLayerHeight * static_cast<float>(mPaths.back().mnLayer + 1); }

    void addTo(ZYN::IPrimitiveCollection* collection) const {
        for (const Path& path : mPaths) {
            // Outlines and fillings alternate, so the flag is set anew for each path, before its
            // points.
            collection->setCylinderPathClosed(path.mbClosed);
            for (const ZYN::PathPoint& point : path.mPoints)
                collection->addCylinderPathPoint(point);
            collection->addCylinderPath();
        }
    }

private:
    static ZYN::PathPoint pointAt(float x, float y, int layer) {
        ZYN::PathPoint point;
        point.mPosition[0] = x;
        point.mPosition[1] = y;
        // The centre line runs halfway up its layer: at 0.15 for layer 0, at 0.45 for layer 1.
        point.mPosition[2] = kLayerHeight * (static_cast<float>(layer) + 0.5f);
        point.mfRadius = kLineRadius;
        return point;
    }

    void addOutline(int layer, int points) {
        Path& path = mPaths.emplace_back(Path{{}, true, layer});
        for (int i = 0; i < points; ++i) {
            const float angle = 6.2831853f * static_cast<float>(i) / static_cast<float>(points);
            const float twist = 0.01f * static_cast<float>(layer);
            // Six waves go round the tower, with radii from 16 to 20; the twist turns them a
            // little further in each layer.
            const float radius = kRadius * (0.9f + 0.1f * std::cos(6 * (angle + twist)));
            path.mPoints.push_back(
                pointAt(radius * std::cos(angle), radius * std::sin(angle), layer));
        }
    }

    void addFilling(int layer, int lines) {
        Path& path = mPaths.emplace_back(Path{{}, false, layer});
        const float reach = kRadius * 0.78f;
        for (int i = 0; i < lines; ++i) {
            // The half step keeps across strictly inside reach, so the root below stays positive.
            // With 9 lines the first lies at -13.87 and its half length is 7.15.
            const float across = reach * (2 * (static_cast<float>(i) + 0.5f) / lines - 1);
            const float half = std::sqrt(reach * reach - across * across);
            // Every second line runs backwards, so the link to the next line is short.
            for (float along : {i % 2 ? half : -half, i % 2 ? -half : half}) {
                const float x = 0.70710678f * (along - across);
                const float y = 0.70710678f * (along + across);
                // The lines stand at 45 degrees; mirroring odd layers makes them cross those of
                // the layer below.
                path.mPoints.push_back(pointAt(layer % 2 ? -x : x, y, layer));
            }
        }
    }

    std::vector<Path> mPaths;
};
