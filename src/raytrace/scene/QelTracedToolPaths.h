// The plastic that a 3D printer is going to lay down, thread by thread, in place of the meshes.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "records/QelTypes.h"
#include "zyn/zyn.h"

class QelPrinterCode;
class QelPrinterCodeCommand;
class QelTracedMaterials;
struct QelRaytraceRequest;

class QelTracedToolPaths {
public:
    // Whether the request has other printer codes, places or colours than those that were loaded.
    bool HasChanged(const QelRaytraceRequest& request) const;

    // Replaces the scene's tubes and the shaders of the tools. `visibleKinds` as in
    // QelTracedContents::visibleTools. Throws qel_exception without memory.
    void Load(const QelRaytraceRequest& request, uint32_t visibleKinds,
              QelTracedMaterials* materials, const ZYN::Ref<ZYN::ILightCollection>& lights,
              ZYN::IContext& context, ZYN::IScene* scene);

    void Clear() { fJob = {}; }

private:
    // One mesh's printer code, as far as it can be used.
    struct Print {
        const QelPrinterCode* code;
        const void* commands;
        size_t commandCount;
        size_t content;    // changes with its points and tools
        float threadWidth; // in scene units, as the next
        float layerHeight;

        bool operator==(const Print&) const = default;
    };
    // All that the tubes are made from.
    struct Job {
        std::vector<Print> prints;
        std::vector<std::array<float, 3>> toolColors;
        std::array<int32_t, 3> kindMaterials = {};
        std::array<float, 16> toScene = {}; // from the printer's millimetres, column by column
        int upAxis = 1;

        bool operator==(const Job&) const = default;
    };
    static Job Describe(const QelRaytraceRequest& request);
    static std::vector<Print> FindPrints(const QelRaytraceRequest& request);

    Job fJob;
};
