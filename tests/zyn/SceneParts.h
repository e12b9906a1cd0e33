// What the tests of scenes are built from: small meshes that own their arrays, plain shaders, and
// lights without any code for lighting.
#pragma once

#include <utility>
#include <vector>

#include "zyn/geometry/EmissiveTriangles.h"
#include "zyn/geometry/TriangleMesh.h"
#include "zyn/instances/GeometryGroupInst.h"
#include "zyn/instances/GeometryInst.h"
#include "zyn/lighting/Light.h"
#include "zyn/lights/IMeshLight.h"
#include "zyn/ray/Shader.h"
#include "zyn/transformers/ConstTransformer.h"

// A mesh with its arrays, which end right behind their last element.
class OwnedMesh : public ZYN::TriangleMesh {
public:
    // The streams get pointers into the members, not into the parameters, which are empty after
    // the move and end with the call.
    OwnedMesh(std::vector<float> positions, std::vector<uint32_t> indices)
        : mPositions(std::move(positions)), mIndices(std::move(indices)) {
        // Three floats make a vertex and three indices a triangle, so 12 floats and 6 indices give
        // 4 vertices and 2 triangles. Numbers left over are dropped by the division.
        setCounts(mPositions.size() / 3, mIndices.size() / 3);
        setVertexStream(ZYN::VERTEX_POSITION, 3, ZYN::FLOAT, mPositions.data());
        setFaceStream(ZYN::FACE_INDICES, 3, ZYN::UINT, mIndices.data());
    }

    // Resizing either vector can move its storage away from the address that the streams were
    // given, which then have to be set again.
    std::vector<float> mPositions;
    std::vector<uint32_t> mIndices;
};

// The unit square at z = 0, facing up, in cells * cells * 2 triangles.
inline ZYN::Ref<OwnedMesh> MakeSquare(uint32_t cells = 1) {
    std::vector<float> positions;
    std::vector<uint32_t> indices;
    // Both loops include the upper limit, since a row of cells has one vertex more than it has
    // cells. That needs at least one cell: with 0 the position would be 0 / 0.
    for (uint32_t y = 0; y <= cells; ++y)
        for (uint32_t x = 0; x <= cells; ++x) {
            positions.insert(positions.end(), {float(x) / cells, float(y) / cells, 0});
            // The last vertex of a row and those of the last row close cells but start none.
            if (x == cells || y == cells) continue;
            // With 2 cells, x = 1 and y = 0 this gives a = 1, b = 2, c = 4 and d = 5. Seen from
            // above, a, b, d and a, d, c both run against the clock, which makes the square face
            // up. The vertices c and d are appended in a later round.
            const uint32_t a = y * (cells + 1) + x, b = a + 1, c = a + cells + 1, d = c + 1;
            indices.insert(indices.end(), {a, b, d, a, d, c});
        }
    return new OwnedMesh(positions, indices);
}

class PlainShader : public ZYN::Shader {
public:
    explicit PlainShader(bool emissive = false) : mbEmissive(emissive) {}

    // Returns a value-initialized color without looking at the hit.
    ZYN::ShadedColor shade(const ZYN::Ray&, const ZYN::HitAttributes&,
                           ZYN::RenderContext&) const override {
        return {};
    }
    uint32_t getRequiredAttributes() const override { return 0; }
    bool isEmissive() const override { return mbEmissive; }

    // Takes a new change stamp along with the flag, so that a comparison of stamps shows the
    // change.
    void setEmissive(bool emissive) {
        mbEmissive = emissive;
        mnSwitchStamp = ZYN::NextChangeStamp();
    }

private:
    bool mbEmissive;
};

// The setters drop their value and the getters return constants, which leaves a derived class to
// supply just what its test looks at.
class PlainLight : public virtual ZYN::IMeshLight, public ZYN::BaseLight {
    ZYN_ASSET_TYPE(PlainLight, ZYN::Light)

public:
    int32_t getLightKind() const override { return ZYN::LIGHT_MESH; }
    void setColor(float, float, float) override {}
    void setCastsShadows(bool) override {}
    void setTransparentShadows(bool) override {}
    bool getCastsShadows() const override { return false; }
    bool getTransparentShadows() const override { return false; }
    void setRadius(float) override {}
    float getRadius() const override { return 0; }
    void setSamples(int32_t) override {}
    int32_t getSamples() const override { return 1; }
};

// Remembers the triangles that a scene hands to its mesh light.
class RecordingMeshLight : public PlainLight, public ZYN::EmissiveTriangles {
public:
    struct Emitter {
        uint32_t mnFace;
        ZYN::float4 mVertex;
        const ZYN::Shader* mpShader;
    };

    // Keeps the first corner alone, which is enough to tell where a triangle was put. The result
    // is the index of the new entry, 0 for the first one after a clear. The shader is read through
    // preShader, so that must not be null.
    int32_t addTriangle(uint32_t face, const ZYN::float4* p0, const ZYN::float4*,
                        const ZYN::float4*, const ZYN::PreShader* preShader) override {
        mEmitters.push_back({face, *p0, preShader->mpShader});
        return static_cast<int32_t>(mEmitters.size()) - 1;
    }
    void clear() override { mEmitters.clear(); }
    // The raised count becomes the result, so a call reports a rebuild whether or not anything has
    // changed.
    bool rebuildIfDirty() override { return ++mnBuilds; }
    void setSceneBounds(const ZYN::BBox& bounds) override { mSceneBounds = bounds; }

    std::vector<Emitter> mEmitters;
    int mnBuilds = 0;
    ZYN::BBox mSceneBounds;
};

inline ZYN::Ref<ZYN::GeometryInst> Place(const ZYN::Ref<ZYN::IGeometry>& geometry,
                                         const ZYN::Ref<ZYN::IShader>& shader) {
    const ZYN::Ref<ZYN::GeometryInst> instance(new ZYN::GeometryInst);
    instance->setGeometry(geometry);
    instance->setShader(shader);
    return instance;
}

inline ZYN::Ref<ZYN::ConstTransformer> MoveBy(float x, float y, float z) {
    const ZYN::Ref<ZYN::ConstTransformer> transformer(new ZYN::ConstTransformer);
    transformer->translate(x, y, z);
    return transformer;
}
