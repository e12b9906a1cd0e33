// Restores a variable at the end of the scope.
#pragma once

template <class T>
class QelTemporarily {
public:
    explicit QelTemporarily(T& place) : fPlace(place), fBefore(place) {}
    QelTemporarily(T& place, T value) : QelTemporarily(place) { place = value; }
    ~QelTemporarily() { fPlace = fBefore; }
    QelTemporarily(const QelTemporarily&) = delete;
    QelTemporarily& operator=(const QelTemporarily&) = delete;

private:
    T& fPlace;
    const T fBefore;
};
