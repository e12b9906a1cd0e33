// The small value types of the host's records. All are aligned to 4 bytes, as the host lays them
// out. float4 and QelSSEMatrix are their 16-byte aligned counterparts for arithmetic.
#pragma once

#include <cstddef>
#include <cstdint>

// Pins the size of a record, since hosts are built against it.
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

// The part of the host's position records that the matrix code uses. Angles in degrees.
struct QelPositionRecord {
    float x, y, z;
    float xAngle, yAngle, zAngle;
};
