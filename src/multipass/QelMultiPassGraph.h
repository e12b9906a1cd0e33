// A drawn style as the host describes it in an XML file: kernels that draw, nodes that use them,
// and the pictures that go from node to node. What the node "quillmerePixels" receives is the
// result.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "records/QelHostFunctions.h"
#include "records/QelRenderSettings.h"

enum class QelMultiPassKernelType {
    kStandard, // the scene through the engine's renderer
    kDepth,    // these three draw nothing: their result is an empty picture
    kNormals,
    kIntensity,
    kAlioscopy, // mixes the views of an eight-view screen
    kCustom,    // a program over the whole tile
    kImage,     // the pen of the sketch style
};

enum class QelMultiPassPrecision { kByte, kFloat16, kFloat32 };

// A picture that a kernel reads.
struct QelMultiPassImageInput {
    std::string name;    // by which connections mean it
    std::string sampler; // of the program; also names the texture that the picture is drawn into
    int slot = 0;        // of that texture
    QelMultiPassPrecision precision = QelMultiPassPrecision::kByte;
};

enum class QelShadingLanguage { kCg, kGLSL, kOther }; // others load but can't be run

struct QelMultiPassKernel {
    std::string name;
    QelMultiPassKernelType type = QelMultiPassKernelType::kStandard;
    std::vector<QelMultiPassImageInput> inputs;

    // Of a custom kernel.
    QelShadingLanguage language = QelShadingLanguage::kGLSL;
    std::string vertexFile, fragmentFile;
    std::string vertexEntry = "main", fragmentEntry = "main";

    const QelMultiPassImageInput* FindInput(const std::string& name) const;
};

// A value that a node hands to its kernel.
struct QelMultiPassParameter {
    std::string name;
    std::variant<std::string, int, float, std::shared_ptr<const QelRenderSettings>> value;
};

struct QelMultiPassConnection {
    int from, to; // nodes
    std::string output, input;
};

struct QelWorkNode {
    std::string name;
    int kernel = -1; // none: the root
    std::vector<QelMultiPassParameter> parameters;
    std::vector<int> inputs, outputs; // connections
};

// The texture that serves all inputs with one sampler, each slot a square of it.
struct QelMultiPassTarget {
    std::string name;
    QelMultiPassPrecision precision;
    int slots;
};

class QelMultiPassGraph {
public:
    // Nothing when the host has no such file or when it doesn't describe a graph; the XML log then
    // says what is wrong, and in which line.
    static std::optional<QelMultiPassGraph> Load(QelShaderProviderCallback provider,
                                                 const char* fileName);

    // Lists the nodes with what they receive and give, on the XML log.
    void Log() const;

    std::vector<QelMultiPassKernel> kernels;
    std::vector<QelWorkNode> nodes;
    std::vector<QelMultiPassConnection> connections;
    std::vector<QelMultiPassTarget> targets;
    int root = -1;
};
