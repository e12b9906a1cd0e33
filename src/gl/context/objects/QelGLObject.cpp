#include "gl/context/objects/QelGLObject.h"

#include <GL/gl.h>

#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"

QelGLObject::QelGLObject(const QelGLObjectKind& kind) : fKind(kind) { Generate(); }

QelGLObject::~QelGLObject() { GiveUp(); }

void QelGLObject::Generate() const {
    if (!fKind.isShared) fHome = gQelGLFramebufferHome;
    fKind.generate(1, &fObjectID);
    QelGLRequire(fObjectID != 0, "fObjectID != 0");
}

void QelGLObject::GiveUp() const {
    QelLogPrint("Deleting %s # %d...", fKind.label, static_cast<int>(fObjectID));
    if (fHome && fHome != gQelGLFramebufferHome)
        fHome->Add(fKind.destroy, fObjectID);
    else
        QelGLDelete(fKind.destroy, fObjectID);
    QelLogPrint("OK\n");
}

bool QelGLObject::MoveToCurrentContext() const {
    if (!fHome || !gQelGLFramebufferHome || fHome == gQelGLFramebufferHome) return false;
    GiveUp();
    Generate();
    return true;
}

uint32_t QelGLObject::currentBinding() const {
    GLint name = 0;
    glGetIntegerv(fKind.bindingQuery, &name);
    return static_cast<uint32_t>(name);
}
