// The see-through plane that shows where a scene is cut.
#pragma once

#include <array>

#include "records/QelTypes.h"
#include "zyn/zyn.h"

struct QelRaytraceRequest;
struct QelTracedCutMarks;

class QelTracedSheet {
public:
    // Adds the plane to a scene's meshes. Throws qel_exception without memory.
    void Load(const QelTracedCutMarks& marks, ZYN::IContext& context,
              ZYN::IGeometryGroupInst* meshes);

    void UpdateColor(const QelRaytraceRequest& request) const;

    // Only when no scene shows the plane any more.
    void Clear() { fShader = nullptr; }

private:
    std::array<QelVector3, 4> fCorners;
    ZYN::Ref<ZYN::IShader> fShader;
};
