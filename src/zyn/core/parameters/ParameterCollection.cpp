/*
 * Keeps a list of records that tie a name, a type and a value count to a member of the derived
 * object, and reads and writes those members through untyped pointers. Typed setters and getters
 * look their record up with findRecord(), which checks the index and the type before the pointer
 * is cast. A successful write ends in finishWrite(), which stamps the record and the collection
 * and then calls parameterChanged(). Values that the owner assigns to its members directly bypass
 * this, so they get neither a stamp nor a call.
 */
#include "zyn/core/parameters/ParameterCollection.h"

#include <algorithm>

#include "zyn/core/Trace.h"
#include "zyn/core/objects/ChangeStamp.h"
#include "zyn/core/parameters/ITexture2D.h"
#include "zyn/core/parameters/Texture.h"

namespace ZYN {

ParameterCollection::ParameterCollection() : mnTimeStamp(NextChangeStamp()) {}

int ParameterCollection::addParameter(const char* name, DATA_TYPE type, void* member, int count,
                                      PARAMETER_HINT hint) {
    if (count < 1)
        ReportFailedAssertion(__FILE_NAME__, __LINE__, "[ nNumValues>0 ]", "Invalid value count!");
    // Registration draws a stamp as a write does, but doesn't call parameterChanged().
    mnTimeStamp = NextChangeStamp();
    mParamList.push_back(std::make_unique<ParameterRecord>(
        ParameterRecord{mnTimeStamp, name, type, count, hint, member}));
    return getParameterCount() - 1;
}

int ParameterCollection::addBoolParameter(const char* name, bool* member, int count,
                                          PARAMETER_HINT hint) {
    return addParameter(name, BOOL, member, count, hint);
}

int ParameterCollection::addCharParameter(const char* name, char* member, int count,
                                          PARAMETER_HINT hint) {
    return addParameter(name, CHAR, member, count, hint);
}

int ParameterCollection::addIntParameter(const char* name, int* member, int count,
                                         PARAMETER_HINT hint) {
    return addParameter(name, INT, member, count, hint);
}

int ParameterCollection::addFloatParameter(const char* name, float* member, int count,
                                           PARAMETER_HINT hint) {
    return addParameter(name, FLOAT, member, count, hint);
}

int ParameterCollection::addDoubleParameter(const char* name, double* member, int count,
                                            PARAMETER_HINT hint) {
    return addParameter(name, DOUBLE, member, count, hint);
}

int ParameterCollection::addRefParameter(const char* name, Ref<Texture>* member) {
    return addParameter(name, POINTER, member, 1, HINT_TEXTURE);
}

bool ParameterCollection::getParameterInfo(int index, const char** name, PARAMETER_HINT* hint,
                                           DATA_TYPE* type, int* count) const {
    if (index < 0 || index >= getParameterCount()) return false;
    // The name returned points into the record, and records are neither removed nor renamed, so it
    // stays valid as long as the collection.
    const ParameterRecord& record = *mParamList[index];
    *name = record.mName.c_str();
    *hint = record.mHint;
    *type = record.mType;
    *count = record.mnNumValues;
    return true;
}

int ParameterCollection::findParameter(const char* name) const {
    // A linear, case-sensitive search. If two parameters share a name, the one registered first is
    // found.
    const auto found = std::find_if(mParamList.begin(), mParamList.end(),
                                    [&](const auto& record) { return record->mName == name; });
    return found == mParamList.end() ? -1 : static_cast<int>(found - mParamList.begin());
}

ParameterRecord* ParameterCollection::findRecord(int index, DATA_TYPE type) const {
    if (index < 0 || index >= getParameterCount()) return nullptr;
    ParameterRecord* record = mParamList[index].get();
    // Nothing is converted: floats for a DOUBLE parameter get null here, and the setter returns
    // false. Callers cast mpValue according to `type`, so their casts rely on this check.
    return record->mType == type ? record : nullptr;
}

// Call it after the value is stored. The stamps are set before parameterChanged(), so an override
// sees the new value and the new stamps. An override that sets a parameter itself comes back here.
void ParameterCollection::finishWrite(int index) {
    mnTimeStamp = NextChangeStamp();
    mParamList[index]->mnTimeStamp = mnTimeStamp;
    parameterChanged(index);
}

// With a parameter of 4 values, a count of 2 replaces the first two, and a count of 6 copies only
// four. A count of 0 copies nothing but still stamps the parameter and calls parameterChanged().
template <class T>
bool ParameterCollection::writeValues(int index, DATA_TYPE type, const T* values, int count) {
    const ParameterRecord* record = findRecord(index, type);
    if (!record) return false;
    std::copy_n(values, std::min(count, record->mnNumValues), static_cast<T*>(record->mpValue));
    finishWrite(index);
    return true;
}

template <class T>
bool ParameterCollection::readValues(int index, DATA_TYPE type, T* out) const {
    const ParameterRecord* record = findRecord(index, type);
    if (!record) return false;
    std::copy_n(static_cast<const T*>(record->mpValue), record->mnNumValues, out);
    return true;
}

bool ParameterCollection::setParameter(int index, const Ref<ITexture2D>& texture) {
    // The member is a Ref<Texture>, so the interface is cast down dynamically. The assignment
    // releases the texture held before.
    const ParameterRecord* record = findRecord(index, POINTER);
    if (!record) return false;
    *static_cast<Ref<Texture>*>(record->mpValue) = Ref<Texture>(texture);
    finishWrite(index);
    return true;
}

// Copies text up to its NUL. The copy is always terminated, and truncated if necessary.
static void CopyText(const char* text, int length, char* out, int capacity) {
    // One char is kept for the NUL: with a capacity of 8, a text of 10 chars is cut to 7.
    const char* end = std::find(text, text + std::min(length, capacity - 1), '\0');
    *std::copy(text, end, out) = '\0';
}

bool ParameterCollection::setParameter(int index, const char* values, int count) {
    const ParameterRecord* record = findRecord(index, CHAR);
    // Plain char arrays are copied whole, NULs included. A failed lookup also goes this way, and
    // writeValues() returns false for it.
    if (!record || record->mHint != HINT_STRING) return writeValues(index, CHAR, values, count);
    // A count of 0 leaves the old text. To empty it, pass a single NUL with a count of 1.
    if (count > 0 && record->mnNumValues > 0)
        CopyText(values, count, static_cast<char*>(record->mpValue), record->mnNumValues);
    finishWrite(index);
    return true;
}

bool ParameterCollection::setParameter(int index, const int* values, int count) {
    return writeValues(index, INT, values, count);
}

bool ParameterCollection::setParameter(int index, const double* values, int count) {
    return writeValues(index, DOUBLE, values, count);
}

bool ParameterCollection::setParameter(int index, const float* values, int count) {
    return writeValues(index, FLOAT, values, count);
}

bool ParameterCollection::setParameter(int index, const bool* values, int count) {
    return writeValues(index, BOOL, values, count);
}

// The caller's Ref adds to the texture's count, so the texture outlives a later change of the
// parameter. A cleared parameter gives null and still returns true.
bool ParameterCollection::getParameter(int index, Ref<ITexture>* out) const {
    const ParameterRecord* record = findRecord(index, POINTER);
    if (!record) return false;
    *out = *static_cast<const Ref<Texture>*>(record->mpValue);
    return true;
}

bool ParameterCollection::getParameter(int index, double* out) const {
    return readValues(index, DOUBLE, out);
}

bool ParameterCollection::getParameter(int index, float* out) const {
    return readValues(index, FLOAT, out);
}

bool ParameterCollection::getParameter(int index, int* out) const {
    return readValues(index, INT, out);
}

// Text comes back as its whole buffer, including what follows the NUL.
bool ParameterCollection::getParameter(int index, char* out) const {
    return readValues(index, CHAR, out);
}

bool ParameterCollection::getParameter(int index, bool* out) const {
    return readValues(index, BOOL, out);
}

} // namespace ZYN
