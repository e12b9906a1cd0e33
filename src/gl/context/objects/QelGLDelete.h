// How the engine gives up what it has made with OpenGL. The name of an object only means something
// in the context where it was made, and in those that share their objects with it. In another one,
// the host may have an object of its own by that name.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

using QelGLDestroy = void (*)(int count, const uint32_t* names); // such as glDeleteTextures

// Objects that were given up while their context wasn't current.
class QelGLLeftovers {
public:
    void Add(QelGLDestroy destroy, uint32_t name) { fObjects.push_back({destroy, name}); }
    void Delete(); // with their context current

private:
    struct Object {
        QelGLDestroy destroy;
        uint32_t name;
    };
    std::vector<Object> fObjects;
};

// Deletes the object at once, or leaves it over while there is a QelGLLateDeletion.
void QelGLDelete(QelGLDestroy destroy, uint32_t name);

// While it lives, whatever the engine gives up is left over.
class QelGLLateDeletion {
public:
    explicit QelGLLateDeletion(QelGLLeftovers& leftovers);
    ~QelGLLateDeletion();
    QelGLLateDeletion(const QelGLLateDeletion&) = delete;
    QelGLLateDeletion& operator=(const QelGLLateDeletion&) = delete;

private:
    QelGLLeftovers* const fBefore;
};

// Framebuffers and vertex arrays aren't shared: each belongs to one context, which has leftovers of
// its own. This is the context that the engine is drawing in, null between two calls of the host.
using QelGLFramebufferHome = std::shared_ptr<QelGLLeftovers>;
extern QelGLFramebufferHome gQelGLFramebufferHome;
