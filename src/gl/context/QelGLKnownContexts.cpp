#include "gl/context/QelGLKnownContexts.h"

#include <GL/glew.h>

#include <algorithm>

#include "base/QelLog.h"
#include "gl/context/objects/QelGLVertexArrayObject.h"

namespace {

// A context that was closed is never seen again.
constexpr size_t kMostKept = 16;

// The host may have got an object with the same name or address since, so the marks are labelled.
std::string NextLabel() {
    static int gLabels = 0; // only used on the host's calling thread, like all of OpenGL
    return "Quillmere 3D engine " + std::to_string(++gLabels);
}

// Without them, the host's context counts as the one it was before.
bool HasMarks() { return GLEW_VERSION_3_2 || GLEW_ARB_sync; }
bool HasLabels() { return GLEW_VERSION_4_3 || GLEW_KHR_debug; }

constexpr GLsizei kLabelSize = 64;

// Brings the element that is here to the front, or makes one.
template <class Element, class IsHere, class Make>
Element& BringToFront(std::vector<Element>& elements, IsHere isHere, Make make) {
    auto found = std::ranges::find_if(elements, isHere);
    if (found == elements.end()) {
        if (elements.size() == kMostKept) elements.pop_back();
        found = elements.insert(elements.end(), make());
    }
    std::rotate(elements.begin(), found, found + 1);
    return elements.front();
}

} // namespace

bool QelGLKnownContexts::IsHere(const Group& group) {
    if (!HasMarks()) return true;
    const auto sync = static_cast<GLsync>(group.mark);
    if (!glIsSync(sync)) return false;
    if (!HasLabels()) return true;
    char label[kLabelSize] = "";
    glGetObjectPtrLabel(sync, kLabelSize, nullptr, label);
    return group.label == label;
}

bool QelGLKnownContexts::IsHere(const Context& context) {
    if (!QelGLVertexArrayObject::IsSupported()) return true;
    if (!glIsVertexArray(context.mark)) return false;
    if (!HasLabels()) return true;
    char label[kLabelSize] = "";
    glGetObjectLabel(GL_VERTEX_ARRAY, context.mark, kLabelSize, nullptr, label);
    return context.label == label;
}

QelGLKnownContexts::Group QelGLKnownContexts::MarkGroup() {
    Group group = {nullptr, NextLabel(), {}, {}};
    if (HasMarks()) group.mark = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    if (HasMarks() && HasLabels()) glObjectPtrLabel(group.mark, -1, group.label.c_str());
    return group;
}

QelGLKnownContexts::Context QelGLKnownContexts::MarkContext() {
    Context context = {0, NextLabel(), std::make_shared<QelGLLeftovers>()};
    if (!QelGLVertexArrayObject::IsSupported()) return context;
    GLint before = 0;
    glGetIntegerv(GL_VERTEX_ARRAY_BINDING, &before);
    glGenVertexArrays(1, &context.mark);
    glBindVertexArray(context.mark); // only then does it exist
    glBindVertexArray(static_cast<GLuint>(before));
    if (HasLabels()) glObjectLabel(GL_VERTEX_ARRAY, context.mark, -1, context.label.c_str());
    return context;
}

bool QelGLKnownContexts::HasObjects() const { return !fGroups.empty() && IsHere(fGroups.front()); }

void QelGLKnownContexts::Enter() {
    const auto groupIsHere = [](const Group& group) { return IsHere(group); };
    const auto contextIsHere = [](const Context& context) { return IsHere(context); };
    Group& group = BringToFront(fGroups, groupIsHere, MarkGroup);
    Context& context = BringToFront(group.contexts, contextIsHere, MarkContext);
    group.objects.Delete();
    context.framebuffers->Delete();
    gQelGLFramebufferHome = context.framebuffers;
}

void QelGLKnownContexts::Leave() { gQelGLFramebufferHome = nullptr; }

QelGLLeftovers& QelGLKnownContexts::Leftovers() {
    if (fGroups.empty()) fGroups.emplace_back();
    return fGroups.front().objects;
}

void QelGLKnownContexts::Forget() {
    if (!HasObjects()) return;
    if (HasMarks()) glDeleteSync(static_cast<GLsync>(fGroups.front().mark));
    for (const Context& context : fGroups.front().contexts)
        if (context.mark && IsHere(context)) glDeleteVertexArrays(1, &context.mark);
    fGroups.erase(fGroups.begin());
}
