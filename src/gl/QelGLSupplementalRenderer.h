// What the engine draws beside QelGLRenderer: controls, drawn styles, backgrounds from between two
// views.
#pragma once

class QelGLSupplementalRenderer {
public:
    virtual ~QelGLSupplementalRenderer() = default;

    // Frees what lies on the graphics card; the next picture brings it back. The context that it
    // was made in must be current.
    virtual void ReleaseGLResources() = 0;
};
