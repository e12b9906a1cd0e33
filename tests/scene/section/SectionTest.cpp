/*
 * Checks planes that cut boxes, meshes and single triangles, and the sheet and plane that
 * cross-section settings lead to. A plane is a float4 whose dot product with a point is zero on
 * the plane, negative on one side and positive on the other. The outline tests show a mesh through
 * a display list and sum the lengths of the lines, so they depend on neither the order nor the
 * direction of the lines. The clipping test changes one mesh step by step, so its steps cannot be
 * reordered freely.
 */
#include "editing/section/QelClipMesh.h"
#include "math/QelSSEVector.h"
#include "math/QelVector.h"
#include "math/matrix/QelMatrix.h"
#include "math/shapes/QelBoundingBox.h"
#include "scene/mesh/QelMeshQueries.h"
#include "scene/section/QelSectionOutline.h"
#include "scene/section/QelSectionSheet.h"
#include "scene/section/QelSlicePolygon.h"
#include "scene/settings/QelCrossSection.h"
#include "tests/scene/HostDisplayList.h"
#include "tests/scene/PolygonMesh.h"

namespace {

float LengthOf(const std::vector<QelSectionLine>& lines) {
    float length = 0;
    for (const QelSectionLine& line : lines)
        length += Length(line.to - line.from);
    return length;
}

// A mesh of its own in a display list.
struct Shown {
    explicit Shown(QelMesh* mesh) : node(list.Add(list.Root(), QelDLGeometryNode)) {
        node->mesh = mesh;
    }
    std::vector<QelSectionLine> Cut(const float4& plane) {
        return QelComputeSectionOutline(list.Root(), plane);
    }

    // The constructor adds the node to the list, so the list has to be declared, and thus built,
    // before the node.
    HostDisplayList list;
    QelDLNode* node;
};

} // namespace

TEST(SliceOfABox, HasTheCornersOfTheSection) {
    // Each axis holds its minimum, maximum and middle: x runs from 0 to 1 around 0.5.
    const QelBoundingBox9 box = {0, 1, 0.5f, 0, 2, 1, 0, 3, 1.5f};
    // The plane x + y + z = 0.5 cuts off one corner and leaves a triangle, while 6x + 3y + 2z = 9
    // goes through the centre (0.5, 1, 1.5) and meets six edges. Normals need not have length one.
    // The last two planes give no polygon: one passes 0.001 beyond the box, the other has no
    // normal, although its equation holds everywhere.
    const struct {
        float4 plane;
        size_t corners;
    } cases[] = {
        {{0, 0, 1, -1.5f}, 4},   {{0, 0, 1, -3}, 4}, // the box's own side
        {{0, 0, 2, 0}, 4},       {{1, 1, 1, -0.5f}, 3}, {{6, 3, 2, -9}, 6},
        {{0, 1, 0, -2.001f}, 0}, {{0, 0, 0, 0}, 0},
    };
    for (const auto& [plane, corners] : cases) {
        const QelSlicePolygon slice = QelSliceBox(box, plane);
        EXPECT_EQ(slice.Points().size(), corners) << plane.x << plane.y << plane.z << plane.w;
        for (const QelVector3& point : slice.Points())
            EXPECT_NEAR(Dot4(plane, ToPoint(point)), 0, 1e-5f);
    }
}

TEST(SectionOutline, RunsAroundWhatIsCut) {
    PolygonMesh cube(CubePositions(), CubeSides());
    Shown shown(cube.Get());
    // The scaling acts before the shift, so the unit cube covers x from 10 to 12 and its cut
    // measures 2 * (2 + 1) = 6. The checks of x and z below hold only for lines in world space.
    shown.node->matrix = Translation({10, 0, 0}) * Scaling({2, 1, 1});
    const std::vector<QelSectionLine> lines = shown.Cut({0, 0, 1, -0.25f});
    EXPECT_FLOAT_EQ(LengthOf(lines), 6);
    for (const QelSectionLine& line : lines) {
        EXPECT_GE(line.from.x, 10);
        EXPECT_FLOAT_EQ(line.from.z, 0.25f);
    }
    // It stands on the plane, or hangs from it.
    EXPECT_FLOAT_EQ(LengthOf(shown.Cut({0, 0, 1, 0})), 6);
    // A whole side of the cube lies in the plane here, and its border has to count once: 6,
    // neither 0 nor 12.
    EXPECT_FLOAT_EQ(LengthOf(shown.Cut({0, 0, 1, -1})), 6);
    EXPECT_TRUE(shown.Cut({0, 0, 1, -1.5f}).empty());

    // A hidden face adds no line and leaves a gap in the outline. The node points to this same
    // mesh, so the next Cut sees the edit.
    cube->face[2].flags &= ~kQelFaceShown;
    EXPECT_LT(LengthOf(shown.Cut({0, 0, 1, -0.25f})), 6);
    cube->meshKind = kQelMeshGroundPlane;
    EXPECT_TRUE(shown.Cut({0, 0, 1, -0.25f}).empty());
}

TEST(SectionOutline, LeavesNotchesOpen) {
    // A "U" whose arms are one wide and one apart.
    PolygonMesh letter(
        {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {2, 3, 0}, {2, 1, 0}, {1, 1, 0}, {1, 3, 0}, {0, 3, 0}},
        {{0, 1, 2, 3, 4, 5, 6, 7}});
    Shown shown(letter.Get());
    // At y = 2 the cut crosses two arms, 1 + 1 = 2. Joining the outermost crossings would give 3,
    // which is right only where the base is solid, as at y = 0.5.
    EXPECT_FLOAT_EQ(LengthOf(shown.Cut({0, 1, 0, -2})), 2);
    EXPECT_FLOAT_EQ(LengthOf(shown.Cut({0, 1, 0, -0.5f})), 3);
    // The face has eight corners, numbered 0 to 7. An index beyond them must drop the face instead
    // of being followed.
    letter->face[0].points[3] = 99;
    EXPECT_TRUE(shown.Cut({0, 1, 0, -2}).empty());
}

TEST(SectionOutline, OfALargeMeshIsWhole) {
    constexpr uint32_t kSteps = 20000;
    std::vector<QelVector3> positions;
    std::vector<PolygonMesh::Indices> sides;
    for (uint32_t i = 0; i < kSteps; ++i) {
        const float angle = float(i) / kSteps * 2 * float(M_PI);
        for (const float z : {-1.0f, 1.0f})
            positions.push_back({std::cos(angle), std::sin(angle), z});
        // The remainder joins the last side to the first and so closes the ring. Even indices are
        // the points at z = -1, odd ones those at z = 1.
        const uint32_t next = (i + 1) % kSteps;
        sides.push_back({2 * i, 2 * next, 2 * next + 1, 2 * i + 1});
    }
    PolygonMesh tube(positions, sides);
    // The plane lies at z = -0.5 and crosses each side once, which makes one line per side and a
    // total close to the circumference of the unit circle.
    const std::vector<QelSectionLine> lines = Shown(tube.Get()).Cut({0, 0, 1, 0.5f});
    EXPECT_EQ(lines.size(), kSteps);
    EXPECT_NEAR(LengthOf(lines), 2 * M_PI, 1e-3);
}

TEST(SplitTriangle, LosesNothing) {
    QelClipTriangle triangle;
    // The texture's x is a quarter of the position's x at all three corners, so it must be so at
    // each point that a cut adds.
    triangle[0] = {{0, 0, -1}, {0, 0, 1}, {0, 0}};
    triangle[1] = {{4, 0, -1}, {0, 0, 1}, {1, 0}};
    triangle[2] = {{0, 4, 1}, {0, 0, 1}, {0, 1}};
    // An area with a direction: half the cross product of two edges. Unlike a plain number, it
    // also shows whether a part has kept its winding.
    const auto area = [](const QelClipTriangle& t) {
        return Cross(t[1].position - t[0].position, t[2].position - t[0].position) * 0.5f;
    };
    // With x = 2 two corners lie below, which leaves a quadrilateral of two triangles there and
    // one triangle above. A corner that only touches the plane adds no empty triangle, and x = y,
    // which runs through a corner, gives one triangle on each side. A triangle in the plane
    // belongs to the positive side alone, so it is not counted twice.
    const struct {
        float4 plane;
        size_t below, above;
    } cases[] = {{{0, 0, 1, 0}, 2, 1},  {{0, 0, -1, 0}, 1, 2}, {{1, 0, 0, -2}, 2, 1},
                 {{0, 0, 1, 1}, 0, 1},  {{0, 0, 1, -1}, 1, 0}, {{1, -1, 0, 0}, 1, 1},
                 {{0, 1, -2, -2}, 0, 1}}; // lies in the plane
    for (const auto& [plane, below, above] : cases) {
        const QelTrianglePart negative(triangle, plane, QelPlaneSide::kNegative);
        const QelTrianglePart positive(triangle, plane, QelPlaneSide::kPositive);
        EXPECT_EQ(negative.Triangles().size(), below);
        EXPECT_EQ(positive.Triangles().size(), above);
        QelVector3 whole = {0, 0, 0};
        for (const QelTrianglePart* part : {&negative, &positive})
            for (const QelClipTriangle& t : part->Triangles()) {
                EXPECT_GT(Dot(area(t), area(triangle)), 0);
                EXPECT_FLOAT_EQ(t[1].texture.x, t[1].position.x / 4);
                whole += area(t);
            }
        EXPECT_NEAR(Length(whole - area(triangle)), 0, 1e-5f);
    }
}

TEST(ClipMesh, KeepsOneSide) {
    PolygonMesh cube(CubePositions(), CubeSides());
    // In the mesh's own space the plane lies at x = 10.25 - 10 = 0.25.
    const float4 plane = {1, 0, 0, -10.25f};
    const QelSSEMatrix toWorld = Translation({10, 0, 0});
    EXPECT_FALSE(QelClipMesh(cube.Get(), toWorld, plane, QelPlaneSide::kPositive)); // squares
    ASSERT_EQ(cube.Prepare(), QEL_ERROR_NONE);
    const QelMesh* next = cube->next;
    // Nothing of the cube reaches x = 12. The call then reports failure and leaves all twelve
    // triangles in place, rather than an empty mesh.
    EXPECT_FALSE(QelClipMesh(cube.Get(), toWorld, {1, 0, 0, -12}, QelPlaneSide::kPositive));
    EXPECT_EQ(cube->faces, 12);

    cube->faces = -1; // a damaged count
    EXPECT_FALSE(QelClipMesh(cube.Get(), toWorld, plane, QelPlaneSide::kPositive));
    cube->faces = 12;
    // Memory runs out in the middle of the work, and the mesh must still have its old faces
    // afterwards.
    cube.Memory().FailAfter(3);
    EXPECT_FALSE(QelClipMesh(cube.Get(), toWorld, plane, QelPlaneSide::kPositive));
    cube.Memory().FailAfter(-1);
    EXPECT_EQ(cube->faces, 12);

    ASSERT_TRUE(QelClipMesh(cube.Get(), toWorld, plane, QelPlaneSide::kPositive));
    EXPECT_EQ(cube->untransformedBBox.xMin, 0.25f);
    EXPECT_EQ(cube->untransformedBBox.xMax, 1);
    // The far side counts 1 and the four sides around it 0.75 each. The cut itself stays open; a
    // lid would add another 1.
    EXPECT_FLOAT_EQ(QelMeshComputeSurfaceArea(*cube), 1 + 4 * 0.75f);
    EXPECT_EQ(cube->triangles, cube->faces);
    EXPECT_STREQ(cube->name, "polygons");
    EXPECT_EQ(cube->next, next);
}

TEST(SectionSheet, LiesInTheCutAroundTheScene) {
    const auto state = std::make_unique<QelRenderState>();
    // The sides measure 4, 4 and 2, so the diagonal is sqrt(16 + 16 + 4) = 6. The sheet's edge has
    // this length for each alignment and tilt.
    const QelBoundingBox9 box = {-1, 3, 1, 0, 4, 2, -2, 0, -1};
    state->initialBoundingBox = box;
    EXPECT_FALSE(QelGetSectionSheet(*state, box));
    state->clipPlane.enabled = 1;
    for (const uint16_t alignment : {0, 1, 2})
        for (const float tilt : {0.0f, 30.0f}) {
            state->clipPlane.alignment = alignment;
            state->clipPlane.tiltA = tilt;
            state->clipPlane.offsetPercent = 20;
            const auto sheet = QelGetSectionSheet(*state, box);
            ASSERT_TRUE(sheet);
            const float4 plane = *QelGetCrossSectionPlane(*state);
            for (const QelVector3& corner : *sheet)
                EXPECT_NEAR(Dot4(plane, ToPoint(corner)), 0, 1e-5f);
            EXPECT_FLOAT_EQ(Length((*sheet)[0] - (*sheet)[1]), 6);
            EXPECT_LT(Length(((*sheet)[0] + (*sheet)[2]) * 0.5f - Centre(box)), 0.7f);
        }
    state->clipPlane.offsetPercent = NAN;
    EXPECT_FALSE(QelGetSectionSheet(*state, box));
    // The offset is valid again, so that the alignment alone is to blame for the missing sheet.
    state->clipPlane.offsetPercent = 0;
    state->clipPlane.alignment = 3;
    EXPECT_FALSE(QelGetSectionSheet(*state, box));
}

TEST(CrossSection, StaysWhereItWasWhileTheSettingsGiveNoPlane) {
    const auto state = std::make_unique<QelRenderState>();
    state->initialBoundingBox = {-1, 3, 1, 0, 4, 2, -2, 0, -1};
    QelClipPlaneSettings& cut = state->clipPlane;
    cut.enabled = 1;
    cut.alignment = 1;
    cut.offsetPercent = 20;
    cut.planeOpacity = 0.5f;
    QelLastCrossSection last;
    const auto planeOf = [&](const QelClipPlaneSettings& settings) {
        // The corrected settings go into the state through the reference, so the checks of `cut`
        // below see what Correct returned.
        cut = last.Correct(settings);
        return *QelGetCrossSectionPlane(*state);
    };
    const QelClipPlaneSettings valid = cut;
    // This first call also gives `last` the valid settings that it falls back on later.
    const float4 plane = planeOf(valid);
    QelClipPlaneSettings bad[] = {valid, valid, valid, valid, valid};
    bad[0].alignment = 3;
    bad[1].offsetPercent = INFINITY;
    bad[2].tiltA = NAN;
    bad[3].tiltB = NAN;
    bad[4].planeOpacity = NAN;
    for (QelClipPlaneSettings& settings : bad) {
        settings.drawPlane = 1;
        EXPECT_EQ(Length(planeOf(settings) - plane), 0);
        // Only what is unusable gets replaced: drawPlane comes from the new settings, while an
        // opacity of NAN gives way to the last valid 0.5.
        EXPECT_EQ(cut.drawPlane, 1);
        EXPECT_EQ(cut.planeOpacity, 0.5f);
        // Without a last one, half of the scene is there all the same.
        cut = settings;
        const float4 any = *QelGetCrossSectionPlane(*state);
        EXPECT_EQ(Dot3(any, any), 1);
    }
    // Valid settings must move the plane again, so the correction may not cling to the old ones.
    QelClipPlaneSettings other = valid;
    other.offsetPercent = 40;
    EXPECT_GT(Length(planeOf(other) - plane), 0);
}
