#include "../math/ReportedMessages.h"
#include "HostFiles.h"
#include "multipass/QelMultiPassGraph.h"

namespace {

std::optional<QelMultiPassGraph> Load(const std::string& text) {
    HostFiles::Serve({{"graph.xml", text}});
    return QelMultiPassGraph::Load(HostFiles::Load, "graph.xml");
}

const std::string kRoot = "<node name='QUILLMEREPIXELS'/>";
std::string Kernel(const std::string& shader, const std::string& more = "") {
    return "<kernel name='k'><shader " + shader + "/>" + more + "</kernel>";
}
std::string Input(const std::string& more) {
    return "<image_input name='i' sampler2Dbind='s' " + more + "/>";
}
std::string Parameter(const std::string& text) {
    return "<node name='n' kernel='k'><evaluateParameters>" + text +
           "</evaluateParameters></node>" + Kernel("type='standard'");
}

TEST(GraphFile, IsReadInAnyOrder) {
    const auto graph = Load(
        "<graph><connect fromNode='scene' toNode='lines' fromOutput='result' toInput='Depth'/>"
        "<connect fromNode='lines' toNode='quillmerePixels' fromOutput='result' toInput='x'/>"
        "<node name='scene' kernel='draw'><evaluateParameters>"
        "<parameter key='normalized_horizontal_offset' type='float' value='0.25'/>"
        "<parameter key='quillmere_render_settings' type='render_settings'><faces>"
        "<render_shadows>false</render_shadows><face_style>k3DStyleDepthNoColor</face_style>"
        "</faces></parameter></evaluateParameters></node>"
        "<node name='lines' kernel='find'/>" +
        kRoot +
        "<kernel name='draw'><shader type='Default'/></kernel>"
        "<kernel name='find'><shader type='custom' vertexFileName='v' fragmentFileName='f'/>"
        "<image_input name='depth' sampler2Dbind='t' sampler2Dslot='3' precision='float16'/>"
        "</kernel></graph>");
    ASSERT_TRUE(graph);
    EXPECT_EQ(graph->root, 2);
    EXPECT_EQ(graph->nodes[0].outputs, std::vector<int>{0});
    EXPECT_EQ(graph->nodes[2].inputs, std::vector<int>{1});
    EXPECT_EQ(std::get<float>(graph->nodes[0].parameters[0].value), 0.25f);
    const auto& settings =
        *std::get<std::shared_ptr<const QelRenderSettings>>(graph->nodes[0].parameters[1].value);
    EXPECT_EQ(settings.face_style, k3DStyleDepthNoColor);
    EXPECT_EQ(settings.render_faces, 1);
    EXPECT_EQ(settings.render_shadows, 0);
    ASSERT_EQ(graph->targets.size(), 1u);
    EXPECT_EQ(graph->targets[0].slots, 4);
    EXPECT_EQ(graph->targets[0].precision, QelMultiPassPrecision::kFloat16);
}

TEST(GraphFile, IsRefusedWhenItIsWrong) {
    const std::string custom = "type='custom' vertexFileName='v' fragmentFileName='f' ";
    const struct {
        std::string content;
        bool loads;
    } cases[] = {
        {kRoot, true},
        {"<node name='n'/>" + kRoot, false},
        {"<node name='n' kernel='k'/>" + kRoot, false},
        {Kernel("type='standard'"), false}, // no root
        {kRoot + Kernel(custom), true},
        {kRoot + "<kernel name='" + std::string(300, 'x') + "'><shader type='image'/></kernel>" +
             "<node name='n' kernel='" + std::string(255, 'x') + "'/>",
         true},                                   // the name is cut
        {kRoot + Kernel("type='custom'"), false}, // both halves alike
        {kRoot + Kernel(custom + "api='basic'"), false},
        {kRoot + Kernel(custom + "vertexShaderName='" + std::string(255, 'x') + "'"), true},
        {kRoot + Kernel(custom + "vertexShaderName='" + std::string(256, 'x') + "'"), false},
        {kRoot + Kernel("type='customs'"), false},
        {kRoot + Kernel("type='image'", Input("sampler2Dslot='31'")), true},
        {kRoot + Kernel("type='image'", Input("sampler2Dslot='-1'")), false},
        {kRoot + Kernel("type='image'", Input("sampler2Dslot='2147483647'")), false},
        {kRoot + Kernel("type='image'", Input("precision='half'")), false},
        {kRoot + Parameter("<parameter key='a' type='int' value='3'/>"), true},
        {kRoot + Parameter("<parameter key='a' type='render_settings'/>"), false},
        {kRoot + Parameter("<parameter key='a'/>"), false},
        {kRoot + "<connect fromNode='a' toNode='b' fromOutput='result' toInput='i'/>", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Load("<graph>" + c.content + "</graph>").has_value(), c.loads) << c.content;
    EXPECT_FALSE(Load("<grapf/>"));
    EXPECT_FALSE(Load("<graph>"));
    EXPECT_FALSE(QelMultiPassGraph::Load(HostFiles::Load, "other.xml"));
}

// Writers of styles look there for what is connected.
TEST(GraphFile, ListsItsNodesInTheLog) {
    const ReportedMessages log(&QelXMLLogPrint);
    Load("<graph>" + kRoot + Kernel("type='standard'") +
         "<node name='scene' kernel='k'/><connect fromNode='scene' toNode='quillmerePixels' "
         "fromOutput='result' toInput='x'/></graph>");
    for (const char* const line :
         {"Node QUILLMEREPIXELS:", "\tInput -  scene:result -> QUILLMEREPIXELS:x",
          "\tInputs total: 1", "Node scene:", "\tOutput - QUILLMEREPIXELS:x", "\tOutputs total: 1"})
        EXPECT_EQ(log.Count(line), 1) << line;
}

// Without a zero at its end, as the host may leave it.
TEST(GraphFile, MayFillItsBuffer) {
    const auto provider = [](const char*, void* buffer, uint32_t size) {
        const std::string text = "<graph>" + kRoot + "</graph>";
        EXPECT_EQ(size, 65536u);
        std::memset(buffer, ' ', size);
        std::memcpy(buffer, text.data(), text.size());
        return int16_t(0);
    };
    EXPECT_TRUE(QelMultiPassGraph::Load(provider, "graph.xml"));
}

} // namespace
