#include "engine/plan/QelFrameRecord.h"

#include <cstddef>
#include <cstring>
#include <utility>

#include "records/RenderRecord.h"

namespace {

struct Field {
    size_t offset, size;
};
#define FIELD(name) \
    { offsetof(RenderRecord, name), sizeof(std::declval<RenderRecord>().name) }

// All that a frame tells the host, but for the picture.
constexpr Field kAnswers[] = {
    FIELD(shadersCompiled),
    FIELD(progressFunction),
    // Where the axis widget is, for the host's pointer.
    FIELD(overlayState.currentWidgetRenderSettings),
    FIELD(renderState.canvasControls),
    FIELD(renderState.currentRenderSettings.face_style),
    FIELD(renderState.clipPlane.drawPlane),
    FIELD(renderState.objectPlacement.scales),
    FIELD(renderState.initialBoundingBox),
    FIELD(renderState.viewRect),
    FIELD(renderState.focusDepth),
    FIELD(renderState.vertexBuffersDirty),
    FIELD(renderState.paintBuffer.tileRect),
    FIELD(renderState.faceIDsInBoundingBoxMode),
    // Whether the host is to call for further passes.
    FIELD(renderState.renderQuality),
    FIELD(renderState.progressivePass),
    FIELD(renderState.zuzTileStats),
};
#undef FIELD

uint8_t* BytesOf(RenderRecord& record) { return reinterpret_cast<uint8_t*>(&record); }

} // namespace

QelFrameRecord::QelFrameRecord(const QelBoundRecord& host)
    : fHost(*host.record), fOwn(std::make_unique<RenderRecord>(fHost)), fBound(host) {
    fBound.record = fOwn.get();
    fBound.state = &fOwn->renderState;
    for (const auto& [offset, size] : kAnswers)
        fBefore.insert(fBefore.end(), BytesOf(*fOwn) + offset, BytesOf(*fOwn) + offset + size);
}

// The host's callbacks may have changed what the frame left alone: a person goes on working while
// the picture is made.
QelFrameRecord::~QelFrameRecord() {
    const uint8_t* before = fBefore.data();
    for (const auto& [offset, size] : kAnswers) {
        const uint8_t* after = BytesOf(*fOwn) + offset;
        if (std::memcmp(before, after, size) != 0)
            std::memcpy(BytesOf(fHost) + offset, after, size);
        before += size;
    }
}

void QelFrameRecord::AnswerPicture() {
    const QelRect area = fHost.drawBuffer.allTileRect;
    fHost.drawBuffer = fOwn->drawBuffer;
    fHost.drawBuffer.allTileRect = area;
}
