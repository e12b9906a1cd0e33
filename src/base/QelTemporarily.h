// Sets a variable, and restores it at the end of the scope.
#pragma once

template <class T>
class QelTemporarily {
public:
    QelTemporarily(T& place, T value) : fPlace(place), fBefore(place) { place = value; }
    ~QelTemporarily() { fPlace = fBefore; }
    QelTemporarily(const QelTemporarily&) = delete;
    QelTemporarily& operator=(const QelTemporarily&) = delete;

private:
    T& fPlace;
    const T fBefore;
};
