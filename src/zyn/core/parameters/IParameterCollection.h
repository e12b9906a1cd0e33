#pragma once

#include "zyn/core/objects/Ref.h"
#include "zyn/core/parameters/DataType.h"

namespace ZYN {

class ITexture;
class ITexture2D;

// How a client should show or read a parameter's values.
enum PARAMETER_HINT : uint32_t {
    HINT_NONE = 0,
    HINT_STRING = 8, // text that ends with NUL
    HINT_MATRIX4X4 = 12,
    HINT_COLOR_RGBA = 33,
    HINT_TEXTURE = 50,
};

// The named settings of an object. Every operation takes a parameter's name or its index; look the
// index up with findParameter() if you set it often.
// All return false, and do nothing, if there is no such parameter or its values have another type.
// Settings may only change between renders.
class IParameterCollection : public virtual RefCountedObject {
public:
    virtual int getParameterCount() const = 0;
    virtual bool getParameterInfo(int index, const char** name, PARAMETER_HINT* hint,
                                  DATA_TYPE* type, int* count) const = 0;
    virtual int findParameter(const char* name) const = 0; // -1 when there is none

    // Missing values keep their old ones; surplus ones are ignored. Null, or a texture of a foreign
    // class, clears the parameter.
    virtual bool setParameter(int index, const Ref<ITexture2D>& texture) = 0;
    virtual bool setParameter(int index, const int* values, int count) = 0;
    virtual bool setParameter(int index, const char* values, int count) = 0;
    virtual bool setParameter(int index, const double* values, int count) = 0;
    virtual bool setParameter(int index, const float* values, int count) = 0;
    virtual bool setParameter(int index, const bool* values, int count) = 0;

    // `out` must have room for the number of values in getParameterInfo().
    virtual bool getParameter(int index, Ref<ITexture>* out) const = 0;
    virtual bool getParameter(int index, double* out) const = 0;
    virtual bool getParameter(int index, float* out) const = 0;
    virtual bool getParameter(int index, int* out) const = 0;
    virtual bool getParameter(int index, char* out) const = 0;
    virtual bool getParameter(int index, bool* out) const = 0;

    bool setParameter(int index, double a, double b, double c, double d) {
        const double values[] = {a, b, c, d};
        return setParameter(index, values, 4);
    }
    bool setParameter(int index, float a, float b, float c, float d) {
        const float values[] = {a, b, c, d};
        return setParameter(index, values, 4);
    }
    bool setParameter(int index, float a, float b, float c) {
        const float values[] = {a, b, c};
        return setParameter(index, values, 3);
    }
    bool setParameter(int index, float a, float b) {
        const float values[] = {a, b};
        return setParameter(index, values, 2);
    }
    bool setParameter(int index, double value) { return setParameter(index, &value, 1); }
    bool setParameter(int index, float value) { return setParameter(index, &value, 1); }
    bool setParameter(int index, bool value) { return setParameter(index, &value, 1); }
    bool setParameter(int index, int value) { return setParameter(index, &value, 1); }

    bool setParameter(const char* name, const Ref<ITexture2D>& texture) {
        return setParameter(findParameter(name), texture);
    }
    bool setParameter(const char* name, const int* values, int count) {
        return setParameter(findParameter(name), values, count);
    }
    bool setParameter(const char* name, const char* values, int count) {
        return setParameter(findParameter(name), values, count);
    }
    bool setParameter(const char* name, const double* values, int count) {
        return setParameter(findParameter(name), values, count);
    }
    bool setParameter(const char* name, const float* values, int count) {
        return setParameter(findParameter(name), values, count);
    }
    bool setParameter(const char* name, const bool* values, int count);
    bool setParameter(const char* name, double a, double b, double c, double d) {
        return setParameter(findParameter(name), a, b, c, d);
    }
    bool setParameter(const char* name, float a, float b, float c, float d) {
        return setParameter(findParameter(name), a, b, c, d);
    }
    bool setParameter(const char* name, float a, float b, float c) {
        return setParameter(findParameter(name), a, b, c);
    }
    bool setParameter(const char* name, float a, float b) {
        return setParameter(findParameter(name), a, b);
    }
    bool setParameter(const char* name, double value) {
        return setParameter(findParameter(name), value);
    }
    bool setParameter(const char* name, float value) {
        return setParameter(findParameter(name), value);
    }
    bool setParameter(const char* name, bool value) { return setParameter(name, &value, 1); }
    bool setParameter(const char* name, int value) {
        return setParameter(findParameter(name), value);
    }

    // Pointers would otherwise convert to bool. Text needs its length, a texture its Ref.
    template <class T>
    bool setParameter(int index, T* value) = delete;
    template <class T>
    bool setParameter(const char* name, T* value) = delete;

    template <class T>
    bool getParameter(const char* name, T* out) const {
        return getParameter(findParameter(name), out);
    }
};

} // namespace ZYN
