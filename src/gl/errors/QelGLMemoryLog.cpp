#include "gl/errors/QelGLMemoryLog.h"

#include <GL/glew.h>

#include <span>
#include <string>

#include "base/QelFormat.h"
#include "base/QelLog.h"

namespace {

struct Query {
    GLenum name;
    const char* text;
    int values;
    bool isCount = false; // otherwise kilobytes
};

// Memory in all, the largest free block, and both again for what the card borrows.
constexpr Query kATI[] = {
    {GL_VBO_FREE_MEMORY_ATI, "GL_VBO_FREE_MEMORY_ATI", 4},
    {GL_TEXTURE_FREE_MEMORY_ATI, "GL_TEXTURE_FREE_MEMORY_ATI", 4},
    {GL_RENDERBUFFER_FREE_MEMORY_ATI, "GL_RENDERBUFFER_FREE_MEMORY_ATI", 4},
};
constexpr Query kNVX[] = {
    {GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, "GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX", 1},
    {GL_GPU_MEMORY_INFO_TOTAL_AVAILABLE_MEMORY_NVX, "GL_GPU_MEMORY_INFO_TOTAL_AVAILABLE_MEMORY_NVX",
     1},
    {GL_GPU_MEMORY_INFO_CURRENT_AVAILABLE_VIDMEM_NVX,
     "GL_GPU_MEMORY_INFO_CURRENT_AVAILABLE_VIDMEM_NVX", 1},
    {GL_GPU_MEMORY_INFO_EVICTION_COUNT_NVX, "GL_GPU_MEMORY_INFO_EVICTION_COUNT_NVX", 1, true},
    {GL_GPU_MEMORY_INFO_EVICTED_MEMORY_NVX, "GL_GPU_MEMORY_INFO_EVICTED_MEMORY_NVX", 1},
};

void Log(std::span<const Query> queries) {
    if (QelLogPrint == QelLogNoOp) return;
    QelLogPrint("............ VRAM QUERY ............. \n");
    for (const Query& query : queries) {
        GLint values[4] = {};
        glGetIntegerv(query.name, values);
        std::string line = query.text;
        if (glGetError() != GL_NO_ERROR)
            line += " - QUERY FAILED!";
        else if (query.isCount)
            line += ' ' + std::to_string(values[0]);
        else
            for (const GLint value : std::span(values).first(size_t(query.values)))
                line += std::string(" ") + QelFormatWithThousands(uint64_t(value)) + " Kbytes (" +
                        std::to_string(value / 1024) + " MB), ";
        QelLogPrint("%s\n", line.c_str());
    }
}

} // namespace

void QelLogVRAMInfoATI() { Log(kATI); }
void QelLogVRAMInfoNVX() { Log(kNVX); }

void QelLogVRAMInfo() {
    if (glewIsSupported("GL_NVX_gpu_memory_info")) return QelLogVRAMInfoNVX();
    if (glewIsSupported("GL_ATI_meminfo")) QelLogVRAMInfoATI();
}
