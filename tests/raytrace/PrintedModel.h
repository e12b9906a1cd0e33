// What a slicing host makes of an upright prism: threads along its outline and inside it.
#pragma once

#include <cmath>
#include <memory>

#include "scene/print/QelPrintDefaults.h"
#include "scene/print/QelPrinterCode.h"

class PrintedModel {
public:
    // In millimetres. The printer's origin is the middle of its platform.
    PrintedModel(float threadWidth, float layerHeight) : fWidth(threadWidth), fHeight(layerHeight) {
        QelInitPrintSettings(&code->fSettings);
        QelPrintSettings& made = code->fSettings;
        made.qualityMotion[made.printQuality].ExtrusionWidth = int(std::lround(1000 * threadWidth));
        made.qualityMesh[made.printQuality].LayerThickness = int(std::lround(1000 * layerHeight));
    }

    // Two outlines, and lines that cross those of the layer below.
    void AddBox(const QelVector3& low, const QelVector3& high, int tool = 0, int kind = 0) {
        const int layers = int(std::lround((high.z - low.z) / fHeight));
        for (int layer = 0; layer < layers; ++layer) {
            const float z = low.z + (layer + 0.5f) * fHeight;
            for (const float inset : {0.5f * fWidth, 1.5f * fWidth}) {
                const float x0 = low.x + inset, x1 = high.x - inset;
                const float y0 = low.y + inset, y1 = high.y - inset;
                AddThread({{x0, y0, z}, {x1, y0, z}, {x1, y1, z}, {x0, y1, z}, {x0, y0, z}}, tool,
                          kind);
            }
            AddFill(low, high, z, layer % 2, tool, kind);
        }
    }

    QelPrinterCodeMoveSequenceCommandFDM& AddThread(std::vector<QelVector3> points, int tool = 0,
                                                    int kind = 0) {
        auto thread = std::make_unique<QelPrinterCodeMoveSequenceCommandFDM>(tool);
        thread->fPoints = std::move(points);
        thread->fExtrusionKind = kind;
        auto& added = *thread;
        code->AddCommand(std::move(thread));
        return added;
    }

    const std::unique_ptr<QelPrinterCode> code = std::make_unique<QelPrinterCode>();

private:
    void AddFill(const QelVector3& low, const QelVector3& high, float z, int axis, int tool,
                 int kind) {
        std::vector<QelVector3> points;
        const float inset = 2 * fWidth;
        bool forth = false;
        for (float at = low[axis] + inset + fWidth / 2; at < high[axis] - inset; at += fWidth) {
            forth = !forth;
            for (const bool atEnd : {!forth, forth}) {
                QelVector3 point = {0, 0, z};
                point[axis] = at;
                point[1 - axis] = atEnd ? high[1 - axis] - inset : low[1 - axis] + inset;
                points.push_back(point);
            }
        }
        AddThread(std::move(points), tool, kind);
    }

    const float fWidth;
    const float fHeight;
};
