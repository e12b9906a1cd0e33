#include <tinyxml.h>

#include <algorithm>
#include <cstdlib>

#include "base/QelLog.h"
#include "base/QelText.h"
#include "base/QelXMLParse.h"
#include "base/QelXMLValues.h"
#include "gl/shaders/QelShaderText.h"
#include "multipass/QelMultiPassFileError.h"
#include "multipass/QelMultiPassGraph.h"
#include "records/engine/QelPostProcessing.h"
#include "scene/settings/QelSettingsBlocks.h"

namespace {

using Error = QelMultiPassFileError;

constexpr size_t kLongestValue = 255, kLongestFileName = 2047;
constexpr int kMostSlots = 16384 / QEL_MULTI_PASS_BUFFER_SIZE; // in a texture of that height
constexpr char kRootName[] = "quillmerePixels";

// ---- Attributes

std::optional<std::string> ReadOptional(const TiXmlElement& element, const char* name,
                                        size_t longest = kLongestValue) {
    const char* value = element.Attribute(name);
    if (!value || std::string(value).size() > longest) return std::nullopt;
    return value;
}

std::string ReadRequired(const TiXmlElement& element, const char* name) {
    const char* value = element.Attribute(name);
    if (!value) throw Error(Error::kMissingAttribute, &element, name);
    if (std::string(value).size() > kLongestValue) throw Error(Error::kTooLong, &element, name);
    return value;
}

template <typename Value>
struct Word {
    const char* text;
    Value value;
};

template <typename Value, size_t kCount>
Value Translate(const TiXmlElement& element, const char* attribute, const std::string& text,
                const Word<Value> (&words)[kCount]) {
    for (const Word<Value>& word : words)
        if (QelStringEqualNoCase(text, word.text)) return word.value;
    throw Error(Error::kBadValue, &element, attribute, text);
}

template <typename Visit>
void ForEachChild(const TiXmlElement& parent, const char* name, const Visit& visit) {
    for (const TiXmlElement* child = parent.FirstChildElement(name); child;
         child = child->NextSiblingElement(name))
        visit(*child);
}

// ---- Kernels

constexpr Word<QelMultiPassKernelType> kKernelTypes[] = {
    {"default", QelMultiPassKernelType::kStandard},
    {"standard", QelMultiPassKernelType::kStandard},
    {"depth", QelMultiPassKernelType::kDepth},
    {"normals", QelMultiPassKernelType::kNormals},
    {"intensity", QelMultiPassKernelType::kIntensity},
    {"alioscopy", QelMultiPassKernelType::kAlioscopy},
    {"custom", QelMultiPassKernelType::kCustom},
    {"image", QelMultiPassKernelType::kImage},
};
constexpr Word<QelMultiPassPrecision> kPrecisions[] = {
    {"UNSIGNED_BYTE", QelMultiPassPrecision::kByte},
    {"FLOAT16", QelMultiPassPrecision::kFloat16},
    {"FLOAT32", QelMultiPassPrecision::kFloat32},
};
constexpr Word<QelShadingLanguage> kLanguages[] = {
    {"glsl", QelShadingLanguage::kGLSL},         {"cg", QelShadingLanguage::kCg},
    {"nvidiacg", QelShadingLanguage::kCg},       {"lumaweave", QelShadingLanguage::kOther},
    {"lumaweave3D", QelShadingLanguage::kOther},
};

void ReadProgram(const TiXmlElement& shader, QelMultiPassKernel* kernel) {
    kernel->vertexFile = ReadOptional(shader, "vertexFileName", kLongestFileName).value_or("");
    kernel->fragmentFile = ReadOptional(shader, "fragmentFileName", kLongestFileName).value_or("");
    if (shader.Attribute("vertexShaderName"))
        kernel->vertexEntry = ReadRequired(shader, "vertexShaderName");
    if (shader.Attribute("fragmentShaderName"))
        kernel->fragmentEntry = ReadRequired(shader, "fragmentShaderName");
    if (QelStringEqualNoCase(kernel->vertexFile, kernel->fragmentFile) &&
        QelStringEqualNoCase(kernel->vertexEntry, kernel->fragmentEntry))
        throw Error(Error::kBadValue, &shader, "ShaderNames", "AreTheSame");

    const std::optional<std::string> api = ReadOptional(shader, "api");
    if (!api) QelXMLLogPrint("\tWARNING, No Shading API specified, will assume '%s'\n", "glsl");
    kernel->language = Translate(shader, "api", api.value_or("glsl"), kLanguages);
}

QelMultiPassImageInput ReadImageInput(const TiXmlElement& element) {
    QelMultiPassImageInput input;
    input.name = ReadRequired(element, "name");
    input.sampler = ReadRequired(element, "sampler2Dbind");
    const std::string slot = ReadOptional(element, "sampler2Dslot").value_or("0");
    input.slot = int(std::clamp(std::strtol(slot.c_str(), nullptr, 10), -1L, long(kMostSlots)));
    if (input.slot < 0 || input.slot >= kMostSlots)
        throw Error(Error::kBadValue, &element, "sampler2Dslot", slot);
    input.precision =
        Translate(element, "precision",
                  ReadOptional(element, "precision").value_or("UNSIGNED_BYTE"), kPrecisions);
    return input;
}

QelMultiPassKernel ReadKernel(const TiXmlElement& element) {
    const char* const name = element.Attribute("name");
    if (!name) throw Error(Error::kMissingAttribute, &element, "name");
    QelMultiPassKernel kernel;
    kernel.name = std::string(name).substr(0, kLongestValue);
    QelXMLLogPrint("Found Kernel %s\n", kernel.name.c_str());
    const TiXmlElement* shader = element.FirstChildElement("shader");
    if (!shader) throw Error(Error::kMissingElement, &element, "shader");
    const std::string type = ReadRequired(*shader, "type");
    QelXMLLogPrint("\tShader Type %s\n", type.c_str());
    kernel.type = Translate(*shader, "type", type, kKernelTypes);
    if (kernel.type == QelMultiPassKernelType::kCustom) ReadProgram(*shader, &kernel);
    ForEachChild(element, "image_input", [&](const TiXmlElement& input) {
        kernel.inputs.push_back(ReadImageInput(input));
    });
    return kernel;
}

// ---- Nodes and their parameters

struct StyleName {
    const char* text;
    QelRenderStyle style;
    bool unlit;
};
// The first that stands anywhere in the text counts, so the longer of two alike comes first.
constexpr StyleName kFaceStyles[] = {
    {"k3DStyleSmooth", k3DStyleSmooth, false},
    {"k3DStyleDepthNoColor", k3DStyleDepthNoColor, false},
    {"k3DStyleDepth", k3DStyleDepth, false},
    {"k3DStyleNormals", k3DStyleNormals, false},
    {"k3DStyleAllWhite", k3DStyleAllWhite, false},
    {"k3DDiffuseLightingOnly", k3DDiffuseLightingOnly, false},
    {"k3DStyleUnlitTexture", k3DStyleSmooth, true},
};

std::string TextOf(const TiXmlElement& parent, const char* child) {
    const TiXmlElement* element = parent.FirstChildElement(child);
    const char* text = element ? element->GetText() : nullptr;
    return text && std::string(text).size() < kLongestValue ? text : "";
}

bool ReadFlag(const TiXmlElement& parent, const char* child) {
    const std::string text = TextOf(parent, child);
    const auto contains = [&text](const char* word) { return text.find(word) != text.npos; };
    if (contains("true") || contains("1")) return true;
    return !contains("false") && !contains("0");
}

std::shared_ptr<const QelRenderSettings> ReadRenderSettings(const TiXmlElement& parameter) {
    const TiXmlElement* faces = parameter.FirstChildElement("faces");
    if (!faces) throw Error(Error::kMissingElement, &parameter, "faces");
    auto settings = std::make_shared<QelRenderSettings>();
    QelInitRenderSettings(settings.get());
    settings->render_faces = ReadFlag(*faces, "render_faces");
    settings->render_shadows = ReadFlag(*faces, "render_shadows");
    const std::string style = TextOf(*faces, "face_style");
    if (style.empty()) return settings;
    for (const StyleName& name : kFaceStyles) {
        if (style.find(name.text) == style.npos) continue;
        settings->face_style = name.style;
        settings->unlitOverride = settings->unlitMaterials = name.unlit;
        return settings;
    }
    throw Error(Error::kBadValue, faces->FirstChildElement("face_style"), "face_style", style);
}

QelMultiPassParameter ReadParameter(const TiXmlElement& element) {
    enum class Type { kInt, kFloat, kString, kSettings };
    constexpr Word<Type> kTypes[] = {{"int", Type::kInt},
                                     {"float", Type::kFloat},
                                     {"string", Type::kString},
                                     {"render_settings", Type::kSettings}};
    QelMultiPassParameter parameter;
    parameter.name = ReadRequired(element, "key");
    const Type type =
        Translate(element, "type", ReadOptional(element, "type").value_or("string"), kTypes);
    if (type == Type::kSettings) {
        parameter.value = ReadRenderSettings(element);
        return parameter;
    }
    const std::string value = ReadRequired(element, "value");
    if (type == Type::kInt) parameter.value = int(std::strtol(value.c_str(), nullptr, 10));
    if (type == Type::kFloat) {
        float number = 0;
        QelXMLQueryFloatAttribute(&element, "value", &number);
        parameter.value = number;
    }
    if (type == Type::kString) parameter.value = value;
    return parameter;
}

QelWorkNode ReadNode(const TiXmlElement& element, const QelMultiPassGraph& graph) {
    QelWorkNode node;
    node.name = ReadRequired(element, "name");
    QelXMLLogPrint("Found Work Node %s\n", node.name.c_str());
    if (const std::optional<std::string> name = ReadOptional(element, "kernel")) {
        const auto kernel =
            std::find_if(graph.kernels.begin(), graph.kernels.end(),
                         [&](const auto& k) { return QelStringEqualNoCase(k.name, *name); });
        if (kernel == graph.kernels.end()) {
            QelXMLLogPrint("Kernel %s not found!\n", name->c_str());
            throw Error(Error::kBadValue, &element, "kernel", *name);
        }
        node.kernel = int(kernel - graph.kernels.begin());
        QelXMLLogPrint("Attached to kernel %s\n", kernel->name.c_str());
    } else if (!QelStringEqualNoCase(node.name, kRootName)) {
        QelXMLLogPrint("ERROR: Kernel not specified for custom work node %s!\n", node.name.c_str());
        throw Error(Error::kMissingAttribute, &element, "kernel");
    }
    if (const TiXmlElement* values = element.FirstChildElement("evaluateParameters"))
        ForEachChild(*values, "parameter", [&](const TiXmlElement& parameter) {
            node.parameters.push_back(ReadParameter(parameter));
        });
    return node;
}

// ---- Connections

// Of several nodes with one name the last one is meant.
int FindNode(const QelMultiPassGraph& graph, const TiXmlElement& element, const char* attribute) {
    const std::string name = ReadRequired(element, attribute);
    for (int i = int(graph.nodes.size()) - 1; i >= 0; --i)
        if (QelStringEqualNoCase(graph.nodes[size_t(i)].name, name)) return i;
    throw Error(Error::kBadValue, &element, attribute, name);
}

void RegisterTarget(QelMultiPassGraph* graph, const QelMultiPassImageInput& input) {
    for (QelMultiPassTarget& target : graph->targets)
        if (QelStringEqualNoCase(target.name, input.sampler)) {
            target.slots = std::max(target.slots, input.slot + 1);
            return;
        }
    graph->targets.push_back({input.sampler, input.precision, input.slot + 1});
}

void Connect(QelMultiPassGraph* graph) {
    for (size_t i = 0; i < graph->connections.size(); ++i) {
        const QelMultiPassConnection& connection = graph->connections[i];
        graph->nodes[size_t(connection.to)].inputs.push_back(int(i));
        graph->nodes[size_t(connection.from)].outputs.push_back(int(i));
        const int kernel = graph->nodes[size_t(connection.to)].kernel;
        if (kernel < 0) continue;
        const QelMultiPassKernel& reader = graph->kernels[size_t(kernel)];
        if (const QelMultiPassImageInput* input = reader.FindInput(connection.input))
            RegisterTarget(graph, *input);
        else
            QelXMLLogPrint(
                "WARNING: for this input (%s), no corresponding (%s)-kernel input was found!\n",
                connection.input.c_str(), reader.name.c_str());
    }
    for (size_t i = 0; i < graph->nodes.size(); ++i) {
        if (graph->nodes[i].kernel >= 0) continue;
        if (graph->root < 0)
            graph->root = int(i);
        else
            QelXMLLogPrint(
                "WARNING: More than one root node found in a graph, will use the first one (named "
                "'%s')!\n",
                graph->nodes[size_t(graph->root)].name.c_str());
    }
}

QelMultiPassGraph ReadGraph(const TiXmlDocument& document) {
    const TiXmlElement* root = document.FirstChildElement("graph");
    if (!root) throw Error(Error::kMissingElement, nullptr, "graph");
    QelMultiPassGraph graph;
    ForEachChild(*root, "kernel", [&](const TiXmlElement& element) {
        graph.kernels.push_back(ReadKernel(element));
    });
    ForEachChild(*root, "node", [&](const TiXmlElement& element) {
        graph.nodes.push_back(ReadNode(element, graph));
    });
    ForEachChild(*root, "connect", [&](const TiXmlElement& element) {
        QelMultiPassConnection connection;
        connection.from = FindNode(graph, element, "fromNode");
        connection.to = FindNode(graph, element, "toNode");
        connection.output = ReadRequired(element, "fromOutput");
        connection.input = ReadRequired(element, "toInput");
        graph.connections.push_back(connection);
    });
    Connect(&graph);
    if (graph.root < 0) {
        QelXMLLogPrint("ERROR: Could not find the root node in a graph!\n");
        throw Error(Error::kMissingElement, root, kRootName, "root Element Missing");
    }
    return graph;
}

} // namespace

std::optional<QelMultiPassGraph> QelMultiPassGraph::Load(QelShaderProviderCallback provider,
                                                         const char* fileName) {
    QelXMLLogPrint("Initializing from XML file %s...\n", fileName);
    const std::optional<std::string> text = QelLoadShaderText(provider, fileName, true);
    TiXmlDocument document(fileName);
    if (!text || !QelXMLParse(text->c_str(), &document)) return std::nullopt;
    try {
        QelMultiPassGraph graph = ReadGraph(document);
        graph.Log();
        QelXMLLogPrint("SUCCESS: Initialization from XML complete!\n");
        return graph;
    } catch (const Error& error) {
        error.Report();
        return std::nullopt;
    }
}
