// Draws the volumes of a scene. It has to be told when the host changes their images; everything
// else is kept from frame to frame. A context must be current for all of this, the destructor
// included.
#pragma once

#include <map>
#include <memory>
#include <span>
#include <vector>

#include "gl/cut/QelCutSides.h"
#include "gl/frame/QelGLTarget.h"
#include "gl/frame/QelGLView.h"
#include "gl/frame/QelSceneInput.h"
#include "gl/volume/QelCgVolumeShader.h"
#include "gl/volume/QelTransferTexture.h"
#include "gl/volume/QelVolumeBoxes.h"
#include "gl/volume/QelVolumePicture.h"
#include "gl/volume/QelVolumeTexture.h"

class QelGLVolumeRenderer {
public:
    // All volumes, and with a cross-section both sides of it and the face where it cuts them open.
    // In k3DStyleVolumeFromSurface every mesh counts as a volume. The depth of the frame holds the
    // volumes' boxes afterwards, which hide what is drawn behind them. With `view.cut` there are
    // surfaces on the other side, and the depth stays theirs.
    void Draw(const QelSceneInput& scene, const QelGLView& view, const QelGLTarget& target);

    // The host has changed one image, or removed it: then the id is the complement of what it was.
    // A key without a name stands for all names.
    void UpdateTexture(const QelSceneInput& scene, const QelTextureKey& key);

    // The host has changed all of them. No context is needed: the next frame frees them.
    void Invalidate() { fAreStale = true; }

private:
    struct Volume {
        const QelVolumeTexture* images; // as the host has them; null when it has none
        const QelVolumeTexture* plain;  // null unless a side shows the surface
        QelBoundingBox9 box;
        QelSSEMatrix toWorld;
    };
    struct Frame {
        const QelSceneInput& scene;
        const QelGLCamera& camera;
        QelSSEMatrix toClip;         // from the world
        std::vector<Volume> volumes; // the farthest first
        std::vector<QelCutSide> sides;
        bool besideSurfaces; // which lie in the boxes, and have lines of their own
    };

    static const QelVolumeTexture* TextureFor(const Volume& volume,
                                              const QelRenderSettings& settings);
    std::vector<Volume> FindVolumes(const QelSceneInput& scene, const QelGLView& view,
                                    const QelGLTarget& target);
    const QelVolumeTexture* GetTexture(const QelSceneInput& scene, const QelMesh& mesh,
                                       const QelGLTarget& target);

    static void DrawEdges(const Frame& frame, std::span<const QelPlacedBox> boxes);
    void DrawVolumes(const Frame& frame);
    void DrawSide(const Frame& frame, const QelCutSide& side, const Volume& volume);
    void DrawCutFaces(const Frame& frame);
    void DrawSheet(const Frame& frame, const QelRenderSettings& settings);
    // Sets up all but the matrix. Null when there is nothing to show or no program for it.
    QelCgVolumeShader* SetUpShader(const Frame& frame, const QelRenderSettings& settings,
                                   const Volume& volume, QelVolumeLook::Part part);

    QelVolumePicture fPicture;
    QelVolumeShaders fShaders;
    std::unique_ptr<QelTransferTexture> fTransferTexture;
    std::map<const QelMesh*, std::unique_ptr<QelVolumeTexture>> fTextures;
    std::unique_ptr<QelVolumeTexture> fSurfaceTexture;
    bool fAreStale = false;
};
