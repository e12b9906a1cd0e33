// The handles that move, turn and scale a selected object along its axes: a model of the host's, of
// the same size on the screen wherever the object is, and over everything else.
#pragma once

#include "overlay/controls/QelControlFrame.h"
#include "overlay/styles/QelControlStyles.h"

struct QelDisplayList;
struct QelMesh;

// Where the handles lie on the screen. The host turns drags into movements with it.
struct QelAxisReport {
    QelVector3 screenPosition;               // pixels, pixels, depth
    QelVector3 axisScreenDeltas[3];          // x, y and z
    QelVector3 rotationDiscScreenOffsets[3]; // of discs that are seen edge-on; otherwise zero
};

class QelAxisWidget {
public:
    struct Parts {
        uint32_t hidden = 0; // bit n: control id n
        uint32_t lit = 0;
    };

    // `axes` has unit directions and the object's middle.
    QelAxisWidget(const QelControlFrame& frame, const QelSSEMatrix& axes,
                  const QelAxisWidgetColorTable& colors, const Parts& parts);

    void Draw() const;
    // None without a model, or behind the viewer.
    std::optional<QelAxisReport> Report() const;

private:
    struct Handle {
        const QelMesh* mesh;
        QelSSEMatrix matrix; // from the mesh to the model
        uint32_t id;
        uint32_t firstFace; // of the model
    };

    void FindHandles(const QelDisplayList& model);
    float EnlargementOf(uint32_t id) const;
    bool IsLit(const Handle& handle) const;
    QelSSEMatrix HandleMatrix(const Handle& handle) const;
    void DrawHandles() const;
    void DrawTurns() const;

    const QelControlFrame& fFrame;
    const QelAxisWidgetColorTable& fColors;
    const QelDisplayList* fModel = nullptr; // null: nothing is drawn
    uint32_t fHidden, fLit;
    bool fTurnsOnly = false, fScalesOnly = false; // what is left may be larger
    float fModelReach = 1;                        // half the model's size, with a margin
    float fTurnRadius = 0;
    std::vector<Handle> fHandles;
    QelSSEMatrix fToEye;    // from the model to the viewer's axes
    float fPixels;          // on the screen
    float4 fAnchor, fPlace; // the object's middle, in the world and on the screen
};
