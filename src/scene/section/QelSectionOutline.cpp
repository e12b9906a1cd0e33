#include "scene/section/QelSectionOutline.h"

#include <tbb/parallel_for.h>

#include <algorithm>

#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/mesh/QelMeshArrays.h"
#include "scene/settings/QelCrossSection.h"
#include "scene/skin/QelSkinTransformer.h"

namespace {

using Lines = std::vector<QelSectionLine>;

// Cuts the faces of a mesh in the mesh's own space.
class FaceCutter {
public:
    FaceCutter(std::span<const QelVector3> positions, const float4& plane)
        : fPositions(positions), fPlane(plane) {}

    void Cut(const QelMeshFace& face, Lines* lines) {
        if (!Measure(face)) return;
        fCrossings.clear();
        bool reachesBelow = false, reachesAbove = false;
        Corner last = fCorners.back();
        for (const Corner& next : fCorners) {
            // A corner on the plane counts as above, so that every face has an even number of
            // crossings.
            if ((last.height >= 0) != (next.height >= 0))
                fCrossings.push_back(
                    Lerp(last.place, next.place, last.height / (last.height - next.height)));
            reachesBelow |= next.height < 0;
            reachesAbove |= next.height > 0;
            last = next;
        }
        if (reachesBelow)
            Connect(lines);
        else if (reachesAbove)
            AddSidesInPlane(lines);
    }

private:
    struct Corner {
        QelVector3 place;
        float height; // above the plane, in units of its normal
    };

    // False for a face with invalid vertices.
    bool Measure(const QelMeshFace& face) {
        if (face.numPoints < 3 || !face.points) return false;
        fCorners.clear();
        for (const uint32_t vertex : std::span(face.points, size_t(face.numPoints))) {
            if (vertex >= fPositions.size()) return false;
            const QelVector3& place = fPositions[vertex];
            fCorners.push_back({place, Dot4(fPlane, ToPoint(place))});
        }
        return true;
    }

    // The crossings of a face are collinear. Along the line, the face alternately starts and ends.
    void Connect(Lines* lines) {
        if (fCrossings.size() > 2) {
            const QelVector3 along = fCrossings[1] - fCrossings[0];
            std::sort(fCrossings.begin(), fCrossings.end(),
                      [&](const auto& a, const auto& b) { return Dot(a, along) < Dot(b, along); });
        }
        for (size_t i = 0; i + 1 < fCrossings.size(); i += 2)
            lines->push_back({fCrossings[i], fCrossings[i + 1]});
    }

    // A face that stands on the plane touches it with a side.
    void AddSidesInPlane(Lines* lines) const {
        Corner last = fCorners.back();
        for (const Corner& next : fCorners) {
            if (last.height == 0 && next.height == 0) lines->push_back({last.place, next.place});
            last = next;
        }
    }

    const std::span<const QelVector3> fPositions;
    const float4 fPlane;
    std::vector<Corner> fCorners;
    std::vector<QelVector3> fCrossings;
};

void CutMesh(const QelDLNode& node, const QelMesh& mesh, const float4& scenePlane, Lines* lines) {
    const QelMesh& shape = QelMeshIsBorrowed(mesh) ? *mesh.instanceSource : mesh;
    std::span<const QelVector3> positions = QelMeshGetPositions(shape);
    if (positions.empty() || !shape.face) return;
    QelSkinTransformer skin(&shape, &node, kQelSkinVertexStreams);
    if (const QelVector3* bent = skin.IsValid() ? skin.GetSkinnedVertices() : nullptr)
        positions = {bent, positions.size()};

    const float4 plane = QelTransformPlane(scenePlane, node.matrix);
    constexpr int32_t kFacesAtOnce = 8192;
    std::vector<Lines> parts(size_t(shape.faces + kFacesAtOnce - 1) / kFacesAtOnce);
    tbb::parallel_for(size_t(0), parts.size(), [&](size_t part) {
        FaceCutter cutter(positions, plane);
        const int32_t begin = int32_t(part) * kFacesAtOnce;
        const int32_t end = std::min(shape.faces - begin, kFacesAtOnce) + begin;
        for (int32_t face = begin; face < end; ++face)
            if (QelDLIsMeshFaceVisible(shape, face, &node))
                cutter.Cut(shape.face[face], &parts[part]);
        for (QelSectionLine& line : parts[part])
            line = {TransformPoint(node.matrix, line.from), TransformPoint(node.matrix, line.to)};
    });
    for (const Lines& part : parts)
        lines->insert(lines->end(), part.begin(), part.end());
}

} // namespace

std::vector<QelSectionLine> QelComputeSectionOutline(QelDLNode* root, const float4& plane) {
    Lines lines;
    for (const QelDLNode* node : QelDLWalk(root)) {
        const QelMesh* mesh = QelDLModelOf(*node);
        if (mesh && !QelMeshIsVolume(*mesh) && QelDLIsNodeVisible(node))
            CutMesh(*node, *mesh, plane, &lines);
    }
    return lines;
}

const std::vector<QelSectionLine>& QelSectionOutline::Get(const QelDisplayList& list,
                                                          const float4& plane) {
    const bool isSamePlane = std::equal(&plane.x, &plane.x + 4, &fPlane.x);
    if (fList != &list || !isSamePlane) {
        fLines = QelComputeSectionOutline(list.rootNode, plane);
        fList = &list;
        fPlane = plane;
    }
    return fLines;
}
