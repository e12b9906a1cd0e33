// Decides the look of the faces that a pass draws: materials, one colour, or ids.
#pragma once

struct QelDrawItem;

class QelMaterialBinder {
public:
    // Unbinds: the programs, the textures on their units and the fixed-function state.
    virtual ~QelMaterialBinder() = default;

    // Sets up the style for a mesh. Call it before Bind(), outside glBegin and glEnd.
    virtual void Begin(const QelDrawItem& item) = 0;

    // Makes a material of the display list current. False: leave its faces out.
    virtual bool Bind(int material) = 0;

    // After Bind(): whether faces are to look flat, but the program can't see to that by itself.
    virtual bool WantsFaceNormals() const { return false; }
};
