#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/editor/EngineLibrary.h"
#include "records/QelHostResult.h"
#include "records/RenderRecord.h"

// Plays the image editor: it owns what host and engine share, and asks the engine for jobs.
class Editor {
public:
    // The engine draws into an image of this size.
    Editor(const EngineLibrary& library, int width, int height);
    ~Editor();
    Editor(const Editor&) = delete;
    Editor& operator=(const Editor&) = delete;

    // Any selector (QelPluginSelector). Nothing comes back when the engine gave no answer, as
    // before selector 123 and after the about box.
    std::optional<QelHostResult> Send(int selector);
    // The same for jobs that must succeed: throws std::runtime_error when one doesn't.
    void Ask(int selector);

    RenderRecord& Record() { return *fRecord; }

    // The image as the engine left it, as a PNG file.
    void SavePicture(const std::string& path) const;

private:
    const EngineLibrary& fLibrary;
    // Zeroed, since the engine reads all of it; never moved, since it keeps the address.
    std::unique_ptr<RenderRecord> fRecord = std::make_unique<RenderRecord>();
    QelScene* fScene = nullptr;
    std::vector<uint8_t> fPixels;
    intptr_t fDataSlot = 0;
};
