// Knows the contexts in which the engine has drawn, by marks that it leaves there. Their handles
// are no help: the system gives the handle of a closed window to the next one.
#pragma once

#include <string>
#include <vector>

#include "gl/context/objects/QelGLDelete.h"

class QelGLKnownContexts {
public:
    // Whether the current context has the objects that were made since the last Enter(). It may be
    // another one that shares them.
    bool HasObjects() const;

    // Around everything that draws. Deletes what was left over in the current context.
    void Enter();
    void Leave();

    // For the objects that were made since the last Enter(), while they can't be deleted.
    QelGLLeftovers& Leftovers();

    // Takes the marks out of the current context, in which nothing is left.
    void Forget();

private:
    // Framebuffers and vertex arrays belong to one context.
    struct Context {
        uint32_t mark; // a vertex array, since some drivers share framebuffers all the same
        std::string label;
        QelGLFramebufferHome framebuffers;
    };
    // Contexts share all other objects.
    struct Group {
        void* mark; // a sync object
        std::string label;
        QelGLLeftovers objects;
        std::vector<Context> contexts;
    };
    static bool IsHere(const Group& group);
    static bool IsHere(const Context& context);
    static Group MarkGroup();
    static Context MarkContext();

    std::vector<Group> fGroups; // the last one that was entered comes first, as do its contexts
};
