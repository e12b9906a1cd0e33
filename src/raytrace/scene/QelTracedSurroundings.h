// What lies around and behind the scene. The ray tracer has three backgrounds: what the camera
// sees, what reflections see, and what the scene is lit by.
#pragma once

#include "zyn/zyn.h"

class QelTracedMaterials;
class QelTracedTextures;
struct QelRaytraceRequest;
struct QelTracedLook;

class QelTracedSurroundings {
public:
    // Makes the backgrounds. The preview of a material has plain ones, for which no image is fetched
    // and prepared. Throws qel_exception without memory.
    QelTracedSurroundings(bool isPreview, ZYN::IContext& context);

    // In place of the backgrounds that the scene has.
    void ShowIn(ZYN::IScene* scene) const;

    // Shows the images, colours and brightness that the host's scene has now, and turns them with
    // it, in the mirroring materials too.
    void Update(const QelRaytraceRequest& request, const QelTracedLook& look,
                const QelTracedMaterials& materials, QelTracedTextures* textures) const;

private:
    void UpdateSeen(const QelRaytraceRequest& request, const QelTracedLook& look,
                    const ZYN::Ref<ZYN::ITexture2D>& light, QelTracedTextures* textures) const;

    bool fIsPreview;
    ZYN::Ref<ZYN::IBackgroundShader> fSeen;
    ZYN::Ref<ZYN::IBackgroundShader> fReflected;
    ZYN::Ref<ZYN::IBackgroundShader> fLighting;
};
