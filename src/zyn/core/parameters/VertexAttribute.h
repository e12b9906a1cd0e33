#pragma once

#include <cstdint>

namespace ZYN {

// The vertex layout of a mesh: a set bit means that the stream of that attribute exists. Stream k
// has the attribute 1 << k.
enum VERTEX_ATTRIBUTE : uint32_t {
    VERTEX_POSITION = 1,
    VERTEX_NORMAL = 2,
    VERTEX_TANGENT = 4,
    VERTEX_BINORMAL = 8,
    VERTEX_COLOR0 = 16,
    VERTEX_COLOR1 = 32,
    VERTEX_TEXCOORD0 = 64,
    VERTEX_TEXCOORD1 = 128,
    VERTEX_TEXCOORD2 = 256,
    VERTEX_TEXCOORD3 = 512,
};
constexpr int kVertexStreams = 10;

// The same for the attributes of each triangle.
enum FACE_ATTRIBUTE : uint32_t {
    FACE_INDICES = 1, // three UINT
    FACE_SHADER = 2,  // one POINTER to an IShader, not counted
    FACE_ID = 4,      // one UINT: an id to render, or the kind of a mesh repair
    FACE_FLAGS = 8,   // one UINT of FACE_FLAG bits
};
constexpr int kFaceStreams = 4;

} // namespace ZYN
