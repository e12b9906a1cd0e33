// The panel that shapes an extrusion. It has two faces, of which the host shows one: a ring that
// twists with areas that bend, taper and extrude inside it; or two half rings for the angles of
// bevel and inflation, each with an icon for its strength.
#pragma once

#include "overlay/controls/QelPanel.h"
#include "overlay/styles/QelControlStyles.h"
#include "records/controls/QelDrevaneControlState.h"

class QelDrevaneControlWidget {
public:
    QelDrevaneControlWidget(const QelControlFrame& frame, const float4& anchor,
                            const QelDrevaneControlState& state,
                            const DrevaneControlStyleSheet& style);

    void Draw() const { fPanel.Draw(fFrame.Pixels(1.5f)); }

private:
    using Ring = DrevaneControlStyleSheet::Ring;
    using Icon = DrevaneControlStyleSheet::Icon;
    struct Turn; // how a ring is to be read

    // The colour of a handle's part, faint while the pointer is over another one.
    float4 Color(uint32_t handle, const QelColorPair& colors) const;
    float4 PictureColor(uint32_t handle, const float4& color) const; // none in a hit test
    float4 WashColor(uint32_t handle) const;                         // behind a handle

    // A ring is an area with a meter on it, which shows the angle.
    void AddRing(const Ring& ring, const Turn& turn, const float4& color);
    void AddMeter(uint32_t handle, const Ring& ring, const Turn& turn, float angle);

    // One face of the panel
    void AddTwist();
    void AddBend();
    void AddTaper();
    void AddExtrude();

    // The other
    void AddBevel();
    void AddInflation();
    void AddArrows(uint32_t handle, const Icon& icon, const QelVector3& from, const QelVector3& to,
                   float degrees);

    void Register() const;

    const QelControlFrame& fFrame;
    const QelDrevaneControlState& fState;
    const DrevaneControlStyleSheet& fStyle;
    const QelControlParts fParts;
    QelPanel fPanel;
};
