// Turns a form into a field that is stored finely only where its surface runs, and the field back
// into a surface: quillmere-field [model.obj]. Without a model the form is a formula.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <stdexcept>
#include <string>

#include "grids/QelGrid3DGeom.h"
#include "grids/surface/DualMarchingCubes.h"
#include "host/Arguments.h"
#include "host/images/PngFile.h"
#include "host/samples/ShapeDistance.h"
#include "host/samples/Studio.h"
#include "math/QelVector.h"

namespace {

// Samples a signed distance into an octree grid, then draws a slice of it and extracts the surface
// where the value is 0. main() picks the form, a formula or the distance to a loaded model, and
// MakeField calls it for the centre of each node that Fill visits. The surface goes to an OBJ
// file, and TakePicture loads that file again, so the picture shows what was really saved. The
// field must be filled before the slice or the surface is taken from it.
constexpr uint32_t kFinestLevel = 4;    // of cells that are a quarter of a unit large at first
// MakeField starts with cells 0.5 wide. Four halvings leave 0.03125, and the diagonal of such a
// cube is 0.03125 * 1.732, about 0.054.
constexpr float kThinnestWall = 0.055f; // the diagonal of the finest cells
constexpr float kSize = 3.2f;           // of the form, around the origin

// Below 0 inside.
using Form = std::function<float(const QelVector3&)>;

// Two balls that flow into each other, with a hole.
float Formula(const QelVector3& p) {
    const auto ball = [&p](float x, float radius) {
        return Length(p - QelVector3{x, 0, 0}) - radius;
    };
    const float a = ball(-0.55f, 0.8f), b = ball(0.6f, 0.65f);
    // Runs from 0, where the two distances differ by 0.4 or more, to 1 where they are equal. There
    // the body grows by 0.1, which fills the crease between the balls.
    const float blend = std::max(0.4f - std::fabs(a - b), 0.0f) / 0.4f;
    const float body = std::min(a, b) - blend * blend * 0.1f;
    // Cuts a round hole of radius 0.25 along z. At (-0.5, 0, 0) the body gives -0.75, the hole
    // 0.25, and the larger one wins: the point is outside.
    return std::max(body, 0.25f - std::hypot(p.x + 0.5f, p.y));
}

// Cells through which the surface may run are divided, and every node gets its value.
void Fill(QelGrid3DGeom* grid, GRZ::TreeNodeId node, const QelVector3& centre, float size,
          const Form& form) {
    const float value = grid->Value(node) = form(centre);
    // The corners of a cell are only 0.87 of its size away from the centre, so 2.7 also divides
    // cells somewhat beside the surface. A cell 0.5 wide is divided when its value is within 1.35
    // of 0.
    if (std::fabs(value) < size * 2.7f && grid->LevelOf(node) < kFinestLevel) grid->Subdivide(node);
    if (grid->IsLeaf(node)) return;
    for (uint32_t k = 0; k < 8; ++k) {
        // Bit 0 of k chooses the side in x, bit 1 in y, bit 2 in z; this has to agree with the
        // order of the grid's children. For size 0.5, child 5 lies at (0.125, -0.125, 0.125) from
        // the centre.
        const auto side = [&](uint32_t axis) { return (k >> axis & 1 ? size : -size) / 4; };
        Fill(grid, grid->ChildOf(node, k), centre + QelVector3{side(0), side(1), side(2)}, size / 2,
             form);
    }
}

void MakeField(QelGrid3DGeom* grid, const Form& form) {
    constexpr uint32_t kCells = 8;
    GRZ::QelGridFrame3D frame;
    frame.SetFrame({4, 4, 4}, {0, 0, 0}, kFinestLevel, {kCells, kCells, kCells});
    grid->SetFrame(frame);
    if (!grid->SetupFromFrame()) throw std::runtime_error("No memory for the field");
    // One more layer of cells on every side, with centres from -2.25 to 2.25. The cast matters:
    // compared with an unsigned 8, the -1 would turn into a huge number and the loop would never
    // run.
    for (int z = -1; z <= int(kCells); ++z)
        for (int y = -1; y <= int(kCells); ++y)
            for (int x = -1; x <= int(kCells); ++x)
                Fill(grid, grid->RootCellId(x, y, z),
                     {(x + 0.5f) / 2 - 2, (y + 0.5f) / 2 - 2, (z + 0.5f) / 2 - 2}, 0.5f, form);
}

// The field across the middle: blue inside, red outside, with lines of equal distance.
void SaveSlice(const QelGrid3DGeom& grid, const std::string& path) {
    constexpr int kPixels = 720;
    std::vector<float> pixels;
    for (int y = 0; y < kPixels; ++y)
        for (int x = 0; x < kPixels; ++x) {
            const float scale = 8.0f / kPixels;
            // The grid counts in root cells, 8 across 720 pixels, so a cell is 90 pixels wide.
            // Subtracting from 8 puts large y at the top.
            const float value = grid.ValueAt({float(x) * scale, 8 - float(y) * scale, 4.01f});
            // Between 0.5 and 1, repeating every 2 * pi / 50, about 0.126 units of distance. On
            // the surface itself everything is 1, which gives white.
            const float lines = 0.75f + 0.25f * std::cos(value * 50);
            const float strength = std::exp(-std::fabs(value) * 1.5f) * lines;
            const float red = value > 0 ? 1 : strength, blue = value > 0 ? strength : 1;
            pixels.insert(pixels.end(), {red * lines, strength, blue * lines, 1});
        }
    WritePng(path, kPixels, kPixels, 4, pixels.data());
    std::puts(path.c_str());
}

void SaveObj(const GRZ::IndexedSurface& surface, const std::string& path) {
    std::FILE* file = std::fopen(path.c_str(), "w");
    if (!file) throw std::runtime_error("Could not write " + path);
    for (const QelVector3& v : surface.vertices)
        std::fprintf(file, "v %g %g %g\n", double(v.x), double(v.y), double(v.z));
    // OBJ files count vertices from 1.
    for (size_t i = 0; i < surface.triangles.size(); i += 3)
        std::fprintf(file, "f %u %u %u\n", surface.triangles[i] + 1, surface.triangles[i + 1] + 1,
                     surface.triangles[i + 2] + 1);
    std::fclose(file);
    std::printf("%s: %zu triangles\n", path.c_str(), surface.triangles.size() / 3);
}

void TakePicture(const std::string& model, const std::string& path) {
    Studio studio;
    studio.Place(LoadShape(model, 2.6f), studio.MakeMaterial({0.85f, 0.55f, 0.3f, 1}));
    studio.PlaceShadowCatcher(MakeFloor(20), studio.MakeMaterial({1, 1, 1, 1}));
    studio.AddLamp({-4, 7, 6}, 0.6f, {0.9f, 0.9f, 0.9f, 1});
    studio.AddLamp({5, 3, 5}, 0, {0.25f, 0.28f, 0.35f, 1});
    studio.LookFrom({2, 2.6f, 7}, {0, 1, 0}, 28);
    studio.SetBackground({1, 1, 1, 1});
    const std::vector<float> pixels = studio.Photograph(960, 640, 24);
    WritePng(path, 960, 640, 4, pixels.data());
    std::puts(path.c_str());
}

} // namespace

int main(int count, char** arguments) try {
    std::filesystem::create_directories("out");
    QelGrid3DGeom grid;
    if (count > 1) {
        Shape shape = LoadShape(arguments[1], kSize);
        // Heights from 0 to 3.2 become -1.6 to 1.6, which fits into the field's -2 to 2. This has
        // to happen before the ShapeDistance is made from the shape.
        for (QelVector3& position : shape.positions)
            position.y -= kSize / 2;
        const ShapeDistance distance(shape);
        MakeField(&grid, [&distance](const QelVector3& p) {
            return distance.AtWithWalls(p, kThinnestWall);
        });
    } else {
        MakeField(&grid, Formula);
    }
    SaveSlice(grid, "out/field-slice.png");

    GRZ::IndexedSurface surface;
    // The centre of root cell 0 and the width of a root cell, as in MakeField, which bring the
    // vertices back into the coordinates of the form.
    GRZ::DualMarchingCubes(&grid, grid.GetValues(), GRZ::SurfaceEdge::kOpen,
                           {-1.75f, -1.75f, -1.75f}, {0.5f, 0.5f, 0.5f})
        .Extract(0, &surface);
    SaveObj(surface, "out/field.obj");
    TakePicture("out/field.obj", "out/field.png");
    return 0;
} catch (...) {
    return ReportError();
}
