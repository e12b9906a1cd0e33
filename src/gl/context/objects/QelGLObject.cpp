#include "gl/context/objects/QelGLObject.h"

#include <GL/gl.h>

#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"

QelGLObject::QelGLObject(const QelGLObjectKind& kind) : fKind(kind) {
    fKind.generate(1, &fObjectID);
    QelGLRequire(fObjectID != 0, "fObjectID != 0");
}

QelGLObject::~QelGLObject() {
    QelLogPrint("Deleting %s # %d...", fKind.label, static_cast<int>(fObjectID));
    fKind.destroy(1, &fObjectID);
    QelLogPrint("OK\n");
}

uint32_t QelGLObject::currentBinding() const {
    GLint name = 0;
    glGetIntegerv(fKind.bindingQuery, &name);
    return static_cast<uint32_t>(name);
}
