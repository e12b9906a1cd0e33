// What rays find on a model before there is any light: how far away it is, and how its surface is
// turned. The model of an OBJ file stands in both pictures twice.
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "host/Arguments.h"
#include "host/images/PngFile.h"
#include "host/samples/Studio.h"
#include "zyn/ray/HitAttributes.h"
#include "zyn/ray/Ray.h"
#include "zyn/ray/Shader.h"

namespace {

constexpr int kWidth = 960, kHeight = 540, kPasses = 16;
constexpr float kNearest = 7.8f, kFarthest = 11; // where the models stand

// From white to black, the colour of the background.
ZYN::float4 ShowDistance(const ZYN::Ray& ray, const ZYN::HitAttributes& hit) {
    const float distance = ZYN::length(hit.mPosition - ray.mOrigin);
    return ZYN::float4((kFarthest - distance) / (kFarthest - kNearest));
}

// x, y and z from -1 to 1 as red, green and blue.
ZYN::float4 ShowNormal(const ZYN::Ray&, const ZYN::HitAttributes& hit) {
    return (hit.mNormal + ZYN::float4(1.0f)) * 0.5f;
}

class SurfaceShader : public ZYN::Shader {
public:
    using View = decltype(&ShowNormal);
    explicit SurfaceShader(View view) : fView(view) {}

    ZYN::ShadedColor shade(const ZYN::Ray& ray, const ZYN::HitAttributes& hit,
                           ZYN::RenderContext&) const override {
        return {fView(ray, hit), {1, 1, 1, 0}};
    }
    uint32_t getRequiredAttributes() const override { return ZYN::VERTEX_NORMAL; }

private:
    const View fView;
};

void TakePicture(const std::string& model, SurfaceShader::View view, const std::string& path) {
    Studio studio;
    const Studio::Material material = new SurfaceShader(view);
    const Studio::Model twice = studio.MakeModel(LoadShape(model, 2.6f));
    studio.Place(twice, material, {-1.5f, 0, 0}, 20);
    studio.Place(twice, material, {1.6f, 0, -0.8f}, -130, 0.7f);
    studio.LookFrom({0, 2.5f, 9}, {0, 0.9f, 0}, 24);
    studio.SetBackground({0, 0, 0, 1});
    const std::vector<float> pixels = studio.Photograph(kWidth, kHeight, kPasses);
    WritePng(path, kWidth, kHeight, 4, pixels.data());
    std::puts(path.c_str());
}

} // namespace

int main(int count, char** arguments) try {
    const std::string model = count == 2 ? arguments[1] : "";
    if (model.empty() || model == "--help")
        throw std::runtime_error("Usage: quillmere-surfaces model.obj");
    const std::string name = "out/" + std::filesystem::path(model).stem().string();
    std::filesystem::create_directories("out");
    TakePicture(model, ShowDistance, name + "-surfaces-depth.png");
    TakePicture(model, ShowNormal, name + "-surfaces-normals.png");
    return 0;
} catch (...) {
    return ReportError();
}
