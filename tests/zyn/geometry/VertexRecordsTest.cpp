#include "zyn/geometry/VertexRecords.h"

#include <gtest/gtest.h>

#include <vector>

#include "../CountingAllocator.h"
#include "../ExpectNear.h"
#include "zyn/core/objects/Ref.h"
#include "zyn/geometry/TriangleMesh.h"

namespace {

using namespace ZYN;

TEST(VertexRecords, PositionsAndDirectionsMoveToTheWorld) {
    const float position[] = {1, 2, 3}, normal[] = {1, 1, 0};
    const Ref<TriangleMesh> mesh(new TriangleMesh);
    mesh->setCounts(1, 1);
    mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, position);
    mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, normal);

    const struct {
        const char* name;
        Matrix4 matrix;
        float4 position, normal;
    } cases[] = {
        {"none", Matrix4::identity(), {1, 2, 3, 1}, {1, 1, 0, 0}},
        {"moved",
         {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {5, 6, 7, 1}}},
         {6, 8, 10, 1},
         {1, 1, 0, 0}},
        {"twice as large",
         {{{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 0}, {0, 0, 0, 1}}},
         {2, 4, 6, 1},
         {0.5f, 0.5f, 0, 0}},
        {"stretched and turned",
         {{{0, 4, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}},
         {-2, 4, 3, 1},
         {-1, 0.25f, 0, 0}},
        {"flattened along x",
         {{{0, 0, 0, 0}, {0, 3, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}},
         {0, 6, 3, 1},
         {3, 0, 0, 0}},
        {"projective",
         {{{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}},
         {1, 2, 3, 2},
         {1, 1, 0, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VertexRecords records;
        ASSERT_TRUE(records.build(*mesh, c.matrix));
        ExpectNear(*records.getVertex(0), c.position);
        ExpectNear(records.get(1, 0), c.normal);
    }
}

// Each kind of element, in a client array that ends right behind the last one.
TEST(VertexRecords, StreamsAreReadAsDescribed) {
    const std::vector<float> floats = {0.1f, 0.2f, 0.3f, 0.4f};
    const std::vector<uint8_t> bytes = {255, 0, 51, 102};
    const float4 absent(0, 0, 0, 1);
    for (const DATA_TYPE type : {FLOAT, UCHAR}) {
        for (uint32_t components = 1; components <= 4; ++components) {
            SCOPED_TRACE(testing::Message() << "type " << type << ", " << components);
            const std::vector<float> f(floats.begin(), floats.begin() + components);
            const std::vector<uint8_t> b(bytes.begin(), bytes.begin() + components);
            const void* data = type == FLOAT ? static_cast<const void*>(f.data()) : b.data();
            const Ref<TriangleMesh> mesh(new TriangleMesh);
            mesh->setCounts(1, 1);
            mesh->setVertexStream(VERTEX_POSITION, components, type, data);
            mesh->setVertexStream(VERTEX_TEXCOORD2, components, type, data);

            float4 expected = absent;
            for (uint32_t i = 0; i < components; ++i)
                expected[i] = type == FLOAT ? floats[i] : bytes[i] / 255.0f;
            VertexRecords records;
            ASSERT_TRUE(records.build(*mesh, Matrix4::identity()));
            EXPECT_TRUE(records.has(8));
            EXPECT_FALSE(records.has(1));
            ExpectNear(records.get(8, 0), expected);
            expected.w = 1;
            ExpectNear(*records.getVertex(0), expected);
        }
    }
}

TEST(VertexRecords, ClientArraysMayBeInterleavedAndBackwards) {
    constexpr int kCount = 10000; // more than one thread converts
    struct Vertex {
        float position[3], texCoord[2];
        uint8_t color[3];
    };
    std::vector<Vertex> vertices(kCount);
    for (int i = 0; i < kCount; ++i)
        vertices[i] = {{float(i), 1, 2}, {float(-i), 0.5f}, {255, 0, uint8_t(i % 256)}};
    const Ref<TriangleMesh> mesh(new TriangleMesh);
    mesh->setCounts(kCount, 1);
    mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, vertices[0].position, sizeof(Vertex));
    mesh->setVertexStream(VERTEX_COLOR0, 3, UCHAR, vertices[0].color, sizeof(Vertex));
    mesh->setVertexStream(VERTEX_TEXCOORD0, 2, FLOAT, vertices.back().texCoord,
                          -int(sizeof(Vertex)));
    VertexRecords records;
    ASSERT_TRUE(records.build(*mesh, Matrix4::identity()));
    for (int i = 0; i < kCount; ++i) {
        ExpectNear(*records.getVertex(i), {float(i), 1, 2, 1});
        ExpectNear(records.get(4, i), {1, 0, i % 256 / 255.0f, 1});
        ExpectNear(records.get(6, i), {float(i - kCount + 1), 0.5f, 0, 1});
    }
}

TEST(VertexRecords, NothingToReadGivesNoRecords) {
    CountingAllocator allocator;
    {
        const float data[9] = {};
        const Ref<TriangleMesh> mesh(new TriangleMesh);
        VertexRecords records;
        mesh->setCounts(3, 1);
        mesh->setVertexStream(VERTEX_NORMAL, 3, FLOAT, data);
        EXPECT_FALSE(records.build(*mesh, Matrix4::identity())) << "no positions";

        mesh->setVertexStream(VERTEX_POSITION, 3, FLOAT, data);
        EXPECT_TRUE(records.build(*mesh, Matrix4::identity()));
        const uint32_t good[] = {0, 1, 2}, bad[] = {0, 2, 9999};
        EXPECT_TRUE(records.hasVerticesOf(good));
        EXPECT_FALSE(records.hasVerticesOf(bad));
        EXPECT_FALSE(records.hasVerticesOf(nullptr));

        allocator.mnRefuseAfter = 0;
        EXPECT_FALSE(records.build(*mesh, Matrix4::identity())) << "no memory";
        EXPECT_FALSE(records.hasVerticesOf(good));
        mesh->setCounts(-3, 1);
        EXPECT_FALSE(records.build(*mesh, Matrix4::identity())) << "no vertices";
    }
    EXPECT_TRUE(allocator.mBlocks.empty());
}

} // namespace
