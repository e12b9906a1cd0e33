#include "gl/QelGLResources.h"

#include <algorithm>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/surface/QelSurfaceShaderTest.h"
#include "records/RenderRecord.h"
#include "scene/material/QelTextureKeys.h"

QelGLResources::QelGLResources(std::function<void()> releaseRest)
    : fReleaseRest(std::move(releaseRest)) {}

QelGLResources::~QelGLResources() {
    fContext.GiveUp([this] { fContents.reset(); });
}

void QelGLResources::Bind(const RenderRecord& record) {
    fRecord = &record;
    fContext.UpdateFromRenderRecord(record);
}

// ---- Where to draw

bool QelGLResources::Start(const RenderRecord& record) {
    Bind(record);
    fIsStarted = true;
    return IsUsable() || StartHere();
}

bool QelGLResources::StartHere() {
    const auto giveUp = [this](const char* kind, const char* file, int line, const char* text) {
        QelLogPrint("XXXXXXXXXXX - OpenGL Initialize Try Block: %s: OpenGL error at %s:%d [%s]\n",
                    kind, file, line, text);
        QelLogPrint("Declaring Initialization as FAILED...\n");
        fContext.DisableOpenGL();
    };
    const QelRenderState& state = fRecord->renderState;
    try {
        fContext.CheckContext([&] {
            return QelSurfaceShadersWork(state.shaderProviderFunction,
                                         QelWantsCgSurfaces(state, fContext.ContextSupports()));
        });
        fContents = std::make_unique<Contents>();
        fChangedTextures = fSwitchedOff;
    } catch (const ExceptionOGL& exception) {
        giveUp("OpenGL Exception", exception.file, exception.line, exception.message);
    } catch (const InternalException& exception) {
        giveUp("Internal Exception", exception.file, exception.line, exception.condition);
    }
    return IsUsable();
}

bool QelGLResources::Activate() {
    if (!fIsStarted) return false;
    if (fContext.NeedsNewContext()) {
        QelLogPrint("The host's OpenGL is another one now, so the engine begins anew.\n");
        ReleaseContents();
    }
    const bool hasFailed = fContext.ContextSupports().fDisableOpenGL;
    if (!IsUsable() && (hasFailed || !StartHere())) return false;
    if (fContext.Activate(true)) return true;
    ReleaseContents(); // the next frame begins anew
    QelRefuse("The driver has lost the engine's OpenGL context");
}

// ---- What the host changes

void QelGLResources::Update(const QelSceneInput& scene, const QelDrawBuffer& target) {
    UpdateTextures(scene);
    const bool startsAnew = std::exchange(fIsIncomplete, true);
    if (startsAnew) Caches().Geometry().Clear();
    const QelGLCacher::Changes changes = Caches().Refresh(scene, target, &fContext);
    if (changes.lights) QelLogPrint("NOTE: Light Tally Changed!\n");
    if (changes.glass)
        QelLogPrint(
            "TRANSPARENCY: State of transparency changed, rebuild transparent triangle "
            "cache... \n");
    if (startsAnew || changes.geometry || changes.places || changes.lights || changes.glass)
        Renderer().SceneChanged();
    fIsIncomplete = false;
}

void QelGLResources::TextureChanged(const QelTextureKey& key) {
    if (fContents) fChangedTextures.push_back(key);
    QelTextureKey off = key;
    if (key.fQuillmereID >= 0) off.fQuillmereID = ~key.fQuillmereID;
    std::erase_if(fSwitchedOff,
                  [&](const QelTextureKey& other) { return QelTextureKeyEquals(off, other); });
    if (key.fQuillmereID < 0) fSwitchedOff.push_back(key);
}

void QelGLResources::UpdateTextures(const QelSceneInput& scene) {
    while (!fChangedTextures.empty()) {
        const QelTextureKey key = fChangedTextures.front();
        fChangedTextures.erase(fChangedTextures.begin());
        try {
            Caches().UpdateTexture(key, scene, fContext.ContextSupports());
            Renderer().UpdateTexture(key, scene);
        } catch (const std::exception&) {
            QelAssertFailed(QEL_SOURCE_POSITION, "[ false ]",
                            "A changed texture can't be brought to the graphics card");
            Caches().ReleaseMaterials(); // the next frame asks for it again
        }
    }
}

void QelGLResources::VolumeChanged() {
    if (fContents) fContents->renderer.VolumeChanged();
}

void QelGLResources::CutChanged() {
    if (fContents) fContents->renderer.CutChanged();
}

// ---- Release

void QelGLResources::Release() {
    ReleaseContents();
    fSwitchedOff.clear();
    fIsStarted = false;
}

void QelGLResources::ReleaseContents() {
    fContext.GiveUp([this] {
        fReleaseRest();
        fContents.reset();
    });
    fContext.ReleaseContext();
}

void QelGLResources::ReleaseMaterials() {
    if (!fContents) return;
    fContext.GiveUp([this] {
        Caches().ReleaseMaterials();
        Caches().Lights().ForgetShadowMaps();
        Renderer().ReleaseShadows();
    });
}
