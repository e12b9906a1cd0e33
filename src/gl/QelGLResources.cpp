#include "gl/QelGLResources.h"

#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/surface/QelSurfaceShaderTest.h"
#include "records/RenderRecord.h"

bool QelGLResources::Start(const RenderRecord& record) {
    const auto giveUp = [this](const char* kind, const char* file, int line, const char* text) {
        QelLogPrint("XXXXXXXXXXX - OpenGL Initialize Try Block: %s: OpenGL error at %s:%d [%s]\n",
                    kind, file, line, text);
        QelLogPrint("Declaring Initialization as FAILED...\n");
        fContext.DisableOpenGL();
    };
    const QelRenderState& state = record.renderState;
    try {
        fContext.CheckContext([&] {
            return QelSurfaceShadersWork(state.shaderProviderFunction,
                                         QelWantsCgSurfaces(state, fContext.ContextSupports()));
        });
        if (!fContents) fContents = std::make_unique<Contents>();
        fContext.RestoreContext();
    } catch (const ExceptionOGL& exception) {
        giveUp("OpenGL Exception", exception.file, exception.line, exception.message);
    } catch (const InternalException& exception) {
        giveUp("Internal Exception", exception.file, exception.line, exception.condition);
    }
    return IsUsable();
}

bool QelGLResources::Activate() { return IsUsable() && fContext.Activate(true); }

void QelGLResources::Update(const QelSceneInput& scene, const QelDrawBuffer& target) {
    try {
        const QelGLCacher::Changes changes = Caches().Refresh(scene, target, &fContext);
        if (changes.geometry || changes.places || changes.lights || changes.glass)
            Renderer().SceneChanged();
    } catch (...) { // what it had found is lost
        Caches().Geometry().Clear();
        Renderer().SceneChanged();
        throw;
    }
}

void QelGLResources::UpdateTexture(const QelTextureKey& key, const QelSceneInput& scene) {
    Caches().UpdateTexture(key, scene, fContext.ContextSupports());
    Renderer().UpdateTexture(key, scene);
}

void QelGLResources::Release() {
    if (!fContents) return;
    fContext.Activate(false);
    fContents.reset();
    fContext.ReleaseContext();
}
