// A place where shapes are lit and photographed: a thin layer over the ray tracer's own interface.
// It shows what a client does, in the order in which it does it.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "host/samples/Shape.h"
#include "zyn/zyn.h"

using Color = std::array<float, 4>;

// Gives the colour at u and v from 0 to 1; v runs down the image.
using Painting = std::function<Color(float u, float v)>;

// Everything throws std::runtime_error when the library can't make what is asked for.
class Studio {
public:
    Studio();

    using Material = ZYN::Ref<ZYN::IShader>;
    Material MakeMaterial(const Color& diffuse);
    void SetReflectedSurroundings(const Material& material, const ZYN::Ref<ZYN::ITexture2D>& image);
    ZYN::Ref<ZYN::ITexture2D> Paint(int width, int height, Painting painting);

    // One model may stand in several places.
    using Model = ZYN::Ref<ZYN::IGeometry>;
    Model MakeModel(Shape shape) { return MakeModel(std::move(shape), kOrdinaryFaces); }

    void Place(const Model& model, const Material& material, const QelVector3& at = {0, 0, 0},
               float turnDegrees = 0, float scale = 1);
    void Place(Shape shape, const Material& material, const QelVector3& at = {0, 0, 0},
               float turnDegrees = 0) {
        Place(MakeModel(std::move(shape)), material, at, turnDegrees);
    }
    // Not seen itself: only the shadows on it are.
    void PlaceShadowCatcher(Shape shape, const Material& material);

    // `radius` makes the shadows soft.
    void AddLamp(const QelVector3& position, float radius, const Color& color);
    // Light from everywhere: an image of the whole surroundings, `isSeen` behind the scene too.
    void AddSurroundings(const ZYN::Ref<ZYN::ITexture2D>& image, bool isSeen);
    void AddGlowingSurfaces(); // what "Emissive" materials give
    void SetBackground(const Color& color);

    void LookFrom(const QelVector3& eye, const QelVector3& at, float fieldOfView);

    // RGBA, top row first, colours not multiplied with alpha.
    std::vector<float> Photograph(int width, int height, int passes);

private:
    template <class Interface>
    ZYN::Ref<Interface> Make(ZYN::Ref<Interface> object, const char* what) const;
    Model MakeModel(Shape shape, uint32_t faceFlags);
    ZYN::Ref<ZYN::IGeometryInst> AddInstance(const Model& model, const Material& material);

    static constexpr uint32_t kOrdinaryFaces = ZYN::FACE_CASTS_SHADOWS | ZYN::FACE_RECEIVES_SHADOWS;

    struct Arrays;
    std::vector<std::shared_ptr<Arrays>> fArrays; // the library points into them
    ZYN::Ref<ZYN::IContext> fContext;
    ZYN::Ref<ZYN::IScene> fScene;
    ZYN::Ref<ZYN::IGeometryGroupInst> fRoot;
    ZYN::Ref<ZYN::ILightCollection> fLights;
    QelVector3 fEye = {0, 0, 1};
    QelVector3 fAt = {0, 0, 0};
    float fFieldOfView = 30; // degrees, from top to bottom
};
