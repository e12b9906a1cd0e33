#include "multipass/QelMasterRenderer.h"

#include <GL/glew.h>

#include <utility>

#include "base/QelLog.h"
#include "base/QelText.h"
#include "gl/context/QelGLGuards.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/errors/QelGLNoObject.h"
#include "gl/shaders/QelShaderText.h"
#include "multipass/QelEffectUniforms.h"
#include "multipass/QelLogNodePicture.h"

namespace {

constexpr GLenum kFormats[] = {GL_RGBA8, GL_RGBA16F_ARB, GL_RGBA32F_ARB}; // by precision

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

// The tile's part of the square, where the tile lies in the buffer.
Quad ResultQuad(const QelEffectTile& tile, const QelRect& buffer) {
    const auto inSquare = [&](int at, int begin) {
        return float(at - begin) / QEL_MULTI_PASS_BUFFER_SIZE;
    };
    const auto inBuffer = [](int at, int begin, int end) {
        return 2 * float(at - begin) / float(end - begin) - 1;
    };
    Quad quad;
    quad.left = inBuffer(tile.tile.left, buffer.left, buffer.right);
    quad.right = inBuffer(tile.tile.right, buffer.left, buffer.right);
    quad.top = inBuffer(tile.tile.top, buffer.top, buffer.bottom);
    quad.bottom = inBuffer(tile.tile.bottom, buffer.top, buffer.bottom);
    quad.uLeft = inSquare(tile.tile.left, tile.square.left);
    quad.uRight = inSquare(tile.tile.right, tile.square.left);
    quad.vTop = inSquare(tile.tile.top, tile.square.top);
    quad.vBottom = inSquare(tile.tile.bottom, tile.square.top);
    return quad;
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
struct QelMasterRenderer::Run {
    QelMasterRenderer& renderer;
    const QelEffectFrame& frame;
    const QelEffectTile tile;

    enum class State { kWaiting, kRunning, kDone };
    std::vector<State> states;
    std::vector<uint32_t> results; // textures by connection

    Run(QelMasterRenderer& renderer, const QelEffectFrame& frame, const QelRect& tile)
        : renderer(renderer),
          frame(frame),
          tile(tile),
          states(renderer.fGraph.nodes.size()),
          results(renderer.fGraph.connections.size(), kQelGLNoObject) {}

    void RunNode(int index);
    void DrawOutput(const QelWorkNode& node, int connection);
    void RunKernel(const QelWorkNode& node, bool isResult);
    void RunScene(const QelWorkNode& node);
    void RunProgram(const QelWorkNode& node, bool isResult);
    void MixEightViews(const QelWorkNode& node, bool isResult);
    void DrawQuad(bool isResult) const;
    void DrawPen();
    uint32_t FindInput(const QelWorkNode& node, const std::string& name) const;
};

void QelMasterRenderer::Render(const QelEffectFrame& frame, const QelRect& tile) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT |
                                         GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT);
    const QelGLFramebufferGuard framebuffer;
    ClearTargets(frame);
    Run run(*this, frame, tile);
    run.RunNode(fGraph.root);
}

QelMasterRenderer::Target::Target(const QelMultiPassTarget& wanted)
    : colors(kFormats[size_t(wanted.precision)], QEL_MULTI_PASS_BUFFER_SIZE,
             wanted.slots * QEL_MULTI_PASS_BUFFER_SIZE),
      depth(GL_DEPTH_COMPONENT24, colors.width(), colors.height()) {
    // Outlines compare single pixels: nothing may be smoothed on the way.
    QelGLZeroState();
    glBindTexture(GL_TEXTURE_2D, colors.objectID());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindTexture(GL_TEXTURE_2D, 0);
    framebuffer.bind();
    framebuffer.attachTexture2D(colors);
    framebuffer.attachRenderbuffer(depth);
    if (!QelGLIsFramebufferComplete()) throw ExceptionOGL("Render target is not complete");
}

void QelMasterRenderer::ClearTargets(const QelEffectFrame& frame) {
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT);
    const QelGLFramebufferGuard framebuffer;
    while (fTargets.size() < fGraph.targets.size())
        fTargets.push_back(std::make_unique<Target>(fGraph.targets[fTargets.size()]));
    // Where the read-back inverts the alpha, 1 means that nothing was drawn.
    const bool inverted = frame.buffer->pixels && frame.postProcessing & kQelPostProcessInvertAlpha;
    glClearColor(0, 0, 0, inverted ? 1 : 0);
    glClearDepth(1);
    glDepthMask(GL_TRUE);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    for (const std::unique_ptr<Target>& target : fTargets) {
        target->framebuffer.bind();
        glViewport(0, 0, target->colors.width(), target->colors.height());
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    }
}

QelMasterRenderer::Target* QelMasterRenderer::FindTarget(const std::string& name) {
    for (size_t i = 0; i < fTargets.size(); ++i)
        if (QelStringEqualNoCase(fGraph.targets[i].name, name)) return fTargets[i].get();
    return nullptr;
}

QelCgShader* QelMasterRenderer::GetProgram(size_t index) {
    std::unique_ptr<QelCgShader>& program = fPrograms[index];
    if (program) return program.get();
    const QelMultiPassKernel& kernel = fGraph.kernels[index];
    if (kernel.language != QelShadingLanguage::kOther) {
        const auto vertex = QelLoadShaderText(fProvider, kernel.vertexFile.c_str(), true);
        const auto fragment = QelLoadShaderText(fProvider, kernel.fragmentFile.c_str(), true);
        if (vertex && fragment && kernel.language == QelShadingLanguage::kGLSL)
            program = QelCgShader::FromGLSL(*vertex, *fragment);
        else if (vertex && fragment)
            program = QelCgShader::FromCg(
                kernel.vertexFile == kernel.fragmentFile ? *vertex : *vertex + *fragment,
                kernel.vertexEntry.c_str(), kernel.fragmentEntry.c_str());
    }
    if (!program) QelXMLLogPrint("!!!! ERROR: could not prep custom shader!\n");
    return program.get();
}

void QelMasterRenderer::Run::RunNode(int index) {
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

void QelMasterRenderer::Run::DrawOutput(const QelWorkNode& node, int index) {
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
    Target* const target = input ? renderer.FindTarget(input->sampler) : nullptr;
    if (!target) {
        QelXMLLogPrint(
            "ERROR: Cannot find a connected kernel input (From Node '%s' to Node '%s', Input Field "
            "Name: %s)!\n",
            node.name.c_str(), reader.name.c_str(), connection.input.c_str());
        return;
    }
    const QelGLAttributeGuard attributes(GL_VIEWPORT_BIT);
    const QelGLFramebufferGuard framebuffer;
    target->framebuffer.bind();
    constexpr int kSide = QEL_MULTI_PASS_BUFFER_SIZE;
    const int top = input->slot * kSide;
    glViewport(0, top, kSide, kSide);
    RunKernel(node, false);
    QelLogNodePicture(node.name, {top, 0, top + kSide, kSide});
    results[size_t(index)] = target->colors.objectID();
}

void QelMasterRenderer::Run::RunKernel(const QelWorkNode& node, bool isResult) {
    const QelMultiPassKernel& kernel = renderer.fGraph.kernels[size_t(node.kernel)];
    QelXMLLogPrint("<<<<<<< EXECUTING KERNEL '%s' OF THE NODE '%s' >>>>>>>> \n",
                   kernel.name.c_str(), node.name.c_str());
    switch (kernel.type) {
        case QelMultiPassKernelType::kStandard:
            RunScene(node);
            break;
        case QelMultiPassKernelType::kCustom:
            RunProgram(node, isResult);
            break;
        case QelMultiPassKernelType::kImage:
            DrawPen();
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

void QelMasterRenderer::Run::RunScene(const QelWorkNode& node) {
    using Settings = std::shared_ptr<const QelRenderSettings>;
    const float* offset = FindValue<float>(node.parameters, "normalized_horizontal_offset");
    const Settings* own = FindValue<Settings>(node.parameters, "quillmere_render_settings");
    const QelRenderSettings& settings = own ? **own : *frame.settings;

    QelGLCamera camera =
        offset ? frame.camera->MakeOffsetViewCamera(*offset, settings) : *frame.camera;
    camera.SetTileRect(tile.square);
    frame.drawScene(camera, settings);
}

void QelMasterRenderer::Run::RunProgram(const QelWorkNode& node, bool isResult) {
    QelCgShader* program = renderer.GetProgram(size_t(node.kernel));
    if (!program) return;
    for (const QelMultiPassImageInput& input :
         renderer.fGraph.kernels[size_t(node.kernel)].inputs) {
        const uint32_t texture = FindInput(node, input.name);
        if (texture == kQelGLNoObject)
            QelXMLLogPrint("ERROR: Could not find a necessary parameter '%s' for this kernel!\n",
                           input.name.c_str());
        else
            program->SetTexture(program->Find(QelCgStage::kFragment, input.sampler), texture);
    }
    QelSetEffectUniforms(program, frame, tile);
    program->Bind();
    DrawQuad(isResult);
    program->Unbind();
}

void QelMasterRenderer::Run::MixEightViews(const QelWorkNode& node, bool isResult) {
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
void QelMasterRenderer::Run::DrawQuad(bool isResult) const {
    const QelGLAttributeGuard attributes(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    glDepthMask(GL_FALSE);
    if (isResult && !frame.buffer->pixels) { // over what the host has drawn on its screen
        glEnable(GL_BLEND);
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
    }
    (isResult ? ResultQuad(tile, frame.buffer->tileRect) : Quad()).Draw();
}

void QelMasterRenderer::Run::DrawPen() {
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
    Quad upright;
    std::swap(upright.vTop, upright.vBottom);
    upright.Draw();
    glBindTexture(GL_TEXTURE_2D, 0);
}

// The texture that the node was given under this name.
uint32_t QelMasterRenderer::Run::FindInput(const QelWorkNode& node, const std::string& name) const {
    for (const int input : node.inputs)
        if (QelStringEqualNoCase(renderer.fGraph.connections[size_t(input)].input, name))
            return results[size_t(input)];
    return kQelGLNoObject;
}
