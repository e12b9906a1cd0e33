#include "zyn/renderers/RenderContext.h"

#include <algorithm>

#include "zyn/renderers/PolygonClipper.h"

namespace ZYN {

RenderContext::RenderContext() = default;
RenderContext::~RenderContext() = default;

void RenderContext::setIntegrators(const ProgressiveIntegrator2D* const integrators[5]) {
    std::copy_n(integrators, 5, mpIntegrator);
}

} // namespace ZYN
