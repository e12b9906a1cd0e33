#include "gl/QelGLResources.h"

#include <algorithm>
#include <utility>

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "gl/errors/QelGLExceptions.h"
#include "gl/surface/QelSurfaceShaderTest.h"
#include "records/RenderRecord.h"
#include "scene/material/QelTextureKeys.h"

QelGLResources::QelGLResources(std::function<void()> releaseRest)
    : fReleaseRest(std::move(releaseRest)) {}

QelGLResources::~QelGLResources() {
    for (Place* place : {&fHostPlace, &fOwnPlace})
        place->context.GiveUp([place] { place->contents.reset(); });
}

void QelGLResources::Bind(const RenderRecord& record) {
    fRecord = &record;
    fHostPlace.context.UpdateFromRenderRecord(record);
    fOwnPlace.context.UpdateFromRenderRecord(record);
}

// ---- Where to draw

QelGLResources::Place& QelGLResources::ChoosePlace() {
    if (fPlace->context.IsActive()) return *fPlace;
    if (!fHostPlace.context.IsHostContextUsable()) return fOwnPlace;
    // Only there is the screen. Pictures in memory stay where they were.
    const bool toScreen = !fRecord->drawBuffer.pixels;
    return toScreen || fHostPlace.contents || !fOwnPlace.contents ? fHostPlace : fOwnPlace;
}

void QelGLResources::GoTo(Place& place) {
    const bool isLost = place.contents && !place.context.HasObjects();
    if (&place == fPlace && !isLost) return;
    fPlace->context.GiveUp(fReleaseRest);
    fPlace = &place;
    ++fMoves;
    if (!isLost) return;
    QelLogPrint(
        "The host has another OpenGL context, which doesn't share the old one's objects.\n");
    Release(place);
}

bool QelGLResources::Start(const RenderRecord& record) {
    Bind(record);
    fIsStarted = true;
    GoTo(ChoosePlace());
    return IsUsable() || StartHere();
}

bool QelGLResources::StartHere() {
    const auto giveUp = [this](const char* kind, const char* file, int line, const char* text) {
        QelLogPrint("XXXXXXXXXXX - OpenGL Initialize Try Block: %s: OpenGL error at %s:%d [%s]\n",
                    kind, file, line, text);
        QelLogPrint("Declaring Initialization as FAILED...\n");
        fPlace->context.DisableOpenGL();
    };
    const QelRenderState& state = fRecord->renderState;
    try {
        QelGLContextManager& context = fPlace->context;
        context.CheckContext([&] {
            return QelSurfaceShadersWork(state.shaderProviderFunction,
                                         QelWantsCgSurfaces(state, context.ContextSupports()));
        });
        context.RestoreContext();
        fPlace->contents = std::make_unique<Contents>();
        fPlace->changedTextures = fSwitchedOff;
        if (fPlace == &fHostPlace) Release(fOwnPlace); // it moved
    } catch (const ExceptionOGL& exception) {
        giveUp("OpenGL Exception", exception.file, exception.line, exception.message);
    } catch (const InternalException& exception) {
        giveUp("Internal Exception", exception.file, exception.line, exception.condition);
    }
    return IsUsable();
}

bool QelGLResources::Activate() {
    if (!fIsStarted) return false;
    GoTo(ChoosePlace());
    const bool hasFailed = fPlace->context.ContextSupports().fDisableOpenGL;
    return (IsUsable() || (!hasFailed && StartHere())) && fPlace->context.Activate(true);
}

bool QelGLResources::ActivateContents() {
    const Place& place = ChoosePlace();
    return place.contents && place.context.HasObjects() && Activate();
}

// ---- What the host changes

void QelGLResources::Update(const QelSceneInput& scene, const QelDrawBuffer& target) {
    UpdateTextures(scene);
    try {
        const QelGLCacher::Changes changes = Caches().Refresh(scene, target, &fPlace->context);
        if (changes.lights) QelLogPrint("NOTE: Light Tally Changed!\n");
        if (changes.glass)
            QelLogPrint(
                "TRANSPARENCY: State of transparency changed, rebuild transparent triangle "
                "cache... \n");
        if (changes.geometry || changes.places || changes.lights || changes.glass)
            Renderer().SceneChanged();
    } catch (...) { // what it had found is lost
        Caches().Geometry().Clear();
        Renderer().SceneChanged();
        throw;
    }
}

void QelGLResources::TextureChanged(const QelTextureKey& key) {
    for (Place* place : {&fHostPlace, &fOwnPlace})
        if (place->contents) place->changedTextures.push_back(key);
    QelTextureKey off = key;
    if (key.fQuillmereID >= 0) off.fQuillmereID = ~key.fQuillmereID;
    std::erase_if(fSwitchedOff,
                  [&](const QelTextureKey& other) { return QelTextureKeyEquals(off, other); });
    if (key.fQuillmereID < 0) fSwitchedOff.push_back(key);
}

void QelGLResources::UpdateTextures(const QelSceneInput& scene) {
    std::vector<QelTextureKey>& changed = fPlace->changedTextures;
    while (!changed.empty()) {
        const QelTextureKey key = changed.front();
        changed.erase(changed.begin());
        try {
            Caches().UpdateTexture(key, scene, fPlace->context.ContextSupports());
            Renderer().UpdateTexture(key, scene);
        } catch (const std::exception&) {
            QelAssertFailed(QEL_SOURCE_POSITION, "[ false ]",
                            "A changed texture can't be brought to the graphics card");
            Caches().ReleaseMaterials(); // the next frame asks for it again
        }
    }
}

void QelGLResources::VolumeChanged() {
    for (Place* place : {&fHostPlace, &fOwnPlace})
        if (place->contents) place->contents->renderer.VolumeChanged();
}

void QelGLResources::CutChanged() {
    for (Place* place : {&fHostPlace, &fOwnPlace})
        if (place->contents) place->contents->renderer.CutChanged();
}

// ---- Release

void QelGLResources::Release() {
    fPlace->context.GiveUp(fReleaseRest);
    Release(fHostPlace);
    Release(fOwnPlace);
    fSwitchedOff.clear();
    fIsStarted = false;
    ++fMoves;
}

void QelGLResources::Release(Place& place) {
    if (!place.contents) return;
    place.context.GiveUp([&] { place.contents.reset(); });
    place.context.ReleaseContext();
}

void QelGLResources::ReleaseMaterials() {
    for (Place* place : {&fHostPlace, &fOwnPlace}) {
        if (!place->contents) continue;
        place->context.GiveUp([&contents = *place->contents] {
            contents.caches.ReleaseMaterials();
            contents.caches.Lights().ForgetShadowMaps();
            contents.renderer.ReleaseShadows();
        });
    }
}
