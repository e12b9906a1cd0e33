// Owns an OpenGL object by its name, and deletes it in the destructor.
#pragma once

#include <cstdint>

// One for each kind of object.
struct QelGLObjectKind {
    const char* label;
    uint32_t target;       // where objects are bound
    uint32_t bindingQuery; // asks which one is
    void (*generate)(int count, uint32_t* names);
    void (*destroy)(int count, const uint32_t* names);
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

private:
    const QelGLObjectKind fKind;
    uint32_t fObjectID = 0;
};
