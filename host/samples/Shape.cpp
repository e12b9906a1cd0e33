/*
 * Makes triangle meshes in two ways. Ball, floor, box and knot are formulas that give a point for
 * u and v; MakeSurface samples them on a grid and AddFrame derives the directions from the same
 * formula. LoadShape instead copies the meshes of a file, joins them with Append and brings them
 * to the wanted size; such shapes have no tangents, binormals or texture coordinates.
 */
#include "host/samples/Shape.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "host/models/ObjModel.h"
#include "math/QelVector.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/contents/QelSceneBounds.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

// The directions of a surface, from points a little beside the one asked for.
void AddFrame(const Surface& surface, float u, float v, Shape* shape) {
    constexpr float kStep = 1e-3f;
    u = std::clamp(u, kStep, 1 - kStep); // a ball has no directions at its very poles
    v = std::clamp(v, kStep, 1 - kStep);
    // Differences across two steps; their length doesn't matter, as they are normalized. Since u
    // is clamped, a closed surface gets slightly different normals on both sides of its seam: on
    // the ball's equator 0.002 of a turn, about 0.7 degrees.
    const QelVector3 tangent = surface(u + kStep, v) - surface(u - kStep, v);
    const QelVector3 binormal = surface(u, v + kStep) - surface(u, v - kStep);
    shape->tangents.push_back(Normalized(tangent));
    shape->binormals.push_back(Normalized(binormal));
    shape->normals.push_back(Normalized(Cross(tangent, binormal)));
}

void Append(const Shape& part, Shape* shape) {
    // Must be read before the positions are appended. The second face of a box has first = 4, so
    // its corner 0 becomes 4. The other arrays stay in step with the positions only if the parts
    // carry the same attributes.
    const uint32_t first = uint32_t(shape->positions.size());
    const auto append = [](const auto& from, auto* to) {
        to->insert(to->end(), from.begin(), from.end());
    };
    append(part.positions, &shape->positions);
    append(part.normals, &shape->normals);
    append(part.tangents, &shape->tangents);
    append(part.binormals, &shape->binormals);
    append(part.texCoords, &shape->texCoords);
    for (const uint32_t corner : part.triangles)
        shape->triangles.push_back(first + corner);
}

Shape CopyMesh(const QelMesh& mesh) {
    Shape shape;
    const auto copy = [](const auto* from, int count, auto* to) {
        // A missing array stays empty, and Studio::MakeModel then leaves that stream out. Copying
        // lets the shape outlive the model.
        if (from) to->assign(from, from + count);
    };
    copy(mesh.vertex, mesh.vertices, &shape.positions);
    copy(mesh.normal, mesh.normals, &shape.normals);
    copy(mesh.triangle, 3 * mesh.triangles, &shape.triangles);
    return shape;
}

} // namespace

// Makes (across + 1) * (up + 1) vertices; both counts must be at least 1, as they are divisors. A
// closed surface has its seam vertices twice, once with u = 0 and once with u = 1.
Shape MakeSurface(const Surface& surface, int across, int up) {
    Shape shape;
    for (int row = 0; row <= up; row++) {
        for (int column = 0; column <= across; column++) {
            const float u = float(column) / across, v = float(row) / up;
            shape.positions.push_back(surface(u, v));
            shape.texCoords.push_back({u, v});
            AddFrame(surface, u, v, &shape);
            // The last row and column only close the cells before them.
            if (row == up || column == across) continue;
            // Counterclockwise from the lower left: a, b, c, d. A single cell has a = 0, b = 1, c
            // = 3, d = 2 and gives the triangles 0 1 3 and 0 3 2.
            const uint32_t a = row * (across + 1) + column, b = a + 1;
            const uint32_t d = a + across + 1, c = d + 1;
            shape.triangles.insert(shape.triangles.end(), {a, b, c, a, c, d});
        }
    }
    return shape;
}

Shape MakeBall(float radius) {
    const auto surface = [radius](float u, float v) {
        // u = 0 looks along +z and goes on towards +x, while v climbs from the south pole to the
        // north pole, which turns the front outwards.
        const float around = 2 * kPi * u, height = kPi * (v - 0.5f);
        return QelVector3{radius * std::cos(height) * std::sin(around), radius * std::sin(height),
                          radius * std::cos(height) * std::cos(around)};
    };
    return MakeSurface(surface, 128, 64);
}

Shape MakeFloor(float size) {
    return MakeSurface(
        [size](float u, float v) {
            // v runs towards -z, so that the front looks up.
            return QelVector3{size * (u - 0.5f), 0, size * (0.5f - v)};
        },
        1, 1);
}

Shape MakeBox(const QelVector3& size) {
    Shape box;
    for (int axis = 0; axis < 3; axis++) {
        for (const float side : {-0.5f, 0.5f}) {
            const auto surface = [&](float u, float v) {
                QelVector3 p;
                p[axis] = side;
                // The next two axes, taken in turn, have a cross product along this axis. On the
                // negative side u is reversed, which makes that face look outwards too. Faces
                // share no vertices, so the edges stay sharp.
                p[(axis + 1) % 3] = side < 0 ? 0.5f - u : u - 0.5f;
                p[(axis + 2) % 3] = v - 0.5f;
                return QelVector3{p.x * size.x, (p.y + 0.5f) * size.y, p.z * size.z};
            };
            Append(MakeSurface(surface, 1, 1), &box);
        }
    }
    return box;
}

Shape MakeKnot(float size) {
    const auto centre = [](float u) {
        const float t = 2 * kPi * u;
        return QelVector3{std::sin(t) + 2 * std::sin(2 * t), std::cos(t) - 2 * std::cos(2 * t),
                          -std::sin(3 * t)};
    };
    const auto surface = [&](float u, float v) {
        constexpr float kStep = 1e-3f, kThickness = 0.42f;
        const QelVector3 along = Normalized(centre(u + kStep) - centre(u - kStep));
        // Needs a curve that never runs along z. This one doesn't: its speed within the xy plane
        // is the root of 17 + 8 cos(3t), so at least 3.
        const QelVector3 side = Normalized(Cross(along, {0, 0, 1}));
        const QelVector3 up = Cross(side, along);
        const float angle = 2 * kPi * v;
        const QelVector3 rim = std::cos(angle) * side + std::sin(angle) * up;
        // The centre line reaches 3 from the z axis at most, so dividing by 6 makes it `size`
        // wide. The tube adds 0.07 * size on each side.
        return size / 6 * (centre(u) + kThickness * rim);
    };
    return MakeSurface(surface, 512, 48);
}

Shape LoadShape(const std::string& path, float size) {
    const ScenePtr model = LoadObjModel(path);
    PrepareModel(model.get(), false);
    QelSceneComputeBoundingBox(model.get());
    const QelBoundingBox9& box = model->globalBoundingBox;
    const QelVector3 sides = Extent(box);
    const float extent = std::max({sides.x, sides.y, sides.z});
    // Written as a negation so that a NaN is refused as well, and the division below never sees 0.
    if (!(extent > 0)) throw std::runtime_error(path + " has no extent");

    Shape shape;
    for (const QelMesh* mesh = model->meshList; mesh; mesh = mesh->next)
        Append(CopyMesh(*mesh), &shape);
    // The longest side decides: a model of 2 x 4 x 1 and a size of 3 give the scale 0.75 and 1.5 x
    // 3 x 0.75. Normals stay right, as all axes are scaled alike.
    const float scale = size / extent;
    for (QelVector3& p : shape.positions)
        p = scale * (p - QelVector3{box.xCentre, box.yMin, box.zCentre});
    return shape;
}
