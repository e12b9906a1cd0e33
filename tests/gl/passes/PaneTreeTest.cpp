#include "gl/passes/transparency/QelPaneTree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "math/QelVector.h"

namespace {

void AddQuad(std::vector<QelSeeThroughFace>* faces, const QelVector3& corner,
             const QelVector3& across, const QelVector3& up) {
    const QelVector3 end = corner + across + up, centre = (corner + end) * 0.5f;
    faces->push_back({{corner, corner + across, end}, centre});
    faces->push_back({{corner, end, corner + up}, centre});
}

} // namespace

// A large table top, a small thing on it and another below, both near its rim.
TEST(PaneTree, PutsThingsOnTheirSideOfALargeFace) {
    std::vector<QelSeeThroughFace> faces;
    AddQuad(&faces, {-5, 0, -5}, {10, 0, 0}, {0, 0, 10});
    AddQuad(&faces, {4, 0, -4}, {0.5f, 0, 0}, {0, 0.5f, 0});
    AddQuad(&faces, {4, -0.5f, -4}, {0.5f, 0, 0}, {0, 0.5f, 0});
    const QelPaneTree tree(faces, QelFindPanes(faces));
    const auto placesFrom = [&](const float4& eye) {
        const std::vector<uint32_t> places = tree.FarthestFirst(eye);
        return std::array{places[tree.CellOf(faces[0])], places[tree.CellOf(faces[2])],
                          places[tree.CellOf(faces[4])]};
    };
    EXPECT_EQ(tree.CellOf(faces[0]), tree.CellOf(faces[1]));
    for (const float4& above : {float4(0, 3, 20, 1), float4(0, 1, 0, 0)}) {
        const auto [top, on, below] = placesFrom(above);
        EXPECT_LT(below, top);
        EXPECT_LT(top, on);
    }
    const auto [top, on, below] = placesFrom({0, -3, 20, 1});
    EXPECT_LT(on, top);
    EXPECT_LT(top, below);
}

// Their planes are so imprecise that they don't lie in them. They once were looked at without end.
TEST(PaneTree, EndsWithThinFaces) {
    std::mt19937 random(1);
    const auto place = [&](float size) {
        std::uniform_real_distribution<float> part(-size, size);
        return QelVector3{part(random), part(random), part(random)};
    };
    for (int scene = 0; scene < 2000; ++scene) {
        std::vector<QelSeeThroughFace> faces(3);
        for (auto& [corners, centre] : faces) {
            corners[0] = place(1);
            corners[1] = place(1);
            corners[2] = (corners[0] + corners[1]) * 0.5f + place(0.001f);
            centre = (corners[0] + corners[1] + corners[2]) * (1.0f / 3);
        }
        const QelPaneTree tree(faces, QelFindPanes(faces));
        EXPECT_LT(tree.CellOf(faces[0]), tree.FarthestFirst({0, 0, 5, 1}).size());
    }
}

TEST(PaneTree, CutsOnlyPanesThatCross) {
    std::vector<QelSeeThroughFace> faces;
    AddQuad(&faces, {-1, -1, 0}, {2, 0, 0}, {0, 2, 0});
    AddQuad(&faces, {0, 1, -1}, {0, 2, 0}, {0, 0, 2}); // stands on the other's edge
    EXPECT_TRUE(QelCutCrossingPanes(faces, QelFindPanes(faces)).empty());

    AddQuad(&faces, {0.3f, -1, -1}, {0, 2, 0}, {0, 0, 2});
    std::vector<float> areas(faces.size());
    for (const QelPanePart& part : QelCutCrossingPanes(faces, QelFindPanes(faces))) {
        QelVector3 corners[3];
        for (int i = 0; i < 3; ++i)
            corners[i] = QelWeigh(faces[part.face].corners, part.corners[i]);
        areas[part.face] += Length(Cross(corners[1] - corners[0], corners[2] - corners[0])) / 2;
        const bool isFirst = part.face < 2;
        const auto heightOf = [&](const QelVector3& c) { return isFirst ? c.x - 0.3f : c.z; };
        const auto [lowest, highest] =
            std::ranges::minmax({heightOf(corners[0]), heightOf(corners[1]), heightOf(corners[2])});
        EXPECT_TRUE(lowest > -1e-5f || highest < 1e-5f) << "each part lies on one side";
    }
    for (const size_t crossing : {0, 1, 4, 5})
        EXPECT_NEAR(areas[crossing], 2, 1e-4f) << "nothing is lost";
    EXPECT_EQ(areas[2] + areas[3], 0);
}

// As many faces as a rounded body has, and a pane that stands out.
TEST(PaneTree, FindsTheLargeFaceAmongMany) {
    std::vector<QelSeeThroughFace> faces;
    for (int i = 0; i < 1000; ++i)
        AddQuad(&faces, {0.01f * float(i), std::sin(0.01f * float(i)), 1}, {0.01f, 0, 0},
                {0, 0, 0.01f});
    EXPECT_TRUE(QelFindPanes(faces).empty());
    AddQuad(&faces, {-5, 0, -5}, {10, 0, 0}, {0, 0, 10});
    EXPECT_EQ(QelFindPanes(faces), (std::vector<uint32_t>{2000, 2001}));
}

TEST(PaneGeometry, TellsOverlappingRangesFromTouchingOnes) {
    const struct {
        std::pair<double, double> a, b;
        bool overlap;
    } cases[] = {
        {{0, 2}, {1, 3}, true},          {{2, 0}, {3, 1}, true},  {{0, 9}, {4, 5}, true},
        {{0, 9}, {4, 4}, true},          {{0, 1}, {1, 2}, false}, {{0, 1}, {2, 3}, false},
        {{0, 1}, {0.9999999, 2}, false}, {{3, 2}, {1, 0}, false},
    };
    for (const auto& [a, b, overlap] : cases) {
        EXPECT_EQ(QelRangesOverlap(a, b), overlap) << a.first << " " << b.first;
        EXPECT_EQ(QelRangesOverlap(b, a), overlap) << b.first << " " << a.first;
    }
}
