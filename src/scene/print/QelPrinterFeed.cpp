/*
 * Turns a feed that changes evenly over time between points into steps of constant feed.
 * Discretise walks the points from the start feed at position 0, has AddSegment cut the longer
 * stretches into steps of equal duration, and replaces the points with the result. Scale changes
 * feeds but no positions.
 */
#include "scene/print/QelPrinterFeed.h"

#include <cmath>

namespace {

constexpr float kShortest = 1e-6f; // way that counts as none
constexpr float kSecondsPerMinute = 60;

// A segment with more steps than this has invalid feeds or an invalid time step.
constexpr float kMostSteps = 1e6f;

// Skips steps that don't change the feed.
class StepList {
public:
    void Add(float position, float feed) {
        if (feed == fLastFeed) return;
        fPoints.push_back({position, feed});
        fLastFeed = feed;
    }
    std::vector<QelPrinterCodeFeedPoint> Take() { return std::move(fPoints); }

private:
    std::vector<QelPrinterCodeFeedPoint> fPoints;
    float fLastFeed = -1;
};

void AddSegment(const QelPrinterCodeFeedPoint& from, const QelPrinterCodeFeedPoint& to,
                float timeStep, StepList* steps) {
    const float way = to.position - from.position;
    if (way < kShortest) {
        steps->Add(to.position, to.feed);
        return;
    }
    const float meanFeed = (from.feed + to.feed) / 2;
    const float duration = way / meanFeed * kSecondsPerMinute;
    const float count = std::floor(duration / timeStep);
    // Negated so that NaN fails too. Two zero feeds make the count infinite; such a stretch, like
    // one too short for two steps, gets one step at the mean feed.
    if (!(count > 1 && count <= kMostSteps)) {
        steps->Add(from.position, meanFeed);
        return;
    }
    float covered = 0;
    for (int i = 0; i < int(count); ++i) {
        // With a time step of 0.2 s, a way of 16.5 from feed 600 to 1200 lasts 1.1 s: five steps
        // of 0.22 s at 660, 780, 900, 1020 and 1140.
        const float middle = (i + 0.5f) / count;
        const float feed = from.feed + middle * (to.feed - from.feed);
        steps->Add(from.position + covered, feed);
        covered += feed * (duration / count) / kSecondsPerMinute;
    }
}

} // namespace

void QelPrinterCodeFeedProfile::Scale(float factor) {
    fFeed *= factor;
    for (QelPrinterCodeFeedPoint& point : fPoints)
        point.feed *= factor;
}

void QelPrinterCodeFeedProfile::Discretise() {
    // A second run would take the finished steps for ramps and cut them again.
    if (fDiscretised) return;
    StepList steps;
    QelPrinterCodeFeedPoint previous = {0, fFeed};
    for (const QelPrinterCodeFeedPoint& point : fPoints) {
        AddSegment(previous, point, fTimeStep, &steps);
        previous = point;
    }
    if (!fPoints.empty()) steps.Add(previous.position, previous.feed);
    fPoints = steps.Take();
    fDiscretised = true;
}
