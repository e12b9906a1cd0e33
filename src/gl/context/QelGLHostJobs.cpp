#include "gl/context/QelGLHostJobs.h"

#include <GL/glew.h>

#include <algorithm>
#include <iterator>

namespace {

constexpr int kPlacesForSettings = 6; // on OpenGL's stack: passes save them inside each other

// OpenGL doesn't tell, but refuses to begin it inside itself. Otherwise it misses the query.
bool DrawsConditionally() {
    if (!GLEW_VERSION_3_0) return false;
    GLint flags = 0;
    glGetIntegerv(GL_CONTEXT_FLAGS, &flags);
    if (flags & GL_CONTEXT_FLAG_NO_ERROR_BIT_KHR) return false;
    const bool tellsHost = GLEW_KHR_debug && glIsEnabled(GL_DEBUG_OUTPUT);
    if (tellsHost) glDisable(GL_DEBUG_OUTPUT);
    glGetError();
    glBeginConditionalRender(0, GL_QUERY_WAIT);
    const bool isInside = glGetError() == GL_INVALID_OPERATION;
    if (tellsHost) glEnable(GL_DEBUG_OUTPUT);
    return isInside;
}

} // namespace

bool QelGLIsHostBusy() {
    GLint mode = GL_RENDER, list = 0, isFeedingBack = 0, saved = 0, places = kPlacesForSettings;
    glGetIntegerv(GL_RENDER_MODE, &mode);
    glGetIntegerv(GL_LIST_INDEX, &list); // that takes down all that is called
    if (GLEW_VERSION_3_0) glGetIntegerv(GL_TRANSFORM_FEEDBACK_BUFFER_ACTIVE, &isFeedingBack);
    // On a full stack the engine would take the host's own settings off.
    glGetIntegerv(GL_ATTRIB_STACK_DEPTH, &saved);
    glGetIntegerv(GL_MAX_ATTRIB_STACK_DEPTH, &places);
    return mode != GL_RENDER || list || isFeedingBack || saved + kPlacesForSettings > places ||
           DrawsConditionally();
}

bool QelGLIsHostCounting() {
    constexpr GLenum kCounts[] = {GL_SAMPLES_PASSED, GL_ANY_SAMPLES_PASSED,
                                  GL_PRIMITIVES_GENERATED};
    return GLEW_VERSION_3_3 && std::ranges::any_of(kCounts, [](GLenum count) {
               GLint query = 0;
               glGetQueryiv(count, GL_CURRENT_QUERY, &query);
               return query != 0;
           });
}
