#include "gl/draw/GLTexturedTriangleCache.h"

#include <GL/glew.h>

#include <array>

#include "gl/context/objects/QelGLUploads.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/raster/QelSimpleRasterizer.h"
#include "math/QelVector.h"

namespace {

// A program may lack any of these: its compiler drops what it doesn't read.
GLint Find(uint32_t program, const char* name) { return glGetUniformLocation(program, name); }

void SetUniforms(const QelTexturedLook& look) {
    glUseProgram(look.program);
    if (!look.bump) {
        const QelVector3& base = look.baseColor;
        glUniform4f(Find(look.program, "iBaseColor"), base.x, base.y, base.z, 1);
        glUniform4f(Find(look.program, "iBlendMode"), 0, look.asOpacity ? 1.0f : 0.0f, 0, 0);
        return;
    }
    const QelTexturedLook::Bump& bump = *look.bump;
    glUniform1i(Find(look.program, "bumpMap"), 0);
    glUniform1i(Find(look.program, "normalMap"), 1);
    glUniform4f(Find(look.program, "bumpFloats"), bump.usesNormalMap ? 1.0f : 0.0f, bump.strength,
                bump.stepU, bump.stepV);
    glUniformMatrix4fv(Find(look.program, "bump_gradient_texture_matrix"), 1, GL_FALSE,
                       bump.bumpMatrix.Data());
    glUniformMatrix4fv(Find(look.program, "normal_map_texture_matrix"), 1, GL_FALSE,
                       bump.normalMatrix.Data());
}

void BindTexture(int unit, uint32_t texture, GLint minFilter, GLint magFilter) {
    glActiveTexture(GL_TEXTURE0 + GLenum(unit));
    QelGLBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, minFilter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, magFilter);
}

void BindTextures(const QelTexturedLook& look) {
    const GLint filter = look.nearest ? GL_NEAREST : GL_LINEAR;
    if (look.bump) {
        BindTexture(1, look.bump->normalTexture, GL_LINEAR, GL_LINEAR);
        BindTexture(0, look.bump->bumpTexture, filter, filter);
    } else {
        BindTexture(0, look.texture, look.mipmapped ? GL_LINEAR_MIPMAP_LINEAR : filter, filter);
    }
    glEnable(GL_TEXTURE_2D);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
}

// Other users of these textures expect smooth filtering.
void UnbindTextures(const QelTexturedLook& look) {
    for (const GLenum unit : {GL_TEXTURE1, GL_TEXTURE0}) {
        glActiveTexture(unit);
        if (look.nearest && unit == GL_TEXTURE0)
            for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
                glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
        glBindTexture(GL_TEXTURE_2D, 0);
    }
}

} // namespace

void GLTexturedTriangleCache::AddTriangle(const float4 (&positions)[3], const QelVector2 (&uv)[3],
                                          const Frame (&frames)[3]) {
    GLTriangleCache::AddTriangle(positions[0], positions[1], positions[2], float4(1.0f));
    for (int corner = 0; corner < 3; ++corner) {
        fTexCoords.push_back(uv[corner]);
        fTangents.push_back(frames[corner].tangent);
        fBinormals.push_back(frames[corner].binormal);
    }
    SetStreams();
}

void GLTexturedTriangleCache::AddQuad(const float4 (&positions)[4], const QelVector2 (&uv)[4]) {
    AddTriangle({positions[0], positions[1], positions[2]}, {uv[0], uv[1], uv[2]});
    AddTriangle({positions[0], positions[2], positions[3]}, {uv[0], uv[2], uv[3]});
}

void GLTexturedTriangleCache::SetStreams() {
    fTexCoordStream.Set(fTexCoords.data(), fTexCoords.size());
    fTangentStream.Set(fTangents.data(), fTangents.size());
    fBinormalStream.Set(fBinormals.data(), fBinormals.size());
}

void GLTexturedTriangleCache::UploadStreams() {
    GLTriangleCache::UploadStreams();
    fTexCoordStream.UploadToGPU();
    fTangentStream.UploadToGPU();
    fBinormalStream.UploadToGPU();
}

void GLTexturedTriangleCache::Clear() {
    GLTriangleCache::Clear();
    fTexCoords.clear();
    fTangents.clear();
    fBinormals.clear();
    SetStreams();
    fTexCoordStream.ReleaseGPUBuffer();
    fTangentStream.ReleaseGPUBuffer();
    fBinormalStream.ReleaseGPUBuffer();
}

void GLTexturedTriangleCache::Render(const QelTexturedLook& look) const {
    if (IsEmpty()) return;
    if (look.program != kQelGLNoObject) SetUniforms(look);
    BindTextures(look);
    const QelGLVertexAttributeStreamState* const streams[] = {&fTexCoordStream, &fTangentStream,
                                                              &fBinormalStream};
    for (const auto* stream : streams)
        stream->Bind();
    GLTriangleCache::Render(false);
    for (const auto* stream : streams)
        stream->Unbind();
    UnbindTextures(look);
    QelGLErrorCheckpoint();
}

template <int kValues, typename Shade>
void GLTexturedTriangleCache::Rasterize(const QelSimpleRasterizer& rasterizer,
                                        const Shade& shade) const {
    for (size_t i = 0; i + 2 < VertexCount(); i += 3) {
        std::array<QelRasterVertex<kValues>, 3> corners;
        for (size_t c = 0; c < 3; ++c) {
            const size_t v = i + c;
            corners[c] = {fPositions[v].x, fPositions[v].y, {}};
            corners[c].values[0] = float4(fTexCoords[v].x, fTexCoords[v].y, 1, 0);
            if constexpr (kValues == 3) {
                corners[c].values[1] = ToDirection(fTangents[v]);
                corners[c].values[2] = ToDirection(fBinormals[v]);
            }
        }
        rasterizer.Draw(std::span<const QelRasterVertex<kValues>>(corners),
                        [&shade](const std::array<float4, kValues>& values, uint8_t* out) {
                            *reinterpret_cast<uint32_t*>(out) = shade(values);
                        });
    }
}

void GLTexturedTriangleCache::Render(const QelSimpleRasterizer& rasterizer,
                                     const QelUVUnlitTexture& shading) const {
    Rasterize<1>(rasterizer,
                 [&](const std::array<float4, 1>& values) { return shading.Shade(values[0]); });
}

void GLTexturedTriangleCache::Render(const QelSimpleRasterizer& rasterizer,
                                     const QelUVNormalMap& shading) const {
    Rasterize<3>(rasterizer, [&](const std::array<float4, 3>& values) {
        return shading.Shade(values[0], values[1], values[2]);
    });
}
