// Draws the host's model of the handles that move, turn and scale an object along its axes, into
// whatever picture the caller has set up.
#pragma once

#include <vector>

#include "overlay/controls/QelControlFrame.h"
#include "overlay/styles/QelControlStyles.h"

struct QelDisplayList;
struct QelMesh;

class QelAxisModel {
public:
    // Sets of control ids: bit n stands for id n.
    struct Parts {
        uint32_t hidden = 0;
        uint32_t lit = 0;
    };

    // In a hit test the faces of the model have keys from `firstKey` on. Without a model of the
    // host's there is nothing to draw.
    QelAxisModel(const QelControlFrame& frame, const QelAxisWidgetColorTable& colors,
                 const Parts& parts, uint32_t firstKey);

    // Of the circles in which lit handles turn.
    struct LineWidths {
        float line;
        float rim = 0; // of a dark line below
    };
    // The projection must be loaded.
    void Draw(const QelSSEMatrix& toEye, const LineWidths& circles) const;

    // Draws dark outlines round the visible handles.
    void DrawOutlines(const QelSSEMatrix& toEye, float width) const;

private:
    struct Handle {
        const QelMesh* mesh;
        QelSSEMatrix matrix; // from the mesh to the model
        uint32_t id;
        uint32_t firstFace; // of the model
    };

    void FindHandles();
    float EnlargementOf(uint32_t id) const;
    bool IsLit(const Handle& handle) const;
    QelSSEMatrix HandleMatrix(const Handle& handle) const;
    void DrawTurns(const QelSSEMatrix& toEye, const LineWidths& circles) const;

    const QelControlFrame& fFrame;
    const QelAxisWidgetColorTable& fColors;
    const QelDisplayList* const fModel;
    const uint32_t fFirstKey;
    uint32_t fHidden, fLit;
    bool fTurnsOnly, fScalesOnly; // what is left may be larger
    float fTurnRadius = 0;
    std::vector<Handle> fHandles;
};

// Where the axes of a model lie on the screen. The host turns drags into movements with it.
struct QelAxisDirections {
    QelVector3 axes[3];  // x, y and z: pixels, pixels, depth
    QelVector3 discs[3]; // of turns whose disc is seen edge-on; otherwise zero
};
// `toClip` leads from the model to the picture, which has that many pixels.
QelAxisDirections QelMeasureAxes(const QelSSEMatrix& toClip, float width, float height);
