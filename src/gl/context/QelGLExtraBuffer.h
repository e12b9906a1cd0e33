// One more picture to draw into, as large as the host's screen buffer. Reflections, hit tests and
// models of lights borrow it; only one of them has it at a time.
#pragma once

#include <memory>
#include <optional>

#include "gl/context/QelGLGuards.h"
#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"

class QelGLExtraBuffer {
public:
    // The right to use the buffer. What was drawn stays as long as the loan.
    class Loan {
    public:
        Loan(Loan&& other) noexcept : fBuffer(other.fBuffer) { other.fBuffer = nullptr; }
        ~Loan();
        Loan& operator=(Loan&&) = delete;

        const QelGLTexture2D& color() const { return *fBuffer->fColor; }
        const QelGLFramebuffer& framebuffer() const { return *fBuffer->fFramebuffer; }

    private:
        friend class QelGLExtraBuffer;
        explicit Loan(QelGLExtraBuffer* buffer) : fBuffer(buffer) {}

        QelGLExtraBuffer* fBuffer;
    };

    // None while it is borrowed already, or when the driver refuses. `depth` gives the size.
    std::optional<Loan> Borrow(const QelGLTexture2D& depth);

    void Release(); // what OpenGL holds of it

private:
    bool Prepare(const QelGLTexture2D& depth);

    std::unique_ptr<QelGLTexture2D> fColor;
    std::unique_ptr<QelGLFramebuffer> fFramebuffer;
    uint32_t fDepthID = 0; // of the depth texture that the framebuffer has
    bool fLent = false;
};

// While it lives, OpenGL draws into the borrowed buffer, all of it. Framebuffer, viewport and
// matrices are put back.
class QelGLExtraBufferTarget {
public:
    explicit QelGLExtraBufferTarget(const QelGLExtraBuffer::Loan& loan);

private:
    const QelGLFramebufferGuard fFramebuffer;
    const QelGLAttributeGuard fViewport;
    const QelGLMatrixGuard fMatrices;
};
