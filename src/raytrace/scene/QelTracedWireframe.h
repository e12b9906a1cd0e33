// A model's edges and the outline of a cut as thin tubes, and its vertices as small balls.
#pragma once

#include "raytrace/look/QelTracedLook.h"
#include "zyn/zyn.h"

class QelTracedMaterials;
struct QelRaytraceRequest;

class QelTracedWireframe {
public:
    // Whether the request asks for others than those that were loaded, on the same meshes.
    bool HasChanged(const QelRaytraceRequest& request) const;

    bool HasOtherCut(const QelRaytraceRequest& request) const;

    // Replaces the scene's tubes and balls. Throws qel_exception without memory.
    void Load(const QelRaytraceRequest& request, const QelTracedMaterials& materials,
              const ZYN::Ref<ZYN::ILightCollection>& lights, ZYN::IContext& context,
              ZYN::IScene* scene);

    // Gives those that have a colour of their own the present one.
    void UpdateColors(const QelRaytraceRequest& request, bool printPreview) const;

    void Clear();

private:
    QelTracedLineStyle fEdges;
    QelTracedLineStyle fPoints;
    QelTracedCutMarks fCut;
    ZYN::Ref<ZYN::IShader> fEdgeShader;
    ZYN::Ref<ZYN::IShader> fPointShader;
    ZYN::Ref<ZYN::IShader> fOutlineShader;
};
