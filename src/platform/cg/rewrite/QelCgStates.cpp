#include "platform/cg/rewrite/QelCgStates.h"

#include <algorithm>
#include <map>

namespace {

struct State {
    std::string_view path, name; // #: a number, ~: what is done to a matrix
};
constexpr State kStates[] = {
    {"matrix.mvp~", "gl_ModelViewProjectionMatrix~"},
    {"matrix.modelview~", "gl_ModelViewMatrix~"},
    {"matrix.modelview[0]~", "gl_ModelViewMatrix~"},
    {"matrix.projection~", "gl_ProjectionMatrix~"},
    {"matrix.texture[#]~", "gl_TextureMatrix~[#]"},
    {"light[#].ambient", "gl_LightSource[#].ambient"},
    {"light[#].diffuse", "gl_LightSource[#].diffuse"},
    {"light[#].specular", "gl_LightSource[#].specular"},
    {"light[#].position", "gl_LightSource[#].position"},
    {"lightmodel.ambient", "gl_LightModel.ambient"},
    {"material.ambient", "gl_FrontMaterial.ambient"},
    {"material.diffuse", "gl_FrontMaterial.diffuse"},
    {"material.specular", "gl_FrontMaterial.specular"},
    {"material.emission", "gl_FrontMaterial.emission"},
};
constexpr State kMatrixForms[] = {{"", "Transpose"},
                                  {".transpose", ""},
                                  {".inverse", "InverseTranspose"},
                                  {".invtrans", "Inverse"}};

std::string replaced(std::string_view text, char sign, std::string_view by) {
    std::string result(text);
    const size_t at = result.find(sign);
    return at == std::string::npos ? result : result.replace(at, 1, by);
}

std::map<std::string, std::string> listStates() {
    constexpr int kNumbers = 8; // of lights and of texture matrices
    std::map<std::string, std::string> states;
    for (const State& state : kStates)
        for (const State& form : kMatrixForms)
            for (int i = 0; i < kNumbers; ++i)
                states[replaced(replaced(state.path, '~', form.path), '#', std::to_string(i))] =
                    replaced(replaced(state.name, '~', form.name), '#', std::to_string(i));
    return states;
}

const std::map<std::string, std::string>& allStates() {
    static const std::map<std::string, std::string> states = listStates();
    return states;
}

} // namespace

std::string QelFindCgState(std::string_view path) {
    const auto found = allStates().find(std::string(path));
    return found == allStates().end() ? "" : found->second;
}

bool QelBeginsCgState(std::string_view start) {
    return std::ranges::any_of(allStates(),
                               [&](const auto& state) { return state.first.starts_with(start); });
}
