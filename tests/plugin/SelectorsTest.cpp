#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <new>
#include <stdexcept>
#include <thread>
#include <vector>

#include "base/QelMemory.h"
#include "plugin/PluginMain.h"
#include "records/PluginParamBlock.h"
#include "records/QelHostResult.h"
#include "records/QelPluginSelector.h"
#include "records/engine/PluginGlobals.h"
#include "tests/plugin/EngineDouble.h"

namespace {

constexpr int16_t kUnwritten = 77;
constexpr int kSide = 50;

// A host with an open record, and engines that do as they are told.
class Selectors : public testing::Test {
protected:
    Selectors() {
        EngineDouble::script = {};
        QelNewGLEngine = EngineDouble::New;
        fRecord->data = &fScene;
        fRecord->interfaceVersion = kQelRenderRecordVersion;
        fRecord->drawBuffer.pixels = reinterpret_cast<uint8_t*>(fPixels.data());
        fRecord->drawBuffer.rowBytes = kSide * 4;
        fRecord->drawBuffer.sceneSize = {kSide, kSide};
        fRecord->drawBuffer.tileRect = {0, 0, kSide, kSide};
    }
    ~Selectors() override {
        delete fRecord->enginePtr;
        QelNewGLEngine = fNewEngine;
        QelMemorySetHooks(nullptr, nullptr);
    }

    int Send(int selector, RenderRecord* record, intptr_t dataSlot = 0) {
        fBlock.renderRecord = record;
        int16_t result = kUnwritten;
        PluginMain(static_cast<int16_t>(selector), &fBlock, &dataSlot, &result);
        return result;
    }
    int Send(int selector) { return Send(selector, fRecord.get()); }

    void FailAt(const char* call, std::function<void(QelErrorCode*)> failure) {
        EngineDouble::script.failingCall = call;
        EngineDouble::script.failure = std::move(failure);
    }

    // What the engine was asked since the last time.
    std::string TakeCalls() { return std::exchange(EngineDouble::script.calls, ""); }

    bool ShowsCross() const { return fPixels[0] == 0xFFFF0000 && fPixels[kSide / 2] == 0; }

    const std::unique_ptr<RenderRecord> fRecord = std::make_unique<RenderRecord>();
    QelScene* fScene = nullptr;
    std::vector<uint32_t> fPixels = std::vector<uint32_t>(kSide * kSide, 1);
    PluginParamBlock fBlock{};
    const QelGLEngineFactory fNewEngine = QelNewGLEngine;
};

TEST_F(Selectors, ReachTheEngineInOrder) {
    const struct {
        int selector;
        const char* calls;
    } cases[] = {
        {kSelectorPrepareRenderer, "new bind budget init bind prepare "},
        {kSelectorRenderStateChanged, "bind style volume "},
        {kSelectorPrepareScene, "bind prepare "},
        {kSelectorUpdateTexture, "bind texture "},
        {kSelectorRebindRecord, "bind "},
        {kSelectorBeginRender, "begin "},
        {kSelectorRender, "bind render "},
        {kSelectorEndRender, "end+read "},
        {kSelectorSetStatusFlag, "bind status "},
        {kSelectorReleaseResources, "bind release "},
        {117, ""},
        {121, ""},
        {-1, ""},
    };
    for (const auto& [selector, calls] : cases) {
        EXPECT_EQ(Send(selector), kResultNoError) << selector;
        EXPECT_EQ(TakeCalls(), calls) << selector;
    }
    EXPECT_TRUE(fRecord->engineReadyFlags[0] && fRecord->engineReadyFlags[1]);
    EXPECT_EQ(fRecord->styleStatusFlag, 1);
    EXPECT_EQ(fPixels[0], 1u);

    for (int time = 0; time < 2; time++)
        EXPECT_EQ(Send(kSelectorDestroyEngine), kResultNoError);
    EXPECT_EQ(fRecord->enginePtr, nullptr);
    EXPECT_EQ(EngineDouble::script.living, 0);
}

TEST_F(Selectors, ReplaceAnEngineThatWasNotDestroyed) {
    Send(kSelectorPrepareRenderer);
    EXPECT_EQ(Send(kSelectorPrepareRenderer), kResultNoError);
    EXPECT_EQ(EngineDouble::script.living, 1);
    EngineDouble::script.initAnswer = false;
    Send(kSelectorPrepareRenderer);
    EXPECT_EQ(fRecord->enginePtr, nullptr);
    EXPECT_EQ(EngineDouble::script.living, 0);
}

TEST_F(Selectors, DoNothingWithoutAnEngineOrARecord) {
    for (int selector = 102; selector < 123; selector++) {
        const int expected = selector == kSelectorBeginRender ? kResultOutOfMemory : kResultNoError;
        EXPECT_EQ(Send(selector), expected) << selector;
        EXPECT_EQ(Send(selector, nullptr), expected) << selector;
    }
    EXPECT_EQ(Send(kSelectorPrepareRenderer, nullptr), kResultNoError);
    EXPECT_EQ(Send(kSelectorRender, nullptr), kResultNoError);
    EXPECT_EQ(TakeCalls(), "");
}

TEST_F(Selectors, RefuseACallFromWithinACall) {
    Send(kSelectorPrepareRenderer);
    int inner = kUnwritten, onThread = kUnwritten;
    FailAt("render", [&](QelErrorCode*) {
        inner = Send(kSelectorDestroyEngine);
        // The ray tracer asks for textures on threads of its own.
        std::thread([&] { onThread = Send(kSelectorDestroyEngine); }).join();
    });
    EXPECT_EQ(Send(kSelectorRender), kResultNoError);
    EXPECT_EQ(inner, kResultFailure);
    EXPECT_EQ(onThread, kResultFailure);
    EXPECT_EQ(Send(kSelectorRender), kResultNoError) << "the engine is still there";
}

TEST_F(Selectors, BracketARenderOnlyAroundABuffer) {
    Send(kSelectorPrepareRenderer);
    TakeCalls();
    fRecord->drawBuffer.pixels = nullptr;
    EXPECT_EQ(Send(kSelectorBeginRender), kResultOutOfMemory);
    EXPECT_EQ(Send(kSelectorEndRender), kResultNoError);
    EXPECT_EQ(TakeCalls(), "");
}

// It is the engine that knows what can be rendered without one.
TEST_F(Selectors, RenderWithoutAScenePointer) {
    fRecord->data = nullptr;
    EXPECT_EQ(Send(kSelectorRender), kResultNoError);
    EXPECT_TRUE(TakeCalls().ends_with("bind render "));
}

TEST_F(Selectors, TranslateFailures) {
    const struct {
        std::function<void(QelErrorCode*)> failure;
        int result;
    } cases[] = {
        {[](QelErrorCode* error) { *error = QEL_ERROR_INCONSISTENT_MESH; }, kResultFailure},
        {[](QelErrorCode* error) { *error = QEL_ERROR_BAD_DATA; }, kResultBadSceneData},
        {[](QelErrorCode* error) { *error = QEL_ERROR_MEMORY; }, kResultOutOfMemory},
        {[](QelErrorCode* error) { *error = QEL_ERROR_RENDER_ABORTED; }, kResultFailure},
        {[](QelErrorCode*) { throw qel_exception(QEL_ERROR_BAD_DATA); }, kResultBadSceneData},
        {[](QelErrorCode*) { throw qel_exception(QEL_ERROR_RENDER_ABORTED); }, kResultFailure},
        {[](QelErrorCode*) { throw QEL_ERROR_MEMORY; }, kResultFailure},
        {[](QelErrorCode*) { throw std::bad_alloc(); }, kResultOutOfMemory},
    };
    Send(kSelectorPrepareRenderer);
    for (const auto& [failure, result] : cases) {
        FailAt("render", failure);
        EXPECT_EQ(Send(kSelectorRender), result);
    }
}

// Without an answer from the gate, a host would take a job for done that never ran.
TEST_F(Selectors, WaitForTheVersionStamp) {
    PluginGlobals globals{nullptr, kUnwritten};
    PluginGlobals* handle = &globals;
    const auto slot = reinterpret_cast<intptr_t>(&handle);
    fRecord->interfaceVersion = 2999;

    EXPECT_EQ(Send(kSelectorRender, fRecord.get(), slot), kUnwritten);
    EXPECT_EQ(TakeCalls(), "");
    EXPECT_EQ(globals.paramBlock, &fBlock);
    EXPECT_EQ(globals.result, kResultNoError);

    EXPECT_EQ(Send(kSelectorStampVersion), kResultNoError);
    EXPECT_EQ(fRecord->interfaceVersion, kQelRenderRecordVersion);
    FailAt("render", [](QelErrorCode* error) { *error = QEL_ERROR_BAD_DATA; });
    EXPECT_EQ(Send(kSelectorRender, fRecord.get(), slot), kResultBadSceneData);
    EXPECT_EQ(globals.result, kResultBadSceneData);
}

TEST_F(Selectors, NeedNeitherDataSlotNorResult) {
    fBlock.renderRecord = fRecord.get();
    PluginMain(kSelectorRender, &fBlock, nullptr, nullptr);
    EXPECT_TRUE(TakeCalls().ends_with("render "));
}

TEST_F(Selectors, TakeMemoryFromTheRecordOfTheCall) {
    static int blocks;
    blocks = 0;
    const auto allocate = [](uint64_t size) {
        blocks++;
        return std::malloc(size);
    };
    const auto release = [](void* block) {
        blocks--;
        std::free(block);
    };
    fRecord->allocateFunction = allocate;
    fRecord->freeFunction = release;
    Send(kSelectorStampVersion);
    void* block = QelMemoryAlloc(1, true);
    EXPECT_EQ(blocks, 1);
    QelMemoryFree(block);
    EXPECT_EQ(blocks, 0);

    fRecord->freeFunction = nullptr; // half a pair
    Send(kSelectorStampVersion);
    QelMemoryFree(QelMemoryAlloc(1, true));
    EXPECT_EQ(blocks, 0);
}

TEST_F(Selectors, LeaveARedCrossWhenNoEngineCanBeMade) {
    const auto succeed = [](QelErrorCode*) {};
    const struct {
        const char* call;
        std::function<void(QelErrorCode*)> failure;
        bool initAnswer;
        int result;
    } cases[] = {
        {"init", succeed, false, kResultNoError},
        {"init", [](QelErrorCode* error) { *error = QEL_ERROR_MEMORY; }, true, kResultOutOfMemory},
        {"init", [](QelErrorCode*) { throw std::runtime_error("no"); }, true, kResultFailure},
        {"prepare", [](QelErrorCode* error) { *error = QEL_ERROR_BAD_DATA; }, true,
         kResultBadSceneData},
    };
    for (const auto& [call, failure, initAnswer, result] : cases) {
        fPixels.assign(fPixels.size(), 1);
        EngineDouble::script.initAnswer = initAnswer;
        FailAt(call, failure);
        EXPECT_EQ(Send(kSelectorRender), result);
        EXPECT_TRUE(ShowsCross());
        EXPECT_EQ(fRecord->enginePtr, nullptr);
        EXPECT_EQ(EngineDouble::script.living, 0);
    }

    // The next render tries again.
    FailAt("", succeed);
    fPixels.assign(fPixels.size(), 1);
    TakeCalls();
    EXPECT_EQ(Send(kSelectorRender), kResultNoError);
    EXPECT_EQ(TakeCalls(), "new bind budget init bind prepare bind render ");
    EXPECT_FALSE(ShowsCross());
}

TEST_F(Selectors, NameTheTextureThatChanged) {
    Send(kSelectorPrepareRenderer);
    QelRenderState& state = fRecord->renderState;
    state.textureUpdateID = ~42;
    std::memset(state.textureUpdateName, 'n', sizeof state.textureUpdateName); // no terminator
    Send(kSelectorUpdateTexture);
    EXPECT_EQ(EngineDouble::script.updatedTexture.fQuillmereID, ~42);
    EXPECT_EQ(std::string(EngineDouble::script.updatedTexture.name), std::string(2047, 'n'));
}

} // namespace
