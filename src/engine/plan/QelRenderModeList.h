// The styles that the host can offer to its user.
#pragma once

#include <cstdint>
#include <vector>

struct RenderRecord;

enum class QelRenderModeSet { kWithoutGL, kMinimalGL, kAll };

// Owns the arrays that it shows the host, and takes them back at its end.
class QelRenderModeList {
public:
    QelRenderModeList() = default;
    ~QelRenderModeList() { Withdraw(); }
    QelRenderModeList(const QelRenderModeList&) = delete;
    QelRenderModeList& operator=(const QelRenderModeList&) = delete;

    // Leaves a list alone that another engine has put there. The record must outlive this object.
    void Report(RenderRecord* record, QelRenderModeSet set);

private:
    void Withdraw();

    RenderRecord* fRecord = nullptr;
    std::vector<char16_t*> fNames;
    std::vector<uint64_t> fDescriptors;
    std::vector<uint64_t> fStyles;
};
