// The speed of a print head along one movement.
#pragma once

#include <vector>

struct QelPrinterCodeFeedPoint {
    float position; // along the move
    float feed;     // per minute, as all feeds
};

// Part of the host's printer code, with which it shares the fields and their order.
class QelPrinterCodeFeedProfile {
public:
    QelPrinterCodeFeedProfile() = default;
    explicit QelPrinterCodeFeedProfile(float feed) : fFeed(feed) {}

    void AddFeedPoint(float position, float feed) { fPoints.push_back({position, feed}); }
    float GetFeedAt(int point) const { return fPoints[point].feed; }
    void SetFeedAt(int point, float feed) { fPoints[point].feed = feed; }

    // Multiplies all feeds.
    void Scale(float factor);

    // Converts the profile, once, to steps of constant feed that last at least one time step.
    void Discretise();

    float fFeed = 0; // at the start of the move
    std::vector<QelPrinterCodeFeedPoint> fPoints;
    bool fDiscretised = false;
    int fSteps = 5;
    float fTimeStep = 0.2f; // seconds
};
