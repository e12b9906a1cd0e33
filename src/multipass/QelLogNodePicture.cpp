#include "multipass/QelLogNodePicture.h"

#include <GL/glew.h>

#include <vector>

#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "math/shapes/QelRectangle.h"
#include "records/QelTypes.h"
#include "records/engine/QelMarkerFiles.h"

void QelLogNodePicture(const std::string& node, const QelRect& place) {
    if (!QelMagicFileExists(kMarkerDumpMultiPass)) return;
    QelLogPrint("+++++++++++++++++ DEBUG READBACK +++++++++++++++++\n");
    QelLogPrint(
        "NODE RESULT: Just rendered the node named '%s', viewport rect LR: [%d %d] TB: "
        "[%d %d]\n",
        node.c_str(), place.left, place.right, place.top, place.bottom);
    const int width = WidthOf(place), height = HeightOf(place);
    if (width < 1 || height < 1) return;

    constexpr size_t kChannels = 4;
    std::vector<float> pixels(kChannels * size_t(width) * size_t(height));
    glReadPixels(place.left, place.top, width, height, GL_RGBA, GL_FLOAT, pixels.data());
    QelGLErrorCheckpoint();
    double means[kChannels] = {};
    for (size_t i = 0; i < pixels.size(); ++i)
        means[i % kChannels] += double(pixels[i]) / (double(width) * height);
    QelLogPrint("Mean red %f, green %f, blue %f, alpha %f\n", means[0], means[1], means[2],
                means[3]);
}
