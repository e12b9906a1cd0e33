#include "gl/shaders/QelGLSL.h"

#include <GL/glew.h>

#include <string>

#include "base/QelAssert.h"
#include "base/QelFiles.h"
#include "base/QelLog.h"
#include "base/QelPaths.h"
#include "gl/errors/QelGLDiagnostics.h"
#include "gl/errors/QelGLNoObject.h"
#include "records/engine/QelMarkerFiles.h"

namespace {

constexpr char kReportLine[] = "\n-------------------------------\n";

// The texts of one program and what became of it, as files for whoever looks into a failure. They
// are written before each step, since a driver may crash in it.
class ProgramFiles {
public:
    explicit ProgramFiles(int number)
        : fWanted(QelMagicFileExists(kMarkerSaveLog)),
          fVertex(Path("glsl_vertex_bad_shader_", number)),
          fFragment(Path("glsl_fragment_bad_shader_", number)),
          fReport(Path("glsl_error_report_", number)) {}

    void WriteSources(const char* vertex, const char* fragment) const {
        Write(fVertex, vertex);
        Write(fFragment, fragment);
    }
    void WriteReport(const std::string& text) const { Write(fReport, text); }
    void Delete() const {
        if (!fWanted) return;
        for (const std::string& path : {fVertex, fFragment, fReport})
            QelDeleteFileUTF8(path.c_str());
    }

private:
    static std::string Path(const char* name, int number) {
        char path[kQelPathCapacity];
        QelDocumentsFilePath(path, (name + std::to_string(number) + ".txt").c_str(), sizeof(path));
        return path;
    }
    void Write(const std::string& path, const std::string& text) const {
        if (fWanted) QelWriteFile(path.c_str(), text);
    }

    const bool fWanted;
    const std::string fVertex, fFragment, fReport;
};

// The driver's remarks; `success` in place of those that only say that there are none.
std::string ReadInfoLog(GLuint object, PFNGLGETSHADERIVPROC getValue,
                        PFNGLGETSHADERINFOLOGPROC getLog, const char* success) {
    GLint length = 0;
    getValue(object, GL_INFO_LOG_LENGTH, &length);
    if (length < 2) return {};
    std::string text(static_cast<size_t>(length), '\0');
    getLog(object, length, &length, text.data());
    text.resize(static_cast<size_t>(length));
    return text.find("No errors") == std::string::npos ? text : success;
}

struct Attempt {
    std::string report;
    bool isRefused = false; // the text itself, which would be so again
};

GLuint Compile(GLenum type, const char* source, Attempt* attempt) {
    const GLuint shader = glCreateShader(type);
    if (shader == 0) {
        QelLogPrint("Error: glCreateShader() failed!");
        return kQelGLNoObject;
    }
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);

    GLint compiled = GL_FALSE;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    const std::string log =
        ReadInfoLog(shader, glGetShaderiv, glGetShaderInfoLog, "Compilation OK!");
    QelLogPrint("Shader COMPILE Info Log: \n%s\n", log.c_str());
    QelLogPrint("Shader COMPILE Info Log: END\n");
    attempt->report += "COMPILE LOG:\n" + log + kReportLine;
    if (compiled) return shader;
    attempt->isRefused = true;
    glDeleteShader(shader);
    return kQelGLNoObject;
}

GLuint Link(GLuint vertexShader, GLuint fragmentShader, Attempt* attempt) {
    const GLuint program = glCreateProgram();
    QelLogPrint("GLSL Program created: id %d\n", static_cast<int>(program));
    glAttachShader(program, vertexShader);
    glAttachShader(program, fragmentShader);
    glLinkProgram(program);
    QelGLErrorCheckpoint();

    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    const std::string log = ReadInfoLog(program, glGetProgramiv, glGetProgramInfoLog, "Link OK!");
    QelLogPrint("--- GLSL Program LINK log:\n%s\n--- GLSL Program LINK REPORT END\n", log.c_str());
    attempt->report += (log.empty() ? "NO LINK LOG:\n" : "LINK LOG:\n" + log) + kReportLine;
    if (linked) {
        QelLogPrint("+++ GLSL Program LINK SUCCESS!! \n");
        return program;
    }
    QEL_ASSERT(linked, "The GLSL program can't be linked");
    attempt->isRefused = program != 0;
    glDeleteProgram(program);
    return 0;
}

// Runs the steps in order. Returns 0 at the first that fails, and logs the last line of the report.
GLuint Build(const char* vertexSource, const char* fragmentSource, const ProgramFiles& files,
             Attempt* attempt) {
    QelLogPrint("...Compiling vertex GLSL shader...\n");
    files.WriteReport("Crashed During Vertex Compilation");
    const GLuint vertex = Compile(GL_VERTEX_SHADER, vertexSource, attempt);
    if (vertex == kQelGLNoObject) {
        attempt->report += "ERROR: Vertex compilation failed, bad GLSL program.";
        return 0;
    }
    QelLogPrint("...Compiling fragment GLSL shader...\n");
    files.WriteReport("Crashed During Fragment Compilation");
    const GLuint fragment = Compile(GL_FRAGMENT_SHADER, fragmentSource, attempt);
    if (fragment == kQelGLNoObject) {
        glDeleteShader(vertex);
        attempt->report += "ERROR: Fragment compilation failed, bad GLSL program.";
        return 0;
    }
    QelLogPrint("...Linking GLSL shaders into a program...\n");
    files.WriteReport("Crashed During Linking.");
    const GLuint program = Link(vertex, fragment, attempt);
    // The program keeps them for as long as it needs them.
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    if (program == 0) attempt->report += "ERROR: Link Failed.";
    return program;
}

} // namespace

uint32_t QelGLSLCompileShader(uint32_t type, const char* source) {
    Attempt attempt;
    return Compile(type, source, &attempt);
}

uint32_t QelGLSLLinkProgram(uint32_t vertexShader, uint32_t fragmentShader) {
    Attempt attempt;
    return Link(vertexShader, fragmentShader, &attempt);
}

std::optional<uint32_t> QelGLSLCreateProgram(const char* vertexSource, const char* fragmentSource) {
    static int gPrograms = 0; // only used on the host's calling thread, like all of OpenGL
    const ProgramFiles files(++gPrograms);
    files.WriteSources(vertexSource, fragmentSource);

    Attempt attempt;
    const GLuint program = Build(vertexSource, fragmentSource, files, &attempt);
    if (program == 0) {
        QelLogPrint("%s\n", attempt.report.c_str());
        files.WriteReport(attempt.report);
        if (!attempt.isRefused) return std::nullopt;
        return kQelGLNoObject;
    }
    QelLogPrint("...All good, returned new GLSL program ID of %d...\n", static_cast<int>(program));
    files.Delete();
    return program;
}

void QelGLSLDeleteProgram(uint32_t* program) {
    if (*program == kQelGLNoObject) return;
    glDeleteProgram(*program);
    *program = kQelGLNoObject;
}
