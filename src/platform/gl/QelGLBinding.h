// Which OpenGL context a thread draws with, and into which surface.
#pragma once

struct QelGLBinding {
    void* display = nullptr;
    void* context = nullptr;
    void* drawSurface = nullptr;
    void* readSurface = nullptr;

    bool operator==(const QelGLBinding&) const = default;
    explicit operator bool() const { return context != nullptr; }
};

// The calling thread's; false without one. Equal as long as nobody makes another one current.
QelGLBinding QelGLGetCurrentBinding();

// False when the binding is gone. An empty one leaves the thread without a context.
bool QelGLMakeCurrent(const QelGLBinding& binding);
