#pragma once

#include <functional>
#include <string>

#include "engine/QelGLEngine.h"
#include "records/QelTextureKey.h"
#include "records/RenderRecord.h"

// What the engines of a test do, and what was done with them.
struct EngineScript {
    std::string calls;
    int living = 0;
    bool initAnswer = true;
    std::string failingCall;
    std::function<void(QelErrorCode*)> failure;
    QelTextureKey updatedTexture{};
};

// An engine that writes down what is asked of it and fails where the test wants it to.
class EngineDouble : public QelGLEngine {
public:
    static inline EngineScript script;

    static std::unique_ptr<QelGLEngine> New() { return std::make_unique<EngineDouble>(); }

    EngineDouble() {
        script.living++;
        Note("new");
    }
    ~EngineDouble() override { script.living--; }

    void SetRenderRecord(RenderRecord*) override { Note("bind"); }
    void ReadGPUMemoryBudget() override { Note("budget"); }
    bool Init(QelErrorCode* error) override {
        Note("init", error);
        return script.initAnswer;
    }
    void PrepareRenderer(QelErrorCode* error) override { Note("prepare", error); }
    void DoBeginRender(QelErrorCode* error) override { Note("begin", error); }
    void Render(QelErrorCode* error) override { Note("render", error); }
    void DoEndRender(QelErrorCode* error, bool readBack) override {
        Note(readBack ? "end+read" : "end", error);
    }
    void UpdateTexture(QelErrorCode* error, const QelTextureKey& key) override {
        script.updatedTexture = key;
        Note("texture", error);
    }
    void ReleaseGPUResources() override { Note("release"); }
    void UpdateStyleStatusFlag() override { Note("style"); }
    void InvalidateVolumeRenderer() override { Note("volume"); }
    void SetStatusFlag(QelErrorCode* error) override { Note("status", error); }

private:
    static void Note(const std::string& call, QelErrorCode* error = nullptr) {
        script.calls += call + ' ';
        if (call == script.failingCall) script.failure(error);
    }
};
