// The settings and pictures of a motion estimate, which asks for them by name.
#pragma once

#include <string>

#include "platform/motion/QelMotionFlow.h"
#include "records/QelTypes.h"
#include "stereo/QelMotionValue.h"
#include "stereo/QelViewPictures.h"

// Two pictures as the frames of a film: the left one up to time 0, then the right one.
struct QelMotionClip {
    QelSharedPicture left, right;

    bool IsValid() const { return left && right; }
    const QelSharedPicture& At(double time) const { return time <= 0 ? left : right; }
    QelRect Bounds() const { return left ? QelRect{0, 0, left->height, left->width} : QelRect{}; }
};

class QelMotionHost {
public:
    // Each name once.
    void Define(const std::string& name, QelMotionValue value);
    void Define(const std::string& name, QelMotionClip clip);
    // Of a setting that is defined.
    void Change(const std::string& name, QelMotionValue value);

    bool HasSetting(const std::string& name) const { return fSettings.count(name); }
    bool HasClip(const std::string& name) const { return fClips.count(name); }

    // What isn't defined is 0, or an empty clip.
    template <typename Type>
    Type Get(const std::string& name, double time) const {
        const QelMotionValue* const value = Find(name);
        return value ? value->At<Type>(time) : Type{};
    }
    const QelMotionClip& GetClip(const std::string& name) const;

    // Of the values at `from`, one frame later and so on, before `to`. For numbers and points.
    template <typename Type>
    Type Sum(const std::string& name, double from, double to) const;
    // How much a number grows from frame to frame.
    double Slope(const std::string& name, double time) const; // for clients

    // Of the frames.
    double start = 0, end = 1;

private:
    const QelMotionValue* Find(const std::string& name) const;

    std::map<std::string, QelMotionValue> fSettings;
    std::map<std::string, QelMotionClip> fClips;
};

// For views of a scene from two places: the clips "Source", "Warp" and "ForegroundMask", and the
// settings. The masks may be empty.
QelMotionHost QelMakeStereoHost(const QelMotionClip& views, const QelMotionClip& masks);

// Those of the settings that the estimate has an equivalent for.
QelMotionSettings QelReadMotionSettings(const QelMotionHost& host);
