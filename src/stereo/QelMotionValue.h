// A setting of the motion estimate, which may change with time.
#pragma once

#include <array>
#include <map>
#include <variant>

using QelMotionColor = std::array<float, 3>;
using QelMotionPoint = std::array<float, 2>;

class QelMotionValue {
public:
    // A type is one of double, int, bool, QelMotionColor and QelMotionPoint.
    template <typename Type>
    QelMotionValue(Type always) : fValue(Ends<Type>{always, always}) {}
    // Goes on beyond both times as between them. Whole numbers change when the second time is
    // reached, and switches as soon as the first one is over.
    template <typename Type>
    QelMotionValue(double from, Type first, double to, Type second)
        : fFrom(from), fTo(to), fValue(Ends<Type>{first, second}) {}
    // Values at single times, and 0 at all others.
    explicit QelMotionValue(std::map<double, double> keyframes) : fValue(std::move(keyframes)) {}

    // Only in the type that the value has; another one gets its zero.
    template <typename Type>
    Type At(double time) const;

private:
    template <typename Type>
    struct Ends {
        Type first, second;
    };

    double fFrom = 0, fTo = 0;
    std::variant<Ends<double>, Ends<int>, Ends<bool>, Ends<QelMotionColor>, Ends<QelMotionPoint>,
                 std::map<double, double>>
        fValue;
};
