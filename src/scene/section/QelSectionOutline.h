// The lines where the cross-section cuts the meshes of a display list.
#pragma once

#include <vector>

#include "math/float4.h"
#include "records/QelDisplayList.h"

struct QelSectionLine {
    QelVector3 from, to;
};

// In the space of the plane, which is the scene's. Ground planes, volumes and hidden objects have
// no outline. Large meshes use all cores.
std::vector<QelSectionLine> QelComputeSectionOutline(QelDLNode* root, const float4& plane);

// Keeps the lines between frames, since cutting a large scene takes longer than drawing it.
class QelSectionOutline {
public:
    const std::vector<QelSectionLine>& Get(const QelDisplayList& list, const float4& plane);

    void Invalidate() { fList = nullptr; } // after a change of the meshes

private:
    const QelDisplayList* fList = nullptr; // that the lines belong to; null: none
    float4 fPlane = float4(0.0f);
    std::vector<QelSectionLine> fLines;
};
