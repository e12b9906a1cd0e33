// How fast a printer's head goes along one move.
#pragma once

#include <vector>

struct QelPrinterCodeFeedPoint {
    float position; // along the move
    float feed;     // per minute, as all feeds
};

// Part of the host's printer code: the fields and their order are shared with it.
class QelPrinterCodeFeedProfile {
public:
    QelPrinterCodeFeedProfile() = default;
    explicit QelPrinterCodeFeedProfile(float feed) : fFeed(feed) {}

    void AddFeedPoint(float position, float feed) { fPoints.push_back({position, feed}); }
    float GetFeedAt(int point) const { return fPoints[point].feed; }
    void SetFeedAt(int point, float feed) { fPoints[point].feed = feed; }

    // Multiplies all feeds.
    void Scale(float factor);

    // Turns the profile, once, into steps of constant feed that last a time step at least.
    void Discretise();

    float fFeed = 0; // at the start of the move
    std::vector<QelPrinterCodeFeedPoint> fPoints;
    bool fDiscretised = false;
    int fSteps = 5;
    float fTimeStep = 0.2f; // seconds
};
