// What is shown in place of the scene's materials while the host previews the shape of a mesh, and
// the noise that makes a print preview look printed.
#pragma once

#include <cstdint>
#include <vector>

#include "records/QelMaterial.h"
#include "records/previews/QelVolumeNoiseDisplay.h"

struct QelSceneInput;

enum class QelPreviewMode : uint8_t { kNone, kGeometry, kPrint };

class QelPreviewMaterials {
public:
    // Before each frame.
    void Refresh(const QelSceneInput& scene);

    QelPreviewMode Mode() const { return fMode; }
    // The material in place of number `index`; null: the scene's own.
    const QelMaterial* Get(int index) const;
    // Off unless a print is previewed.
    const QelVolumeNoiseDisplay& Noise() const { return fNoise; }

private:
    QelPreviewMode fMode = QelPreviewMode::kNone;
    std::vector<QelMaterial> fMaterials;
    QelVolumeNoiseDisplay fNoise = {};
};
