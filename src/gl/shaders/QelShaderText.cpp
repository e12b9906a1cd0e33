#include "gl/shaders/QelShaderText.h"

#include "base/QelLog.h"
#include "platform/gl/QelHostCall.h"

std::optional<std::string> QelLoadShaderText(QelShaderProviderCallback provider, const char* name,
                                             bool mayFillBuffer) {
    constexpr uint32_t kCapacity = 65536;
    if (!provider) {
        QelLogPrint("ERROR (CRITICAL): Uninitialized Shader Provider Callback!\n");
        return std::nullopt;
    }
    QelLogPrint("Reloading Shader code from QUILLMERE (resource '%s')\n", name);
    std::string text(kCapacity, '\0');
    const int error = QelCallHost(provider, name, text.data(), kCapacity);
    const size_t end = text.find('\0');
    const size_t length = end == std::string::npos && mayFillBuffer ? kCapacity : end;
    if (error != 0) {
        QelLogPrint(
            "!!!!!!!! ERROR while reading file '%s', error code %d, shader creation "
            "failed!\n",
            name, error);
        return std::nullopt;
    }
    if (length == std::string::npos) {
        QelLogPrint("!!!!!!!! ERROR while reading file '%s', the text has no end\n", name);
        return std::nullopt;
    }
    text.resize(length);
    return text;
}
