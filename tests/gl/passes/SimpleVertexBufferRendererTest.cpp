#include "gl/passes/QelSimpleVertexBufferRenderer.h"

#include <GL/glew.h>

#include "gl/context/QelGLSupports.h"
#include "tests/gl/cache/CacheStage.h"

namespace {

class SimpleVertexBufferRenderer : public CacheStage {
protected:
    SimpleVertexBufferRenderer() { AddMaterial(); }

    // A small square. The whole picture goes from -1 to 1.
    QelDLNode& AddSquareAt(float x, float y) {
        QelDLNode& node = AddSquare(0);
        node.matrix.m[0] = node.matrix.m[5] = 0.4f;
        node.matrix.m[12] = x;
        node.matrix.m[13] = y;
        return node;
    }

    // Upper left, upper right, lower left and lower right: where something was drawn.
    std::string Draw() {
        Refresh();
        glViewport(0, 0, 16, 16);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        QelGLResetRasterState();
        glColor3f(0, 1, 0);
        EXPECT_EQ(fRenderer.Draw(&fDisplayList, fSupports, fCacher->Geometry()), QEL_ERROR_NONE);
        std::string places;
        for (const int y : {12, 4})
            for (const int x : {4, 12}) {
                uint8_t pixel[4];
                glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
                places += pixel[1] == 255 ? '#' : '.';
            }
        return places;
    }

    QelGLSupports fSupports = fContext.ContextSupports();
    QelSimpleVertexBufferRenderer fRenderer;
};

TEST_F(SimpleVertexBufferRenderer, DrawsWhatIsVisibleInTheCurrentColor) {
    AddSquareAt(-0.5f, 0.5f);
    AddSquareAt(0.5f, 0.5f).mesh->isVolume = 1;
    QelDLNode& hidden = AddSquareAt(-0.5f, -0.5f);
    QelDLVisibility visibility = {QelDLNodeVisibility, 0, {}, nullptr};
    QelDLOverrides overrides = {};
    overrides.visibility = &visibility;
    hidden.overrides = &overrides;
    AddSquareAt(0.5f, -0.5f).mesh->meshKind = kQelMeshGroundPlane;
    EXPECT_EQ(Draw(), "#...");
    visibility.visible = 1;
    EXPECT_EQ(Draw(), "#.#.");

    fSupports.fVertexBufferObjects = false;
    EXPECT_EQ(Draw(), "....");
    EXPECT_EQ(fRenderer.Draw(nullptr, fSupports, fCacher->Geometry()), QEL_ERROR_MEMORY);
}

} // namespace
