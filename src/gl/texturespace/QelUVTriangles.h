// The faces of the scene, spread out over the unit square by their texture coordinates. They are
// kept from frame to frame while the host says that nothing has changed.
#pragma once

#include <map>
#include <vector>

#include "gl/draw/GLFlatTriangleCache.h"
#include "gl/draw/GLTexturedTriangleCache.h"

class QelFaceFilter;
struct QelDrawItem;
struct QelSceneInput;

class QelUVTriangles {
public:
    // Before each frame. Returns whether the triangles are new.
    bool Refresh(const QelSceneInput& scene);

    // In the colours of their numbers. While there are any, they are the picture.
    const GLFlatTriangleCache& Faces() const { return fFaces; }

    // At their new coordinates, with the old ones to read the map by. One cache for each material.
    using ByMaterial = std::map<int32_t, GLTexturedTriangleCache>;
    const ByMaterial& MovedFaces() const { return fMovedFaces; }

    void Upload(); // to the graphics card, where a context is current

private:
    // What the triangles were made for.
    struct Wish {
        double stamp = 0; // the host's; 0 and below: nothing is to be kept
        int32_t slot = -1;
        bool moves = false, makesNormals = false;
        int32_t materialFilter = -1;
        std::vector<uint32_t> faces = {}; // that the host lists; none: all
        bool operator==(const Wish&) const = default;
    };

    void Clear();
    void Report(const QelSceneInput& scene) const; // to the log
    void AddMesh(const QelSceneInput& scene, const QelFaceFilter& filter, const QelDrawItem& item);
    void AddFace(const QelSceneInput& scene, const QelDrawItem& item, int face);
    void AddMovedFace(const QelSceneInput& scene, const QelDrawItem& item, int face);

    GLFlatTriangleCache fFaces;
    ByMaterial fMovedFaces;
    Wish fMadeFor;
};
