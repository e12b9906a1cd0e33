// The colours that show how faces were repaired. They stand in the host's file with the look of the
// controls.
#pragma once

#include <span>
#include <vector>

#include "records/QelHostFunctions.h"
#include "records/QelTypes.h"

class QelRepairColors {
public:
    // One for each kind of repair. The host is asked once.
    std::span<const QelVector4> Get(QelShaderProviderCallback loader);

private:
    std::vector<QelVector4> fColors;
};
