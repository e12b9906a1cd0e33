#include "gl/volume/QelTransferTexture.h"

#include <GL/glew.h>

#include <algorithm>
#include <array>
#include <vector>

#include "records/QelRenderSettings.h"

namespace {

// The last entry of a table isn't used.
constexpr int kEntries = kQelTransferTableSize - 1;

class Binding {
public:
    explicit Binding(const QelGLObject& texture) : fBefore(texture.currentBinding()) {
        glBindTexture(GL_TEXTURE_1D, texture.objectID());
    }
    ~Binding() { glBindTexture(GL_TEXTURE_1D, fBefore); }
    Binding(const Binding&) = delete;
    Binding& operator=(const Binding&) = delete;

private:
    const uint32_t fBefore;
};

} // namespace

QelTransferTexture::QelTransferTexture()
    : QelGLObject(
          {"Texture1D", GL_TEXTURE_1D, GL_TEXTURE_BINDING_1D, glGenTextures, glDeleteTextures}) {
    const Binding binding(*this);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_1D, filter, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_1D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexImage1D(GL_TEXTURE_1D, 0, GL_RGBA8, kEntries, 0, GL_RGBA, GL_UNSIGNED_SHORT, nullptr);
}

void QelTransferTexture::Update(const QelRenderSettings& settings) {
    std::vector<std::array<uint16_t, 4>> colors(kEntries);
    for (int entry = 0; entry < kEntries; ++entry) {
        // The tables go to half of what a texture holds. The program doubles the opacity itself.
        for (int channel = 0; channel < 3; ++channel)
            colors[size_t(entry)][size_t(channel)] =
                uint16_t(std::min(2 * settings.transferTables[channel][entry], 0xFFFF));
        colors[size_t(entry)][3] = settings.transferTables[3][entry];
    }
    const Binding binding(*this);
    glTexSubImage1D(GL_TEXTURE_1D, 0, 0, kEntries, GL_RGBA, GL_UNSIGNED_SHORT, colors.data());
}
