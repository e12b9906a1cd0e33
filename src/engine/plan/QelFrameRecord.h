// A frame's own copy of the host's record. The steps of the frame may change it. At the end the
// host's record receives the answers that the host expects, also when the frame failed; everything
// else in it stays as the host left it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "scene/frame/QelBoundRecord.h"

class QelFrameRecord {
public:
    // The host's record must outlive this object.
    explicit QelFrameRecord(const QelBoundRecord& host);
    ~QelFrameRecord();
    QelFrameRecord(const QelFrameRecord&) = delete;
    QelFrameRecord& operator=(const QelFrameRecord&) = delete;

    // Leads to the copy.
    const QelBoundRecord& Bound() const { return fBound; }

    // After a frame that has its picture: tells the host how the pixels lie in its buffer.
    void AnswerPicture();

private:
    RenderRecord& fHost;
    const std::unique_ptr<RenderRecord> fOwn;
    std::vector<uint8_t> fBefore; // the answers' places, one after the other
    QelBoundRecord fBound;
};
