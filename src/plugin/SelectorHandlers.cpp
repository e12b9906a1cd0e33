#include "plugin/SelectorHandlers.h"

#include "base/QelAssert.h"
#include "base/QelLog.h"
#include "base/QelMemory.h"
#include "base/QelText.h"
#include "engine/QelGLEngine.h"
#include "engine/pixels/QelCross.h"
#include "records/QelTextureKey.h"
#include "records/RenderRecord.h"

namespace {

// The record's engine, with the record as it is now. Null without one.
QelGLEngine* BindEngine(RenderRecord* record) {
    if (!record || !record->enginePtr) return nullptr;
    record->enginePtr->SetRenderRecord(record);
    return record->enginePtr;
}

bool CanBracketRender(const RenderRecord* record) {
    return record && record->drawBuffer.pixels && record->enginePtr;
}

// An engine that is ready to render, or null.
std::unique_ptr<QelGLEngine> MakeEngine(QelErrorCode* error, RenderRecord* record) {
    std::unique_ptr<QelGLEngine> engine = QelNewGLEngine();
    if (!engine) {
        QelSetMemoryError(error);
        return nullptr;
    }
    engine->SetRenderRecord(record);
    engine->ReadGPUMemoryBudget();
    if (!engine->Init(error) || *error) return nullptr;

    engine->SetRenderRecord(record);
    record->engineReadyFlags[0] = 1;
    record->engineReadyFlags[1] = 1;
    record->styleStatusFlag = 1;
    engine->PrepareRenderer(error);
    if (*error) return nullptr;
    return engine;
}

// Shows in the host's buffer that there is still no engine when a render ends, be it by an
// exception.
class MissingEngineMark {
public:
    explicit MissingEngineMark(const RenderRecord& record) : fRecord(record) {}
    ~MissingEngineMark() {
        constexpr uint32_t kOpaqueRed = 0xFFFF0000; // blue, green, red, alpha
        if (!fRecord.enginePtr) QelDrawCross(fRecord.drawBuffer, kOpaqueRed);
    }

private:
    const RenderRecord& fRecord;
};

void CheckScenePointer(const RenderRecord* renderRecord) {
    QEL_ASSERT(renderRecord->data, "There is no scene");
}

} // namespace

void DoPrepareU3DRenderer(QelErrorCode* error, RenderRecord* record) {
    if (!record) return;
    QelMemorySetHooks(record->allocateFunction, record->freeFunction);
    DoDestroyEngine(error, record); // a host may ask again without selector 102 in between
    record->enginePtr = MakeEngine(error, record).release();
    if (record->enginePtr)
        QelLogPrint(
            "======================= QelGLEngine() Instantiation/Initialization "
            "(DoPrepareU3DRenderer()) Is Successful! =======================\n");
    else
        QelLogPrint("+++!!! ERROR: DoPrepareU3DRenderer() FAILED, engine not created. +++\n");
}

void DoRender(QelErrorCode* error, RenderRecord* record) {
    if (!record) return;
    const MissingEngineMark mark(*record);
    CheckScenePointer(record);
    if (!record->enginePtr) {
        QelLogPrint("Quillmere3DEngine::DoRender() got called, but engine is not created yet.\n");
        QelLogPrint("Attempting to create new engine.\n");
        DoPrepareU3DRenderer(error, record);
    }
    if (!record->enginePtr) {
        QelLogPrint("ERROR:Quillmere3DEngine::DoRender() got called, engine creation failed!!!.\n");
        QelLogPrint("ERROR:Putting red 'X' into the buffer and bailing!\n");
        return;
    }
    CheckScenePointer(record);
    BindEngine(record)->Render(error);
}

void DoDestroyEngine(QelErrorCode*, RenderRecord* record) {
    if (!record) return;
    delete record->enginePtr;
    record->enginePtr = nullptr;
}

void DoRenderStateChanged(QelErrorCode*, RenderRecord* record) {
    QelGLEngine* engine = BindEngine(record);
    if (!engine) return;
    engine->UpdateStyleStatusFlag();
    engine->InvalidateVolumeRenderer();
}

void DoPrepareScene(QelErrorCode* error, RenderRecord* record) {
    if (QelGLEngine* engine = BindEngine(record)) engine->PrepareRenderer(error);
}

void DoUpdateTexture(QelErrorCode* error, RenderRecord* record) {
    QelGLEngine* engine = BindEngine(record);
    if (!engine) return;
    const QelRenderState& state = record->renderState;
    QelTextureKey key{};
    key.fQuillmereID = state.textureUpdateID;
    QelCopyText(key.name, sizeof key.name, state.textureUpdateName);
    engine->UpdateTexture(error, key);
}

void DoReleaseResources(QelErrorCode*, RenderRecord* record) {
    QelGLEngine* engine = BindEngine(record);
    if (!engine) return;
    QelLogPrint("*********** DoReleaseResources() Call *****************\n");
    engine->ReleaseGPUResources();
    QelLogPrint("*********** DoReleaseResources() Call Done ************\n");
}

void DoRebindRecord(QelErrorCode*, RenderRecord* record) { BindEngine(record); }

void DoBeginRenderSelector(QelErrorCode* error, RenderRecord* record) {
    if (CanBracketRender(record))
        record->enginePtr->DoBeginRender(error);
    else
        *error = QEL_ERROR_MEMORY;
}

void DoEndRender(QelErrorCode* error, RenderRecord* record) {
    if (CanBracketRender(record)) record->enginePtr->DoEndRender(error, true);
}

void DoSetStatusFlag(QelErrorCode* error, RenderRecord* record) {
    if (QelGLEngine* engine = BindEngine(record)) engine->SetStatusFlag(error);
}
