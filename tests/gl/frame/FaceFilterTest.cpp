#include "gl/frame/QelFaceFilter.h"

#include <memory>

#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelSceneInput.h"
#include "records/QelDisplayList.h"
#include "records/QelMesh.h"
#include "records/QelRenderState.h"
#include "records/QelScene.h"

namespace {

using Faces = std::vector<int>;

// Two meshes of ten faces below one root; face 4 of the second is hidden, and odd faces have
// material 1.
class TwoMeshes : public testing::Test {
protected:
    TwoMeshes() {
        for (int m = 0; m < 2; ++m) {
            for (int f = 0; f < 10; ++f) {
                fFaces[m][f].materialID = f % 2;
                fFaces[m][f].flags = m == 1 && f == 4 ? 0 : 0x40;
            }
            fMeshes[m].faces = 10;
            fMeshes[m].face = fFaces[m];
            fNodes[m].nodetype = QelDLGeometryNode;
            fNodes[m].mesh = &fMeshes[m];
        }
        fRoot.nodetype = QelDLGroupNode;
        fRoot.firstChild = &fNodes[0];
        fNodes[0].nextSibling = &fNodes[1];
        fState->materialFilter = -1;
        fScene.totalFaceCount = 20;
    }

    std::vector<Faces> Drawn(uint32_t faceBudget = 0) {
        const QelFaceFilter filter({.scene = &fScene, .state = fState.get()},
                                   {.faceBudget = faceBudget});
        std::vector<Faces> drawn;
        for (const QelDrawItem& item : QelWalkScene(&fRoot))
            filter.ForEachFace(
                item, [&, &faces = drawn.emplace_back()](int face) { faces.push_back(face); });
        return drawn;
    }

    QelMeshFace fFaces[2][10]{};
    QelMesh fMeshes[2]{};
    QelDLNode fNodes[2]{}, fRoot{};
    QelScene fScene{};
    std::unique_ptr<QelRenderState> fState = std::make_unique<QelRenderState>();
};

TEST_F(TwoMeshes, AreDrawnWithoutTheirHiddenFaces) {
    EXPECT_EQ(Drawn(),
              (std::vector<Faces>{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, {0, 1, 2, 3, 5, 6, 7, 8, 9}}));
    fState->materialFilter = 1;
    EXPECT_EQ(Drawn(), (std::vector<Faces>{{1, 3, 5, 7, 9}, {1, 3, 5, 7, 9}}));
}

TEST_F(TwoMeshes, MayCountFacesThatTheHostHasNotDelivered) {
    fMeshes[0].face = nullptr;
    for (const int material : {-1, 1}) {
        fState->materialFilter = material;
        EXPECT_TRUE(Drawn().front().empty());
    }
}

TEST_F(TwoMeshes, ShowWhatTheHostLists) {
    const struct {
        std::vector<uint32_t> list;
        std::vector<Faces> drawn;
    } cases[] = {
        {{3, 12}, {{3}, {2}}},
        {{8, 2, 5}, {{8, 2, 5}, {}}},
        {{19, 20, 0xFFFFFFFF, 9}, {{9}, {9}}},
        {{15, 7, 3, 11, 7, 10}, {{7, 3, 7}, {5, 1, 0}}},
    };
    for (const auto& c : cases) {
        fState->faceList = c.list.data();
        fState->faceListCount = int32_t(c.list.size());
        EXPECT_EQ(Drawn(), c.drawn);
    }
}

TEST_F(TwoMeshes, AreThinnedOutWhenTheSceneIsHuge) {
    EXPECT_EQ(Drawn(20), (std::vector<Faces>{{0, 2, 4, 6, 8}, {0, 2, 6, 8}}));
    EXPECT_EQ(Drawn(21).front().size(), 10u);
}

} // namespace
