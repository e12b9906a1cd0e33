// The shadow maps of all lights, in one texture.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "gl/context/objects/QelGLFramebuffer.h"
#include "gl/context/objects/QelGLTexture.h"
#include "gl/frame/QelDrawItem.h"
#include "gl/frame/QelPassInput.h"
#include "gl/passes/shadows/QelLightView.h"
#include "math/matrix/QelSSEMatrix.h"

class QelGLShadows {
public:
    // Draws the maps anew when they are out of date, and tells the lights where theirs lie. They
    // stay while the camera sees nothing that they don't show.
    void Update(const QelPassInput& pass);

    void Invalidate() { fInputs.clear(); } // the scene or its lights have changed
    void Release();

    // To see what went wrong with a shadow: the maps as greys, the nearest things black, in a part
    // of the viewport's framebuffer.
    void DisplayShadowMap(const QelRect& place) const; // for clients
    // From the world to the clip space of the map that was drawn last. There is one split, 0.
    std::optional<QelSSEMatrix> GetSplitMatrix(int split) const; // for clients

private:
    // The maps of a light, one after the other. Where the light sees nothing there is no view.
    struct Maps {
        size_t light;
        int first;
        std::vector<std::optional<QelLightView>> views;
    };
    static std::vector<Maps> FindMaps(const QelPassInput& pass);
    static std::vector<float> CollectInputs(const QelPassInput& pass, const std::vector<Maps>& maps,
                                            const std::vector<QelDrawItem>& casters);
    bool PrepareAtlas(int quality, const QelGLSupports* supports);
    bool PrepareTints();
    void Draw(const QelPassInput& pass, const std::vector<Maps>& maps,
              const std::vector<QelDrawItem>& casters);
    void DrawMap(const QelPassInput& pass, const std::vector<QelDrawItem>& casters,
                 const QelLightView& view, bool hasTints);

    std::unique_ptr<QelGLTexture2D> fAtlas;
    // What see-through things let pass: all together, and the first one alone.
    struct Tints {
        Tints(int width, int height);
        QelGLTexture2D all, first;
        QelGLRenderbuffer firstDepth;
        QelGLFramebuffer firstFramebuffer;
    };
    std::unique_ptr<Tints> fTints; // null until there are some
    std::unique_ptr<QelGLFramebuffer> fFramebuffer;
    std::optional<QelSSEMatrix> fLastWorldToMap;
    int fQuality = -1;          // that the host asked for last
    bool fIsBroken = false;     // the card has no shadow maps
    std::vector<float> fInputs; // that the maps were drawn for; none: they are out of date
};
