// Owns an OpenGL object by its name, and deletes it in the destructor.
#pragma once

#include "gl/context/objects/QelGLDelete.h"

// One for each kind of object.
struct QelGLObjectKind {
    const char* label;
    uint32_t target;       // where objects are bound
    uint32_t bindingQuery; // asks which one is
    void (*generate)(int count, uint32_t* names);
    QelGLDestroy destroy;
    bool isShared = true; // with other contexts of the host
};

class QelGLObject {
public:
    uint32_t objectID() const { return fObjectID; }
    uint32_t target() const { return fKind.target; }
    uint32_t currentBinding() const; // of this kind
    bool isBound() const { return currentBinding() == fObjectID; }

    QelGLObject(const QelGLObject&) = delete;
    QelGLObject& operator=(const QelGLObject&) = delete;

protected:
    // Throws InternalException when the driver has no name left.
    explicit QelGLObject(const QelGLObjectKind& kind);
    ~QelGLObject();

    // Makes an object that isn't shared again if another context is current now. Returns whether
    // it did.
    bool MoveToCurrentContext() const;

private:
    void Generate() const;
    void GiveUp() const;

    const QelGLObjectKind fKind;
    mutable QelGLFramebufferHome fHome; // of an object that isn't shared
    mutable uint32_t fObjectID = 0;
};
