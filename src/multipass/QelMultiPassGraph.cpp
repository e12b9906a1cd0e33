#include "multipass/QelMultiPassGraph.h"

#include <algorithm>

#include "base/QelText.h"

const QelMultiPassImageInput* QelMultiPassKernel::FindInput(const std::string& wanted) const {
    const auto at = std::find_if(inputs.begin(), inputs.end(), [&](const auto& input) {
        return QelStringEqualNoCase(input.name, wanted);
    });
    return at == inputs.end() ? nullptr : &*at;
}
