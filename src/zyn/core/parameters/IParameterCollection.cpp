/*
 * Sets bool values by name, reporting a failed assertion if the parameter has another type.
 */
#include "zyn/core/parameters/IParameterCollection.h"

#include "zyn/core/Trace.h"

namespace ZYN {

bool IParameterCollection::setParameter(const char* name, const bool* values, int count) {
    const char* foundName;
    PARAMETER_HINT hint;
    DATA_TYPE type;
    int valueCount;
    // An unknown name gives -1, which ParameterCollection's getParameterInfo() rejects, so no
    // assertion is reported.
    const int index = findParameter(name);
    if (!getParameterInfo(index, &foundName, &hint, &type, &valueCount)) return false;
    if (type != BOOL)
        ReportFailedAssertion(__FILE_NAME__, __LINE__,
                              "[ mParamList[nIndex]->mType == ZYN::BOOL ]");
    return setParameter(index, values, count);
}

} // namespace ZYN
