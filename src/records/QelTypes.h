// The small value types that the host's records are made of. All have 4-byte alignment, as the
// host lays them out; the 16-byte aligned twins for arithmetic are float4 and QelSSEMatrix.
#pragma once

#include <cstddef>
#include <cstdint>

// Pins a record's layout: a host built against it reads the same bytes.
#define QEL_RECORD_SIZE(record, bytes) \
    static_assert(sizeof(record) == (bytes), #record " must have " #bytes " bytes")
#define QEL_RECORD_OFFSET(record, field, offset)       \
    static_assert(offsetof(record, field) == (offset), \
                  #record "::" #field " must lie at byte " #offset)

// A texture coordinate.
struct QelVector2 {
    float x, y;

    float& operator[](int axis) { return (&x)[axis]; }
    const float& operator[](int axis) const { return (&x)[axis]; }
};

// A position, a direction or a colour.
struct QelVector3 {
    float x, y, z;

    float& operator[](int axis) { return (&x)[axis]; }
    const float& operator[](int axis) const { return (&x)[axis]; }
};

struct QelVector4 {
    float x, y, z, w;

    float& operator[](int axis) { return (&x)[axis]; }
    const float& operator[](int axis) const { return (&x)[axis]; }
};

// Column-major, as OpenGL takes it: element (row r, column c) is m[4 * c + r]. Points are column
// vectors, so the translation is m[12], m[13], m[14].
struct QelMatrix {
    float m[16];

    float& operator[](int element) { return m[element]; }
    const float& operator[](int element) const { return m[element]; }
};

// A rotation; w is the scalar part.
struct QelQuat {
    float w, x, y, z;
};

// Pixels, in the host's order. Width is right - left.
struct QelRect {
    int32_t top, left, bottom, right;
};

// The part of the host's position records that the matrix code works on. Angles in degrees.
struct QelPositionRecord {
    float x, y, z;
    float xAngle, yAngle, zAngle;
};
