#include "gl/context/objects/QelGLOcclusionQuery.h"

#include <GL/glew.h>

#include "gl/errors/QelGLDiagnostics.h"

namespace {

class Query {
public:
    Query() {
        glGenQueries(1, &fQuery);
        glBeginQuery(GL_SAMPLES_PASSED, fQuery);
    }
    ~Query() {
        End();
        glDeleteQueries(1, &fQuery);
    }
    Query(const Query&) = delete;
    Query& operator=(const Query&) = delete;

    int Result() {
        End();
        GLint samples = 0;
        glGetQueryObjectiv(fQuery, GL_QUERY_RESULT, &samples);
        return samples;
    }

private:
    void End() {
        if (fIsCounting) glEndQuery(GL_SAMPLES_PASSED);
        fIsCounting = false;
    }

    GLuint fQuery = 0;
    bool fIsCounting = true;
};

} // namespace

std::optional<int> QelCountVisibleSamples(const std::function<void()>& draw) {
    if (!GLEW_ARB_occlusion_query) return std::nullopt;
    Query query;
    draw();
    const int samples = query.Result();
    QelGLErrorCheckpoint();
    return samples;
}
