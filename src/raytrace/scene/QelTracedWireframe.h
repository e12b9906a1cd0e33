// A model's edges and the outline of a cut as thin tubes, and its vertices as small balls.
#pragma once

#include "raytrace/look/QelTracedLook.h"
#include "zyn/zyn.h"

class QelTracedMaterials;
struct QelRaytraceRequest;

class QelTracedWireframe {
public:
    // Whether the request asks for others than those that were loaded.
    bool HasChanged(const QelRaytraceRequest& request) const;

    // The meshes that they lie on have changed.
    void Outdate() { fIsOutdated = true; }

    // Makes them anew and shows them. Throws qel_exception without memory.
    void Load(const QelRaytraceRequest& request, const QelTracedMaterials& materials,
              const ZYN::Ref<ZYN::ILightCollection>& lights, ZYN::IContext& context,
              ZYN::IScene* scene);

    // In place of the tubes and balls that the scene has. Valid after Load().
    void ShowIn(ZYN::IScene* scene) const { scene->setPrimitiveCollection(fCollection); }

    // Gives those that have a colour of their own the present one.
    void UpdateColors(const QelRaytraceRequest& request, bool printPreview) const;

    void Clear();

private:
    bool fIsOutdated = true;
    QelTracedLineStyle fEdges;
    QelTracedLineStyle fPoints;
    QelTracedCutMarks fCut;
    ZYN::Ref<ZYN::IShader> fEdgeShader;
    ZYN::Ref<ZYN::IShader> fPointShader;
    ZYN::Ref<ZYN::IShader> fOutlineShader;
    ZYN::Ref<ZYN::IPrimitiveCollection> fCollection; // kept, since it knows how it was sorted
};
