#include "multipass/QelMultiPassRenderer.h"

#include <GL/glew.h>

#include <cmath>

#include "base/QelLog.h"
#include "base/QelText.h"
#include "gl/context/QelGLDebugGroup.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelShaderText.h"
#include "multipass/QelLogNodePicture.h"
#include "multipass/QelMultiPassUniforms.h"

namespace {

// A part of a texture over a part of the viewport.
struct Quad {
    float left = -1, top = -1, right = 1, bottom = 1; // -1 to 1; the top row is the lowest
    float uLeft = 0, vTop = 0, uRight = 1, vBottom = 1;

    void Draw() const {
        glBegin(GL_QUADS);
        glTexCoord2f(uLeft, vTop);
        glVertex2f(left, top);
        glTexCoord2f(uRight, vTop);
        glVertex2f(right, top);
        glTexCoord2f(uRight, vBottom);
        glVertex2f(right, bottom);
        glTexCoord2f(uLeft, vBottom);
        glVertex2f(left, bottom);
        glEnd();
    }
};

// The tile's part of the square, where the tile lies in the window.
Quad ResultQuad(const QelMultiPassTile& tile, const QelMultiPassFrame::Window& window) {
    const auto inSquare = [&](int at, int begin) {
        return float(at - begin) / QEL_MULTI_PASS_BUFFER_SIZE;
    };
    const auto inWindow = [](int at, double begin, double end) {
        return float(2 * (at - begin) / (end - begin) - 1);
    };
    Quad quad;
    quad.left = inWindow(tile.tile.left, window.left, window.right);
    quad.right = inWindow(tile.tile.right, window.left, window.right);
    quad.top = inWindow(tile.tile.top, window.top, window.bottom);
    quad.bottom = inWindow(tile.tile.bottom, window.top, window.bottom);
    quad.uLeft = inSquare(tile.tile.left, tile.square.left);
    quad.uRight = inSquare(tile.tile.right, tile.square.left);
    quad.vTop = inSquare(tile.tile.top, tile.square.top);
    quad.vBottom = inSquare(tile.tile.bottom, tile.square.top);
    return quad;
}

// Narrows the viewport, which shows the whole window, to a tile.
void ShowOnly(const QelRect& tile, const QelMultiPassFrame::Window& window) {
    GLint view[4];
    glGetIntegerv(GL_VIEWPORT, view);
    const auto [x, y, width, height] = view;
    const auto inView = [](int at, double begin, double end, int size) {
        return int(std::lround((at - begin) / (end - begin) * size));
    };
    const int left = inView(tile.left, window.left, window.right, width);
    const int right = inView(tile.right, window.left, window.right, width);
    const int top = inView(tile.top, window.top, window.bottom, height);
    const int bottom = inView(tile.bottom, window.top, window.bottom, height);
    glViewport(x + left, y + top, right - left, bottom - top);
}

template <typename Value>
const Value* FindValue(const std::vector<QelMultiPassParameter>& parameters, const char* name) {
    for (const QelMultiPassParameter& parameter : parameters)
        if (QelStringEqualNoCase(parameter.name, name)) return std::get_if<Value>(&parameter.value);
    return nullptr;
}

} // namespace

// The walk over the nodes. Each first has those run that it reads from, then runs its kernel once
// for each of its outputs.
struct QelMultiPassRenderer::Run {
    QelMultiPassRenderer& renderer;
    const QelMultiPassFrame& frame;
    const QelMultiPassTile tile;

    enum class State { kWaiting, kRunning, kDone };
    std::vector<State> states;
    std::vector<uint32_t> results; // textures by connection

    Run(QelMultiPassRenderer& renderer, const QelMultiPassFrame& frame, const QelRect& tile)
        : renderer(renderer),
          frame(frame),
          tile(tile),
          states(renderer.fGraph.nodes.size()),
          results(renderer.fGraph.connections.size(), kQelGLNoObject) {}

    void RunNode(int index);
    void DrawOutput(const QelWorkNode& node, int connection);
    void RunKernel(const QelWorkNode& node, bool isResult);
    void RunScene(const QelWorkNode& node, bool isResult);
    void RunProgram(const QelWorkNode& node, bool isResult);
    void MixEightViews(const QelWorkNode& node, bool isResult);
    void DrawQuad(bool isResult) const;
    void DrawPen(bool isResult) const;
    uint32_t FindInput(const QelWorkNode& node, const std::string& name) const;
};

void QelMultiPassRenderer::Render(const QelMultiPassFrame& frame, const QelRect& tile) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT |
                                         GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT);
    QelXMLLogPrint("XMLMULTIPASS: Setting up for rendering a tile of  (LRTB) [%d %d] [%d %d]\n",
                   tile.left, tile.right, tile.top, tile.bottom);
    PrepareCanvases(frame);
    Run run(*this, frame, tile);
    run.RunNode(fGraph.root);
    QelXMLLogPrint("Evaluated Quillmere Pixels! Render Pass is Done!\n");
}

void QelMultiPassRenderer::PrepareCanvases(const QelMultiPassFrame& frame) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT);
    const QelGLFramebufferGuard framebuffer;
    for (const QelMultiPassConnection& connection : fGraph.connections) {
        const int kernel = fGraph.nodes[size_t(connection.to)].kernel;
        if (kernel < 0) continue;
        if (const auto* input = fGraph.kernels[size_t(kernel)].FindInput(connection.input)) {
            const size_t target = FindTarget(input->sampler);
            fCanvases.try_emplace({connection.to, target}, fGraph.targets[target]);
        }
    }
    // Where the read-back inverts the alpha, 1 means that nothing was drawn.
    const bool inverted = frame.buffer->pixels && frame.postProcessing & kQelPostProcessInvertAlpha;
    glClearColor(0, 0, 0, inverted ? 1 : 0);
    glClearDepth(1);
    glDepthMask(GL_TRUE);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    for (const auto& [place, canvas] : fCanvases) {
        canvas.framebuffer.bind();
        glViewport(0, 0, canvas.colors.width(), canvas.colors.height());
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
}

// The graph has one for each sampler that a connection fills.
size_t QelMultiPassRenderer::FindTarget(const std::string& sampler) const {
    size_t target = 0;
    while (!QelStringEqualNoCase(fGraph.targets.at(target).name, sampler))
        ++target;
    return target;
}

QelCgShader* QelMultiPassRenderer::GetProgram(size_t index) {
    std::unique_ptr<QelCgShader>& program = fPrograms[index];
    if (program) return program.get();
    const QelMultiPassKernel& kernel = fGraph.kernels[index];
    if (kernel.language != QelShadingLanguage::kOther) {
        const auto vertex = QelLoadShaderText(fProvider, kernel.vertexFile.c_str(), true);
        const auto fragment = QelLoadShaderText(fProvider, kernel.fragmentFile.c_str(), true);
        if (vertex && fragment && kernel.language == QelShadingLanguage::kGLSL)
            program = QelCgShader::FromGLSL(*vertex, *fragment);
        else if (vertex && fragment)
            program = QelCgShader::FromCg(*vertex, kernel.vertexEntry.c_str(), *fragment,
                                          kernel.fragmentEntry.c_str());
    }
    if (!program) QelXMLLogPrint("!!!! ERROR: could not prep custom shader!\n");
    return program.get();
}

void QelMultiPassRenderer::Run::RunNode(int index) {
    const QelMultiPassGraph& graph = renderer.fGraph;
    const QelWorkNode& node = graph.nodes[size_t(index)];
    State& state = states[size_t(index)];
    if (state == State::kRunning) {
        QelXMLLogPrint("ERROR: The node '%s' waits for its own result!\n", node.name.c_str());
        return;
    }
    if (state == State::kDone) return;
    state = State::kRunning;
    for (const int input : node.inputs)
        RunNode(graph.connections[size_t(input)].from);
    if (node.kernel >= 0)
        for (const int output : node.outputs)
            DrawOutput(node, output);
    else if (node.inputs.empty())
        QelLogPrint("ERROR: No inputs found to quillmerePixels node, nothing was evaluated!\n");
    state = State::kDone;
}

void QelMultiPassRenderer::Run::DrawOutput(const QelWorkNode& node, int index) {
    const QelMultiPassGraph& graph = renderer.fGraph;
    const QelMultiPassConnection& connection = graph.connections[size_t(index)];
    if (!QelStringEqualNoCase(connection.output, "result")) {
        QelXMLLogPrint(
            "ERROR: The only supported output right now is 'result', error while trying to "
            "evaluate output '%s'\n",
            connection.output.c_str());
        return;
    }
    const QelWorkNode& reader = graph.nodes[size_t(connection.to)];
    if (reader.kernel < 0) {
        RunKernel(node, true);
        return;
    }
    const QelMultiPassImageInput* input =
        graph.kernels[size_t(reader.kernel)].FindInput(connection.input);
    if (!input) {
        QelXMLLogPrint(
            "ERROR: Cannot find a connected kernel input (From Node '%s' to Node '%s', Input Field "
            "Name: %s)!\n",
            node.name.c_str(), reader.name.c_str(), connection.input.c_str());
        return;
    }
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT);
    const QelGLFramebufferGuard framebuffer;
    const QelMultiPassCanvas& canvas =
        renderer.fCanvases.at({connection.to, renderer.FindTarget(input->sampler)});
    canvas.framebuffer.bind();
    constexpr int kSide = QEL_MULTI_PASS_BUFFER_SIZE;
    const int top = input->slot * kSide;
    glViewport(0, top, kSide, kSide);
    RunKernel(node, false);
    QelLogNodePicture(node.name, {top, 0, top + kSide, kSide});
    results[size_t(index)] = canvas.colors.objectID();
}

void QelMultiPassRenderer::Run::RunKernel(const QelWorkNode& node, bool isResult) {
    const QelMultiPassKernel& kernel = renderer.fGraph.kernels[size_t(node.kernel)];
    QelXMLLogPrint("<<<<<<< EXECUTING KERNEL '%s' OF THE NODE '%s' >>>>>>>> \n",
                   kernel.name.c_str(), node.name.c_str());
    const QelGLDebugGroup group(node.name.c_str());
    switch (kernel.type) {
        case QelMultiPassKernelType::kStandard:
            RunScene(node, isResult);
            break;
        case QelMultiPassKernelType::kCustom:
            RunProgram(node, isResult);
            break;
        case QelMultiPassKernelType::kImage:
            DrawPen(isResult);
            break;
        case QelMultiPassKernelType::kAlioscopy:
            MixEightViews(node, isResult);
            break;
        case QelMultiPassKernelType::kDepth:
        case QelMultiPassKernelType::kNormals:
        case QelMultiPassKernelType::kIntensity:
            break;
    }
    QelGLErrorCheckpoint();
}

void QelMultiPassRenderer::Run::RunScene(const QelWorkNode& node, bool isResult) {
    using Settings = std::shared_ptr<const QelRenderSettings>;
    const float* offset = FindValue<float>(node.parameters, "normalized_horizontal_offset");
    const Settings* own = FindValue<Settings>(node.parameters, "quillmere_render_settings");
    const QelRenderSettings& settings = own ? **own : *frame.settings;

    QelGLCamera camera =
        offset ? frame.camera->MakeOffsetViewCamera(*offset, settings) : *frame.camera;
    QelXMLLogPrint("\tRendering: RENDERING IMAGE WITH HORIZONTAL OFFSET %f\n",
                   double(offset ? *offset : 0));
    camera.SetTileRect(isResult ? tile.tile : tile.square);
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT);
    if (isResult) ShowOnly(tile.tile, frame.window);
    frame.drawScene(camera, settings);
}

void QelMultiPassRenderer::Run::RunProgram(const QelWorkNode& node, bool isResult) {
    QelCgShader* program = renderer.GetProgram(size_t(node.kernel));
    if (!program) return;
    for (const QelMultiPassImageInput& input :
         renderer.fGraph.kernels[size_t(node.kernel)].inputs) {
        const uint32_t texture = FindInput(node, input.name);
        if (texture == kQelGLNoObject)
            QelXMLLogPrint("ERROR: Could not find a necessary parameter '%s' for this kernel!\n",
                           input.name.c_str());
        else if (const auto sampler = program->Find(QelCgStage::kFragment, input.sampler))
            program->SetTexture(sampler, texture);
        else
            QelXMLLogPrint("ERROR! Cannot find a shader parameter %s!\n", input.sampler.c_str());
    }
    QelSetMultiPassUniforms(program, frame, tile);
    program->Bind();
    DrawQuad(isResult);
    program->Unbind();
}

void QelMultiPassRenderer::Run::MixEightViews(const QelWorkNode& node, bool isResult) {
    const uint32_t views = FindInput(node, "view1");
    if (views == kQelGLNoObject) {
        QelXMLLogPrint("ERROR: Could not find a necessary parameter 'view1' for this kernel!\n");
        return;
    }
    if (!renderer.fEightViews.Bind(views, tile, frame.postProcessing & kQelPostProcessInvertAlpha))
        return;
    DrawQuad(isResult);
    renderer.fEightViews.Unbind();
}

// Draws with the bound program, over the square or over the tile's place in the buffer.
void QelMultiPassRenderer::Run::DrawQuad(bool isResult) const {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    glDepthMask(GL_FALSE);
    if (isResult && !frame.buffer->pixels) { // over what the host has drawn on its screen
        glEnable(GL_BLEND);
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    }
    (isResult ? ResultQuad(tile, frame.window) : Quad()).Draw();
}

void QelMultiPassRenderer::Run::DrawPen(bool isResult) const {
    const uint32_t pen = frame.getPenTexture();
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_CURRENT_BIT);
    const QelGLMatrixGuard matrices;
    for (const GLenum matrix : {GL_PROJECTION, GL_TEXTURE, GL_MODELVIEW}) {
        glMatrixMode(matrix);
        glLoadIdentity();
    }
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    if (pen == kQelGLNoObject) {
        QelLogPrint("Textured failed to load onto GPU, sketch rendering would be incorrect!\n");
        glDisable(GL_TEXTURE_2D);
        glColor4f(0, 0, 1, 1);
    } else {
        glEnable(GL_TEXTURE_2D);
        glBindTexture(GL_TEXTURE_2D, pen);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
    }
    // Images of the host begin with their bottom row.
    Quad upright = isResult ? ResultQuad(tile, frame.window) : Quad();
    upright.vTop = 1 - upright.vTop;
    upright.vBottom = 1 - upright.vBottom;
    upright.Draw();
    glBindTexture(GL_TEXTURE_2D, 0);
}

// The texture that the node was given under this name.
uint32_t QelMultiPassRenderer::Run::FindInput(const QelWorkNode& node,
                                              const std::string& name) const {
    for (const int input : node.inputs)
        if (QelStringEqualNoCase(renderer.fGraph.connections[size_t(input)].input, name))
            return results[size_t(input)];
    return kQelGLNoObject;
}
