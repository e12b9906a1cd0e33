#include "gl/context/objects/QelGLDelete.h"

#include <utility>

QelGLFramebufferHome gQelGLFramebufferHome;

namespace {
QelGLLeftovers* gLeftovers = nullptr;
} // namespace

void QelGLLeftovers::Delete() {
    for (const Object& object : std::exchange(fObjects, {}))
        object.destroy(1, &object.name);
}

void QelGLDelete(QelGLDestroy destroy, uint32_t name) {
    if (gLeftovers)
        gLeftovers->Add(destroy, name);
    else
        destroy(1, &name);
}

QelGLLateDeletion::QelGLLateDeletion(QelGLLeftovers& leftovers)
    : fBefore(std::exchange(gLeftovers, &leftovers)) {}

QelGLLateDeletion::~QelGLLateDeletion() { gLeftovers = fBefore; }
