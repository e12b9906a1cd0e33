// The see-through plane that shows where a scene is cut.
#pragma once

#include <array>
#include <optional>

#include "records/QelTypes.h"
#include "zyn/zyn.h"

struct QelRaytraceRequest;

class QelTracedSheet {
public:
    // Adds the plane with these corners to a scene's meshes. Throws qel_exception without memory.
    void Load(const std::optional<std::array<QelVector3, 4>>& corners, ZYN::IContext& context,
              ZYN::IGeometryGroupInst* meshes);

    void UpdateColor(const QelRaytraceRequest& request) const;

    // Only when no scene shows the plane any more.
    void Clear() { fShader = nullptr; }

private:
    std::array<QelVector3, 4> fCorners;
    ZYN::Ref<ZYN::IShader> fShader;
};
