#include "multipass/QelMultiPassGraph.h"

#include <algorithm>

#include "base/QelLog.h"
#include "base/QelText.h"

const QelMultiPassImageInput* QelMultiPassKernel::FindInput(const std::string& wanted) const {
    const auto at = std::find_if(inputs.begin(), inputs.end(), [&](const auto& input) {
        return QelStringEqualNoCase(input.name, wanted);
    });
    return at == inputs.end() ? nullptr : &*at;
}

void QelMultiPassGraph::Log() const {
    for (const QelWorkNode& node : nodes) {
        QelXMLLogPrint("----------------------------------------\nNode %s:\n", node.name.c_str());
        for (const int input : node.inputs) {
            const QelMultiPassConnection& connection = connections[size_t(input)];
            QelXMLLogPrint("\tInput -  %s:%s -> %s:%s\n",
                           nodes[size_t(connection.from)].name.c_str(), connection.output.c_str(),
                           node.name.c_str(), connection.input.c_str());
        }
        QelXMLLogPrint("\tInputs total: %d\n", int(node.inputs.size()));
        for (const int output : node.outputs) {
            const QelMultiPassConnection& connection = connections[size_t(output)];
            QelXMLLogPrint("\tOutput - %s:%s\n", nodes[size_t(connection.to)].name.c_str(),
                           connection.input.c_str());
        }
        QelXMLLogPrint("\tOutputs total: %d\n", int(node.outputs.size()));
    }
}
