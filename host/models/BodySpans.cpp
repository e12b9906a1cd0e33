#include "host/models/BodySpans.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

struct Crossing {
    float x;
    int material;
};

class Lines {
public:
    Lines(const QelBoundingBox9& box, int rows, int layers)
        : fBox(box), fRows(rows), fLayers(layers), fCrossings(size_t(rows) * size_t(layers)) {}

    void Cross(const QelVector3 (&corners)[3], int material) {
        const auto [low, high] = std::ranges::minmax({corners[0].y, corners[1].y, corners[2].y});
        const auto [near, far] = std::ranges::minmax({corners[0].z, corners[1].z, corners[2].z});
        const int lastRow = std::min(int(RowAt(high)), fRows - 1);
        const int lastLayer = std::min(int(LayerAt(far)), fLayers - 1);
        for (int layer = std::max(int(LayerAt(near)), 0); layer <= lastLayer; layer++)
            for (int row = std::max(int(RowAt(low)), 0); row <= lastRow; row++)
                CrossLine(corners, row, layer, material);
    }

    // From the first crossing to the second, from the third to the fourth, and so on.
    void TakeSpans(std::vector<BodySpan>* spans) {
        for (size_t line = 0; line < fCrossings.size(); line++) {
            std::vector<Crossing>& crossings = fCrossings[line];
            std::ranges::sort(crossings, {}, &Crossing::x);
            for (size_t i = 0; crossings.size() % 2 == 0 && i < crossings.size(); i += 2)
                spans->push_back({int(line) % fRows, int(line) / fRows, crossings[i].x,
                                  crossings[i + 1].x, crossings[i].material});
            crossings.clear();
        }
    }

private:
    float RowAt(float y) const { return (y - fBox.yMin) / (fBox.yMax - fBox.yMin) * float(fRows); }
    float LayerAt(float z) const {
        return (z - fBox.zMin) / (fBox.zMax - fBox.zMin) * float(fLayers);
    }

    // Counts the edges on one side of the line. Neighbours see a common edge alike, so that no line
    // slips through between them.
    void CrossLine(const QelVector3 (&corners)[3], int row, int layer, int material) {
        const double y = fBox.yMin + (row + 0.5) / fRows * (double(fBox.yMax) - fBox.yMin);
        const double z = fBox.zMin + (layer + 0.5) / fLayers * (double(fBox.zMax) - fBox.zMin);
        bool isInside = false;
        for (int i = 0; i < 3; i++) {
            QelVector3 a = corners[i], b = corners[(i + 1) % 3];
            if (a.z > b.z) std::swap(a, b);
            if (a.z > z || b.z <= z) continue;
            isInside ^= y < a.y + (z - a.z) / (double(b.z) - a.z) * (double(b.y) - a.y);
        }
        if (!isInside) return;
        const auto& [a, b, c] = corners;
        const double area =
            (double(b.y) - a.y) * (double(c.z) - a.z) - (double(c.y) - a.y) * (double(b.z) - a.z);
        if (area == 0) return;
        const double toB =
            ((y - a.y) * (double(c.z) - a.z) - (double(c.y) - a.y) * (z - a.z)) / area;
        const double toC =
            ((double(b.y) - a.y) * (z - a.z) - (y - a.y) * (double(b.z) - a.z)) / area;
        const double x = a.x + toB * (double(b.x) - a.x) + toC * (double(c.x) - a.x);
        fCrossings[size_t(layer) * size_t(fRows) + size_t(row)].push_back({float(x), material});
    }

    const QelBoundingBox9& fBox;
    const int fRows, fLayers;
    std::vector<std::vector<Crossing>> fCrossings;
};

} // namespace

std::vector<BodySpan> FindBodySpans(const QelScene& scene, int rows, int layers) {
    const QelBoundingBox9& box = scene.globalBoundingBox;
    if (!(box.yMax > box.yMin) || !(box.zMax > box.zMin)) return {}; // an empty scene
    std::vector<BodySpan> spans;
    Lines lines(box, rows, layers);
    for (const QelMesh* mesh = scene.meshList; mesh; mesh = mesh->next) {
        if (mesh->meshKind == kQelMeshGroundPlane) continue;
        const uint32_t* corner = mesh->triangle;
        for (const QelMeshFace& face : std::span(mesh->face, size_t(mesh->faces)))
            for (uint32_t i = 0; i < std::max(face.numTriangles, 1u); i++, corner += 3)
                lines.Cross(
                    {mesh->vertex[corner[0]], mesh->vertex[corner[1]], mesh->vertex[corner[2]]},
                    face.materialID);
        lines.TakeSpans(&spans); // bodies may stand in each other
    }
    return spans;
}
