/*
 * Builds the handles as triangle meshes and links them into the records that the engine reads. A
 * shape is a function from the unit square to points in space; Along turns it to another axis, and
 * Mesh::Add samples it on a grid with normals and texture places. AddMesh lets the mesh's record,
 * faces and node point into the mesh's own vectors and hangs it behind the one before, so those
 * vectors mustn't grow afterwards. The Build functions choose shapes, names and colours, and also
 * set the scene's bounding box, which AddMesh leaves alone.
 */
#include "host/controls/WidgetModels.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr float kTurn = 6.2831855f;
// Where the arrows end, and half the width of the axis model's box.
constexpr float kReach = 256;

using Surface = WidgetModel::Surface;

QelVector3 Minus(const QelVector3& a, const QelVector3& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

QelVector3 UnitCross(const QelVector3& a, const QelVector3& b) {
    const QelVector3 n = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
    const float length = std::sqrt(n.x * n.x + n.y * n.y + n.z * n.z);
    // Parallel or vanishing inputs give the zero vector instead of a division by zero.
    return length > 0 ? QelVector3{n.x / length, n.y / length, n.z / length} : n;
}

// Each axis has three floats in a row: lowest, highest and middle. The box must start inverted, so
// that the first point sets both ends.
void Grow(QelBoundingBox9* box, const QelVector3& p) {
    float* const axes[3] = {&box->xMin, &box->yMin, &box->zMin};
    for (int i = 0; i < 3; ++i) {
        axes[i][0] = std::min(axes[i][0], p[i]);
        axes[i][1] = std::max(axes[i][1], p[i]);
        axes[i][2] = (axes[i][0] + axes[i][1]) / 2;
    }
}

// ---- Shapes along the x axis

// Round the axis: `radius` and `x` at the two ends.
Surface Cone(float x0, float radius0, float x1, float radius1) {
    // Copies its numbers, since the function outlives this call. Equal x at both ends gives a flat
    // disc: Cone(200, 0, 200, 18) closes the base of an arrowhead.
    return [=](float u, float v) {
        const float radius = radius0 + v * (radius1 - radius0), angle = u * kTurn;
        return QelVector3{x0 + v * (x1 - x0), radius * std::cos(angle), radius * std::sin(angle)};
    };
}

// Part of a ring in the xy plane, about the x axis; it gets thin at its ends.
Surface Arc(float distance, float halfAngle, float thickness) {
    return [=](float u, float v) {
        // u runs backwards so that the direction of u crossed with that of v, as Mesh::Add takes
        // it, points out of the ring. Ball does the same.
        const float along = (2 * v - 1) * halfAngle, angle = -u * kTurn;
        const float end = 2 * v - 1;
        // Full thickness in the middle, still 0.97 of it halfway to an end, and 0 at the ends.
        // Rounding could push the difference below zero, and the root would then be no number.
        const float radius = thickness * std::sqrt(std::max(1 - end * end * end * end, 0.0f));
        const float out = distance + radius * std::cos(angle);
        return QelVector3{out * std::cos(along), out * std::sin(along), radius * std::sin(angle)};
    };
}

// Round the axis and from its positive end to the other.
Surface Ball(float radius) {
    return [=](float u, float v) {
        const float around = -u * kTurn, down = v * kTurn / 2;
        return QelVector3{radius * std::cos(down), radius * std::sin(down) * std::cos(around),
                          radius * std::sin(down) * std::sin(around)};
    };
}

std::vector<Surface> Cube(float x, float half) {
    // Six surfaces with points of their own, so that the normals aren't shared across edges and
    // the edges stay sharp.
    std::vector<Surface> sides;
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-1.0f, 1.0f})
            sides.push_back([=](float u, float v) {
                QelVector3 p;
                p[axis] = side * half;
                // On the negative side u runs the other way, which keeps the normal pointing
                // outwards on both sides.
                p[(axis + 1) % 3] = side * (2 * u - 1) * half;
                p[(axis + 2) % 3] = (2 * v - 1) * half;
                p.x += x;
                return p;
            });
    return sides;
}

// The same shapes along another axis: x, y and z change places in a circle.
std::vector<Surface> Along(int axis, std::vector<Surface> surfaces) {
    // Each new function holds a copy of the old one. Holding a reference to the element instead,
    // it would call itself.
    for (Surface& surface : surfaces)
        surface = [axis, inner = surface](float u, float v) {
            const QelVector3 p = inner(u, v);
            QelVector3 turned;
            // With axis 2, x goes to z, y to x and z to y. A change of places in a circle keeps
            // the handedness, so normals still point to the same side of the surface.
            for (int i = 0; i < 3; ++i)
                turned[(i + axis) % 3] = p[i];
            return turned;
        };
    return surfaces;
}

} // namespace

void WidgetModel::Mesh::Add(const Surface& surface, int columns, int rows) {
    // Indices count from the points already there, which lets several surfaces share one mesh.
    const auto first = uint32_t(points.size());
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            const float u = float(column) / float(columns), v = float(row) / float(rows);
            // Measured a little inside, where even a tip has a direction.
            constexpr float kStep = 1e-3f;
            // The clamp also keeps the four samples within 0 to 1, where the surface is defined:
            // at u = 0, a is 0.001 and the samples lie at 0 and 0.002.
            const float a = std::clamp(u, kStep, 1 - kStep), b = std::clamp(v, kStep, 1 - kStep);
            points.push_back(surface(u, v));
            places.push_back({u, v});
            normals.push_back(UnitCross(Minus(surface(a + kStep, b), surface(a - kStep, b)),
                                        Minus(surface(a, b + kStep), surface(a, b - kStep))));
        }
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            // With 2 columns a row has 3 points, so the cell at row 1, column 0 has corner 3 and
            // above 6, and gives the triangles 3, 4, 7 and 3, 7, 6. Both wind the way the normals
            // were taken.
            const uint32_t corner = first + uint32_t(row * (columns + 1) + column);
            const uint32_t above = corner + uint32_t(columns) + 1;
            triangles.insert(triangles.end(),
                             {corner, corner + 1, above + 1, corner, above + 1, above});
        }
}

// May be called again and again; each call leaves the scene and display list complete for the
// meshes so far.
void WidgetModel::AddMesh(const std::string& name, const QelVector3& color,
                          const std::vector<Surface>& parts, int columns, int rows,
                          float transparency) {
    // A deque leaves its elements in place when it grows at the end. The engine records of earlier
    // meshes point into them, so a vector wouldn't do.
    Mesh& mesh = fMeshes.emplace_back();
    for (const Surface& surface : parts)
        mesh.Add(surface, columns, rows);
    constexpr float kFar = 1e6f;
    QelBoundingBox9 box = {kFar, -kFar, 0, kFar, -kFar, 0, kFar, -kFar, 0};
    for (const QelVector3& point : mesh.points)
        Grow(&box, point);
    // Only now are the triangles complete; a face keeps a pointer to its three indices, which
    // further growth could leave dangling.
    mesh.faces.resize(mesh.triangles.size() / 3);
    for (size_t i = 0; i < mesh.faces.size(); ++i) {
        QelMeshFace& face = mesh.faces[i];
        face.numPoints = 3;
        // One index serves both, because Mesh::Add pushes one normal with each point.
        face.points = face.normals = &mesh.triangles[3 * i];
        face.flags = kQelNewFaceFlags;
        // This mesh's material is pushed further down, so the present size is the index it will
        // get.
        face.materialID = int32_t(fMaterials.size());
    }

    QelMesh& record = mesh.record;
    std::snprintf(record.name, sizeof record.name, "%s", name.c_str());
    record.vertices = record.normals = int32_t(mesh.points.size());
    record.vertex = mesh.points.data();
    record.normal = mesh.normals.data();
    record.textures = record.vertices;
    record.texture = mesh.places.data();
    record.faces = record.triangles = int32_t(mesh.faces.size());
    record.face = mesh.faces.data();
    record.triangle = mesh.triangles.data();
    record.untransformedBBox = record.bbox = box;
    record.streamsUnified = 1;
    std::snprintf(mesh.material.name, sizeof mesh.material.name, "%s_mat", name.c_str());
    mesh.material.diffuse = color;
    mesh.material.transparency = transparency;
    fMaterials.push_back(&mesh.material);
    // The push may have moved the array, so the pointers are taken anew each time.
    fDisplayList.materials = {fMaterials.data(), fMaterials.data() + fMaterials.size(),
                              fMaterials.data() + fMaterials.size()};

    mesh.node.nodetype = QelDLGeometryNode;
    mesh.node.mesh = &record;
    mesh.node.matrix = {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};
    // The previous mesh is linked twice, as a node for drawing and as a record in the scene's
    // list. The new one ends both chains, since its own links are still null.
    if (fMeshes.size() > 1) {
        fMeshes[fMeshes.size() - 2].node.nextSibling = &mesh.node;
        fMeshes[fMeshes.size() - 2].record.next = &record;
    }
    fScene.meshList = &fMeshes.front().record;
    fRoot.nodetype = QelDLGroupNode;
    fRoot.firstChild = &fMeshes.front().node;
    fDisplayList.rootNode = &fRoot;
}

void BuildAxisModel(WidgetModel* model) {
    constexpr QelVector3 kColors[3] = {
        {0.88f, 0.3f, 0.28f}, {0.45f, 0.76f, 0.3f}, {0.3f, 0.5f, 0.95f}};
    // Which axis an arc lies on, and which way it runs there: a handle is named after the direction
    // in which it moves.
    constexpr int kArcAxis[3] = {2, 0, 1};
    const std::string prefix = "qel_widget_";
    for (int axis = 0; axis < 3; ++axis) {
        const std::string name = prefix + "xyz"[axis];
        const QelVector3& color = kColors[axis];
        // The shaft runs from 30 to 200, a disc forms the base of the head, and the head narrows
        // to the tip at 256.
        model->AddMesh(
            name + "_translate", color,
            Along(axis, {Cone(30, 5, 200, 5), Cone(200, 0, 200, 18), Cone(200, 18, kReach, 0)}), 20,
            2);
        // In the plane of its own axis and the one that it moves along.
        const bool next = (kArcAxis[axis] + 1) % 3 == axis;
        // For the x handle, Along(2) carries this arc to the z axis, 200 from the centre, where it
        // runs in the direction of x.
        Surface arc = Arc(200, 0.26f, 7);
        if (!next)
            arc = [inner = arc](float u, float v) {
                const QelVector3 p = inner(u, v);
                return QelVector3{p.x, -p.z, p.y};
            };
        // The colour is that of the third axis, the one the arc bends about: for x it is 3 - 0 - 2
        // = 1, the green of y.
        model->AddMesh(name + "_rotate", kColors[3 - axis - kArcAxis[axis]],
                       Along(kArcAxis[axis], {arc}), 12, 24);
        // Sits on the arrow's shaft, from 127 to 153.
        model->AddMesh(name + "_scale", color, Along(axis, Cube(140, 13)), 1, 1);
    }
    model->AddMesh(prefix + "uniform_scale", {0.8f, 0.8f, 0.8f}, Cube(0, 16), 1, 1);
    // The arrows reach only to the positive side, but the box is symmetric, so its middle stays at
    // the origin.
    model->Scene()->globalBoundingBox = {-kReach, kReach,  0,      -kReach, kReach,
                                         0,       -kReach, kReach, 0};
    model->Scene()->upAxis = 1;
}

void BuildInfiniteLightModel(WidgetModel* model) {
    constexpr float kRadius = 110, kPin = 150;
    model->AddMesh("Sphere", {1, 0.92f, 0.7f}, Along(2, {Ball(kRadius)}), 48, 24, 0.6f);
    // The pin starts at the ball's centre and leaves it at 110, so its last 40 units stand free.
    // Its head takes up the last 20.
    model->AddMesh("Pin", {1, 0.6f, 0.2f},
                   Along(2, {Cone(0, 4, kPin - 20, 4), Cone(kPin - 20, 0, kPin - 20, 12),
                             Cone(kPin - 20, 12, kPin, 0)}),
                   24, 2);
    model->Scene()->globalBoundingBox = {-kPin, kPin, 0, -kPin, kPin, 0, -kPin, kPin, 0};
}

void BuildImageBasedLightModel(WidgetModel* model) {
    constexpr float kCore = 100, kRadius = 110;
    // As the engine lays the image round the scene: its top lies towards -z.
    const Surface sky = [](float u, float v) {
        // The middle of the image, u = v = 0.5, lands at (0, 110, 0), and u = 0.75 a quarter turn
        // on, at (110, 0, 0). At v = 0 the whole row meets in (0, 0, -110).
        const float around = (u - 0.5f) * kTurn, down = v * kTurn / 2;
        return QelVector3{kRadius * std::sin(down) * std::sin(around),
                          kRadius * std::sin(down) * std::cos(around), -kRadius * std::cos(down)};
    };
    // Smaller than the sky around it, so the two surfaces don't coincide.
    model->AddMesh("inner_sphere", {0.1f, 0.1f, 0.1f}, Along(1, {Ball(kCore)}), 48, 24);
    model->AddMesh("outer_sphere", {1, 1, 1}, {sky}, 48, 24);
    model->Scene()->globalBoundingBox = {-kRadius, kRadius,  0,       -kRadius, kRadius,
                                         0,        -kRadius, kRadius, 0};
}
