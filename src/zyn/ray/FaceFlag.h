#pragma once

#include <cstdint>

namespace ZYN {

// How rays treat a face: the bits of a mesh's face-flag stream, and of Primitive::mFlags as they
// were when the scene was built. Clients may change FACE_RECEIVES_SHADOWS and FACE_NOT_RENDERED in
// place between renders: only what has met a face reads them.
enum FACE_FLAG : uint32_t {
    FACE_CASTS_SHADOWS = 0x01,    // shadow rays meet the face
    FACE_RECEIVES_SHADOWS = 0x02, // lights ask for shadows on it
    FACE_SHADOW_CATCHER = 0x04,   // invisible but for the shadows on it
    FACE_HIDDEN = 0x08,           // only rays that look for shadows or for light meet the face
    FACE_NOT_RENDERED = 0x20,     // hides what is behind it, and shows the background instead
    // On all faces of the plane below the models, together with FACE_HIDDEN: rays meet it where no
    // other surface lies in the same place, and a clipper leaves it whole.
    FACE_GROUND = 0x40,
    FACE_ABSENT = 0x80, // no ray meets the face, and it gives no light
    // Not from the stream, which has a byte for each face, but from the shader: Shader::isOneSided.
    FACE_ONE_SIDED = 0x100,
};

// The flags of faces in a mesh without a flag stream.
constexpr uint32_t kDefaultFaceFlags = FACE_CASTS_SHADOWS | FACE_RECEIVES_SHADOWS;

} // namespace ZYN
