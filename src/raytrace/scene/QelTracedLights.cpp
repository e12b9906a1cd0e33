#include "raytrace/scene/QelTracedLights.h"

#include <cmath>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "math/QelVector.h"
#include "raytrace/QelRaytraceRequest.h"
#include "raytrace/look/QelTracedLook.h"
#include "raytrace/look/QelTracedObjects.h"
#include "records/QelDisplayList.h"
#include "records/QelLight.h"
#include "records/QelRenderState.h"
#include "scene/displaylist/QelDLNodes.h"
#include "scene/displaylist/QelDLWalk.h"
#include "scene/lights/QelLights.h"

namespace {

constexpr int kSamples = 36;

// How far the softest light reaches: a share of the scene's size, or of the way to an infinite one.
constexpr float kRadiusPerSoftness = 1 / 50.0f;
constexpr float kInfiniteRadiusPerSoftness = 4 / 100.0f;

// A draft has one sample for each pixel: what needs many would only be grain.
bool IsDraft(const QelRaytraceRequest& request) {
    return request.renderState.renderQuality != kRenderQualityFinal;
}

class LightMaker {
public:
    LightMaker(const QelRaytraceRequest& request, ZYN::IContext& context, const ZYN::IScene& scene)
        : fContext(context),
          fScene(scene),
          fShadows(request.settings.render_shadows),
          fIsDraft(IsDraft(request)),
          fSceneSize(QelTracedSceneSize(request)) {}

    // Null for a light of a kind that shines nowhere.
    ZYN::Ref<ZYN::ILight> Make(const QelLight& light) const {
        switch (light.type) {
            case kQelLightInfinite:
                return MakeInfinite(light);
            case kQelLightPoint:
                return MakePoint(light);
            case kQelLightSpot:
                return MakeSpot(light);
            case kQelLightImageBased:
                return MakeSurroundings(light);
            default:
                return nullptr;
        }
    }

private:
    template <class Light>
    ZYN::Ref<Light> Create(const char* className, const QelLight& light) const {
        ZYN::Ref<Light> made(fContext.createLight(className));
        if (!made) QelLogPrint("\tZYN: ERROR!! Cannot add light!\n");
        QelMade(made)->setSamples(kSamples);
        made->setCastsShadows(fShadows && light.isOn);
        return made;
    }

    template <class Light>
    static void Color(Light* made, const QelLight& light) {
        made->setColor(light.intensity * light.color.x, light.intensity * light.color.y,
                       light.intensity * light.color.z);
        made->setTransparentShadows(true);
    }

    // Spot and point lights have a place in the scene.
    template <class Light>
    void Place(Light* made, const QelLight& light) const {
        Color(made, light);
        made->setPosition(light.position.x, light.position.y, light.position.z);
        made->setRadius(fIsDraft ? 0 : light.softness * kRadiusPerSoftness * fSceneSize);
        if (light.attenuationOn)
            made->setDistanceRange(light.attenuationInner, light.attenuationOuter);
        else
            made->setDistanceRange(0, 0);
    }

    template <class Light>
    static void Aim(Light* made, const QelLight& light) {
        QelVector3 direction = light.target - light.position;
        if (!QEL_ASSERT(!(Dot(direction, direction) < 1e-6f),
                        light.type == kQelLightSpot ? "Cannot normalize spot light direction"
                                                    : "Cannot normalize infinite light direction"))
            direction = {0, 0, 1};
        direction = Normalized(direction);
        made->setDirection(direction.x, direction.y, direction.z);
    }

    ZYN::Ref<ZYN::ILight> MakeInfinite(const QelLight& light) const {
        QelLogPrint("\tZYN: Adding infinite light!\n");
        const auto made = Create<ZYN::IDirectionalLight>("DirectionalLight", light);
        Aim(made.get(), light);
        Color(made.get(), light);
        made->setRadius(fIsDraft ? 0 : light.softness * kInfiniteRadiusPerSoftness);
        return made;
    }

    ZYN::Ref<ZYN::ILight> MakePoint(const QelLight& light) const {
        const auto made = Create<ZYN::IPointLight>("PointLight", light);
        Place(made.get(), light);
        return made;
    }

    ZYN::Ref<ZYN::ILight> MakeSpot(const QelLight& light) const {
        const auto made = Create<ZYN::ISpotLight>("SpotLight", light);
        Aim(made.get(), light);
        Place(made.get(), light);
        made->setConeAngles(light.falloff, light.hotspot,
                            light.spotExponentOn ? light.spotExponent : 0);
        return made;
    }

    ZYN::Ref<ZYN::ILight> MakeSurroundings(const QelLight& light) const {
        const auto made = Create<ZYN::ISphericalEnvIBLLight>("SphericalEnvIBLLight", light);
        made->setBackground(fScene.getBackground2());
        made->setParameter("Steady", fIsDraft);
        return made;
    }

    ZYN::IContext& fContext;
    const ZYN::IScene& fScene;
    const bool fShadows;
    const bool fIsDraft;
    const float fSceneSize;
};

// The light of a node, where the node places it.
std::optional<QelLight> PlacedLight(const QelDLNode& node) {
    const QelLight* light = QelDLLightOf(node);
    if (!light) return std::nullopt;
    QelLight placed = *light;
    placed.transform = node.matrix;
    return placed;
}

} // namespace

std::optional<QelLight> QelFindTracedSurroundingsLight(const QelRaytraceRequest& request) {
    const QelDLNode* node = QelDLGetSurroundingsNode(&request.displayList);
    if (!node) return std::nullopt;
    return QelLightCopyWithFiniteColor(*PlacedLight(*node));
}

void QelLoadTracedLights(const QelRaytraceRequest& request, bool printPreview,
                         ZYN::IContext& context, const ZYN::IScene& scene,
                         ZYN::ILightCollection* lights) {
    QelLogPrint("\tZYN: Loading Lights...\n");
    lights->clearLights();
    // Without shadows a draft stands in for OpenGL, where glowing surfaces light nothing either.
    // Those that are shown without light only glow to keep their colour.
    const bool canGlow = request.settings.face_style != k3DStyleUnlitTexture &&
                         QelDescribeShownMeshes(request.settings) != QelShownMeshes::None;
    if (canGlow && (!IsDraft(request) || request.settings.render_shadows)) {
        const ZYN::Ref<ZYN::IMeshLight> glow = QelMade(scene.getMeshLight());
        glow->setTransparentShadows(true);
        lights->addLight(glow);
    }

    const LightMaker maker(request, context, scene);
    const auto add = [&](const QelLight& light) {
        if (!light.specularOn) return;
        if (const auto made = maker.Make(QelLightCopyWithWorldPosition(light)))
            lights->addLight(made);
    };
    if (printPreview) {
        QelLogPrint("\tZYN: Geometry Preview mode - adding default lights...\n");
        QEL_ASSERT(request.defaultLights);
        for (const QelLight* light = request.defaultLights; light; light = light->next)
            add(*light);
        return;
    }
    QelLogPrint("\tZYN: Adding display list lights...\n");
    for (const QelDLNode* node : QelDLWalk(request.displayList.rootNode)) {
        if (const std::optional<QelLight> light = PlacedLight(*node)) add(*light);
    }
}
