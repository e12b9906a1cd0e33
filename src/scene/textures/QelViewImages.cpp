#include "scene/textures/QelViewImages.h"

#include <cmath>

std::vector<QelTextureKey> QelSplitViewImage(const QelTextureKey& image, int count,
                                             float trimPercent) {
    const float width = 1 / float(count), trim = trimPercent / 100 * 0.2f * width;
    std::vector<QelTextureKey> parts(size_t(count), image);
    for (int i = 0; i < count; ++i) {
        const bool trimsLeft = (i % 2 == 1) == (trim > 0);
        QelTextureKey& part = parts[size_t(i)];
        part.isSubRect = 1;
        part.uRange[0] = float(i) * width + (trimsLeft ? std::abs(trim) : 0);
        part.uRange[1] = float(i + 1) * width - (trimsLeft ? 0 : std::abs(trim));
        part.vRange[0] = 0;
        part.vRange[1] = 1;
    }
    return parts;
}
