/*
 * Reads shader texts from one folder, puts included files in place of their include lines, and
 * copies the result into the engine's buffer.
 */
#include "host/editor/ShaderFiles.h"

#include <cstring>
#include <fstream>

#include "host/images/SketchPen.h"
#include "records/QelDrawBuffer.h"

std::optional<std::string> ReadShaderFile(const std::string& name) {
    // Included names pass through here too, so a slash in one makes the whole text fail.
    if (name.empty() || name.find('/') != std::string::npos) return std::nullopt;
    std::ifstream file(std::string(QUILLMERE_SHADER_FOLDER "/") + name);
    if (!file) return std::nullopt;

    const std::string include = "#include \"";
    std::string text;
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(include)) {
            text += line + "\n";
            continue;
        }
        // Takes what stands between the quotes: for #include "a.h" it reads a.h.
        const size_t start = include.size();
        const auto included = ReadShaderFile(line.substr(start, line.find('"', start) - start));
        if (!included) return std::nullopt;
        text += *included;
    }
    return text;
}

int16_t ServeShaderFile(const char* name, void* buffer, uint32_t size) {
    // Images are asked for with the size of their description.
    if (size == sizeof(QelDrawBuffer) && name == std::string("SketchPen.png")) {
        DrawSketchPen(static_cast<QelDrawBuffer*>(buffer));
        return 0;
    }
    const auto text = ReadShaderFile(name);
    // A text that exactly fills the buffer is refused, since its terminator wouldn't fit.
    if (!text || text->size() >= size) return -1;
    std::memcpy(buffer, text->c_str(), text->size() + 1);
    return 0;
}
