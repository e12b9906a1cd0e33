#pragma once

#include <cstddef>
#include <vector>

// A value for each triangle of a mesh. Mostly all are the same, and only one is kept.
template <class T>
class QelTriangleValues {
public:
    explicit QelTriangleValues(size_t triangles) : fTriangles(triangles) {}

    // Describes the next triangles.
    void Add(size_t count, T value) {
        if (count == 0) return;
        if (fCount == 0) fValues.assign(1, value);
        if (fAreEqual && value != fValues[0]) {
            fAreEqual = false;
            fValues.reserve(fTriangles);
            fValues.resize(fCount, T(fValues[0]));
        }
        if (!fAreEqual) fValues.insert(fValues.end(), count, value);
        fCount += count;
    }
    template <class Change>
    void ChangeEach(Change change) {
        for (T& value : fValues)
            change(&value);
    }
    void Clear() { *this = QelTriangleValues(fTriangles); }

    size_t Count() const { return fCount; }
    bool AreEqual() const { return fAreEqual; } // Data() has a single one
    const T* Data() const { return fValues.data(); }

private:
    size_t fTriangles;
    size_t fCount = 0;
    bool fAreEqual = true;
    std::vector<T> fValues;
};
