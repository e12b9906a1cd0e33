// Triangles that show one texture: icons, texts, and the maps of a material in texture space.
#pragma once

#include <optional>

#include "gl/draw/GLTriangleCache.h"
#include "gl/raster/QelUVFragments.h"

class QelSimpleRasterizer;

// How a GLSL program draws the triangles. The program stays in use afterwards.
struct QelTexturedLook {
    struct Bump {
        uint32_t bumpTexture, normalTexture;
        bool usesNormalMap;
        float strength, stepU, stepV;
        QelSSEMatrix bumpMatrix, normalMatrix;
    };

    uint32_t program = kQelGLNoObject; // none: as fixed-function OpenGL has it
    uint32_t texture = kQelGLNoObject;
    QelVector3 baseColor = {0, 0, 0}; // shows where the texture is transparent
    bool asOpacity = false;           // the texture's alpha alone, times the base colour
    bool nearest = false;             // doesn't smooth
    bool mipmapped = false;
    std::optional<Bump> bump; // makes a normal map, in place of the rest
};

class GLTexturedTriangleCache : private GLTriangleCache {
public:
    // The directions in which u and v grow, for bump maps.
    struct Frame {
        QelVector3 tangent, binormal;
    };

    using GLTriangleCache::IsEmpty;
    using GLTriangleCache::VertexCount;

    void AddTriangle(const float4 (&positions)[3], const QelVector2 (&uv)[3],
                     const Frame (&frames)[3] = {});
    void AddQuad(const float4 (&positions)[4], const QelVector2 (&uv)[4]);

    void UploadStreams();
    void Clear();

    void Render(const QelTexturedLook& look) const;
    void Render(const QelSimpleRasterizer& rasterizer, const QelUVUnlitTexture& shading) const;
    void Render(const QelSimpleRasterizer& rasterizer, const QelUVNormalMap& shading) const;

private:
    template <int kValues, typename Shade>
    void Rasterize(const QelSimpleRasterizer& rasterizer, const Shade& shade) const;
    void SetStreams();

    std::vector<QelVector2> fTexCoords;
    std::vector<QelVector3> fTangents, fBinormals;
    QelGLVertexAttributeStreamState fTexCoordStream{QelStreamType::kTexCoord};
    QelGLVertexAttributeStreamState fTangentStream{QelStreamType::kTangent};
    QelGLVertexAttributeStreamState fBinormalStream{QelStreamType::kBinormal};
};
