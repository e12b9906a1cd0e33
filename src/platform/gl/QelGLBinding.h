// Which OpenGL context a thread draws with, and into which surface.
#pragma once

struct QelGLBinding {
    void* display = nullptr;
    void* context = nullptr;
    void* drawSurface = nullptr;
    void* readSurface = nullptr;
    bool isGLX = false; // whose handles they are: those of GLX, or of EGL

    bool operator==(const QelGLBinding&) const = default;
    explicit operator bool() const { return context != nullptr; }
};

// While it lives, the calling thread makes contexts of OpenGL. The host's may be of OpenGL ES, also
// those that it makes afterwards.
class QelGLRequests {
public:
    QelGLRequests();
    ~QelGLRequests();
    QelGLRequests(const QelGLRequests&) = delete;
    QelGLRequests& operator=(const QelGLRequests&) = delete;

private:
    const unsigned fBefore;
};

// The calling thread's binding; false if it has none. Two bindings are equal until another one is
// made current.
QelGLBinding QelGLGetCurrentBinding();
// Whether the binding's context is the thread's. Takes a quarter of the time.
bool QelGLIsCurrent(const QelGLBinding& binding);

// False if the binding is gone. An empty one leaves the thread without a context.
bool QelGLMakeCurrent(const QelGLBinding& binding);

// For the host's binding: if the surface is gone, the context has none. If that is gone too, the
// thread has no context, and the result is false.
bool QelGLGiveBack(const QelGLBinding& host);
