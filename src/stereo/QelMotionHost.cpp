/*
 * Stores the settings and clips of a motion estimate in two maps and answers for them by name. A
 * failed lookup is reported and yields zero or an empty clip, so callers go on with a usable
 * value. The stereo host is filled with a fixed set of settings first, from which the few that the
 * estimate takes are then read at the start time.
 */
#include "stereo/QelMotionHost.h"

#include "base/QelAssert.h"

// A second definition is reported but still replaces the first. Clips have a map of their own, so
// a clip and a setting may share a name.
void QelMotionHost::Define(const std::string& name, QelMotionValue value) {
    QEL_ASSERT(!HasSetting(name), "The setting is already defined");
    fSettings.insert_or_assign(name, std::move(value));
}

void QelMotionHost::Define(const std::string& name, QelMotionClip clip) {
    QEL_ASSERT(!HasClip(name), "The clip is already defined");
    fClips.insert_or_assign(name, std::move(clip));
}

// Replaces the whole value, its type included. Giving 2.0 to a setting that was the int 2 would
// make Get<int>() return 0 from then on.
void QelMotionHost::Change(const std::string& name, QelMotionValue value) {
    if (QEL_ASSERT(HasSetting(name), "There is no such setting"))
        fSettings.at(name) = std::move(value);
}

const QelMotionValue* QelMotionHost::Find(const std::string& name) const {
    const auto at = fSettings.find(name);
    return QEL_ASSERT(at != fSettings.end(), "There is no such setting") ? &at->second : nullptr;
}

const QelMotionClip& QelMotionHost::GetClip(const std::string& name) const {
    // Static, so that the reference returned for an unknown name outlives the call.
    static const QelMotionClip kEmpty;
    const auto at = fClips.find(name);
    return QEL_ASSERT(at != fClips.end(), "There is no such clip") ? at->second : kEmpty;
}

// Steps by whole frames and leaves out `to`: from 0 to 3 adds the values at 0, 1 and 2. An empty
// or reversed range gives 0.
template <>
double QelMotionHost::Sum(const std::string& name, double from, double to) const {
    double sum = 0;
    for (double time = from; time < to; ++time)
        sum += Get<double>(name, time);
    return sum;
}

template <>
QelMotionPoint QelMotionHost::Sum(const std::string& name, double from, double to) const {
    QelMotionPoint sum = {};
    for (double time = from; time < to; ++time) {
        const auto [x, y] = Get<QelMotionPoint>(name, time);
        sum = {sum[0] + x, sum[1] + y};
    }
    return sum;
}

// Half the difference between the frames on either side. Values 0, 1, 4 at times 0, 1, 2 give a
// slope of 2 at time 1.
double QelMotionHost::Slope(const std::string& name, double time) const {
    return (Get<double>(name, time + 1) - Get<double>(name, time - 1)) / 2;
}

QelMotionHost QelMakeStereoHost(const QelMotionClip& views, const QelMotionClip& masks) {
    // The literal fixes the type of each setting, and Get() must ask for just that type: 500.0 is
    // a double, 5 an int.
    const std::pair<const char*, QelMotionValue> settings[] = {
        {"timing", 1}, // by "timingFrame", not by a speed
        {"timingSpeed", 0.1},
        {"timingFrame", 0.0},
        {"useMask", masks.IsValid()},
        {"vectorDetail", 0.2},
        {"globalSmoothness", 500.0},
        {"localSmoothness", 500.0},
        {"smoothingIterations", 5},
        {"useOcclusions", false},
        {"correctLuminance", false},
        {"errorThreshold", 0.0},
        {"blockSize", 6},
        {"redWeight", 0.2989},
        {"greenWeight", 0.5866},
        {"blueWeight", 0.1144},
        {"filtering", 1},
        {"buildFrom", 1},
        {"show", 0},
        {"shutterTime", 0.0},
        {"shutterSamples", 1},
        {"automaticShutterTime", false},
        {"mode", 2},
        {"showVectors", false},
    };
    QelMotionHost host;
    for (const auto& [name, value] : settings)
        host.Define(name, value);
    host.Define("Source", views);
    // Defined though empty, so that asking for it isn't reported as an unknown name.
    host.Define("Warp", QelMotionClip());
    // A pair with one mask missing is dropped whole, in line with "useMask", which is false for
    // it.
    host.Define("ForegroundMask", masks.IsValid() ? masks : QelMotionClip());
    return host;
}

// Copies the values as they are at `host.start`; later changes to the host don't reach the result.
// Fields not set here keep their defaults.
QelMotionSettings QelReadMotionSettings(const QelMotionHost& host) {
    QelMotionSettings settings;
    float* weight = settings.channelWeights;
    for (const char* const name : {"redWeight", "greenWeight", "blueWeight"})
        *weight++ = float(host.Get<double>(name, host.start));
    settings.smoothingIterations = host.Get<int>("smoothingIterations", host.start);
    return settings;
}
