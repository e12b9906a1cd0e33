#pragma once

#include <memory>
#include <string>
#include <vector>

#include "zyn/core/parameters/IParameterCollection.h"

namespace ZYN {

class Texture;

struct ParameterRecord {
    uint32_t mnTimeStamp; // of the last write
    std::string mName;
    DATA_TYPE mType;
    int mnNumValues;
    PARAMETER_HINT mHint;
    void* mpValue; // the owner's member; for POINTER a Ref<Texture>
};

// Gives names to members of a derived object. Its constructor registers them; the values stay
// ordinary members.
class ParameterCollection : public virtual IParameterCollection {
public:
    // Called after each write. Derived objects update here what depends on the new value.
    virtual void parameterChanged(int /*index*/) {}

    // The stamp of the last write to any parameter.
    uint32_t getParameterStamp() const { return mnTimeStamp; }

    int getParameterCount() const override { return static_cast<int>(mParamList.size()); }
    bool getParameterInfo(int index, const char** name, PARAMETER_HINT* hint, DATA_TYPE* type,
                          int* count) const override;
    int findParameter(const char* name) const override;

    using IParameterCollection::getParameter;
    using IParameterCollection::setParameter;
    bool setParameter(int index, const Ref<ITexture2D>& texture) override;
    bool setParameter(int index, const int* values, int count) override;
    bool setParameter(int index, const char* values, int count) override;
    bool setParameter(int index, const double* values, int count) override;
    bool setParameter(int index, const float* values, int count) override;
    bool setParameter(int index, const bool* values, int count) override;
    bool getParameter(int index, Ref<ITexture>* out) const override;
    bool getParameter(int index, double* out) const override;
    bool getParameter(int index, float* out) const override;
    bool getParameter(int index, int* out) const override;
    bool getParameter(int index, char* out) const override;
    bool getParameter(int index, bool* out) const override;

protected:
    ParameterCollection();

    // These return the parameter's index, counted from 0 in order of registration.
    int addBoolParameter(const char* name, bool* member, int count = 1,
                         PARAMETER_HINT hint = HINT_NONE);
    int addCharParameter(const char* name, char* member, int count,
                         PARAMETER_HINT hint = HINT_NONE);
    int addIntParameter(const char* name, int* member, int count = 1,
                        PARAMETER_HINT hint = HINT_NONE);
    int addFloatParameter(const char* name, float* member, int count = 1,
                          PARAMETER_HINT hint = HINT_NONE);
    int addDoubleParameter(const char* name, double* member, int count = 1,
                           PARAMETER_HINT hint = HINT_NONE);
    int addRefParameter(const char* name, Ref<Texture>* member);

private:
    int addParameter(const char* name, DATA_TYPE type, void* member, int count,
                     PARAMETER_HINT hint);

    // The parameter at the index if its values have that type, else null.
    ParameterRecord* findRecord(int index, DATA_TYPE type) const;
    void finishWrite(int index);

    template <class T>
    bool writeValues(int index, DATA_TYPE type, const T* values, int count);
    template <class T>
    bool readValues(int index, DATA_TYPE type, T* out) const;

    // Unique pointers keep the names in place while parameters are added.
    std::vector<std::unique_ptr<ParameterRecord>> mParamList;
    uint32_t mnTimeStamp;
};

} // namespace ZYN
