#include "platform/QelDialogs.h"

#include <algorithm>
#include <cstring>

#include "platform/QelDialogLayout.h"
#include "platform/QelTerminal.h"

class QelDialog {
public:
    explicit QelDialog(const QelDialogTemplate& lines) : fLines(lines) {}

    void Run(QelDialogProc proc) {
        proc(this, QelDialogMessage::kInit);
        fTerminal.Show(fLines, fColumn, fRow);
        while (!fEnded) {
            const QelTerminalEvent event = fTerminal.NextEvent();
            if (event.kind == QelTerminalEvent::kEndOfInput) return;
            proc(this, GetMessage(event));
        }
    }

    void Center() {
        fColumn = std::max(0, (fTerminal.Columns() - Width()) / 2);
        fRow = std::max(0, (fTerminal.Rows() - Height()) / 2);
    }

    void End() { fEnded = true; }

private:
    int Width() const { return static_cast<int>(fLines.front().size()); }
    int Height() const { return static_cast<int>(fLines.size()); }

    QelDialogMessage GetMessage(const QelTerminalEvent& event) const {
        switch (event.kind) {
            case QelTerminalEvent::kEnter:
            case QelTerminalEvent::kEscape:
                return QelDialogMessage::kCommand;
            case QelTerminalEvent::kClick: {
                const int x = event.column - fColumn;
                const int y = event.row - fRow;
                const bool inside = x >= 0 && x < Width() && y >= 0 && y < Height();
                return inside ? QelDialogMessage::kMouseDown : QelDialogMessage::kOther;
            }
            default:
                return QelDialogMessage::kOther;
        }
    }

    QelTerminal fTerminal;
    const QelDialogTemplate& fLines;
    int fColumn = 0;
    int fRow = 0;
    bool fEnded = false;
};

namespace {

constinit bool gInitialized = false;

using Block = std::vector<std::string>; // lines of equal length

size_t GetWidth(const Block& block) { return block.empty() ? 0 : block.front().size(); }

void PadLine(std::string* line, size_t width, bool centered) {
    const size_t missing = width - line->size();
    const size_t left = centered ? missing / 2 : 0;
    line->insert(0, left, ' ');
    line->append(missing - left, ' ');
}

Block StackBlocks(const std::vector<Block>& blocks, bool centered) {
    size_t width = 0;
    for (const Block& block : blocks)
        width = std::max(width, GetWidth(block));
    Block stack;
    for (const Block& block : blocks)
        for (std::string line : block) {
            PadLine(&line, width, centered);
            stack.push_back(std::move(line));
        }
    return stack;
}

Block JoinBlocks(const std::vector<Block>& blocks) {
    Block row;
    for (const Block& block : blocks) {
        const size_t width = GetWidth(row);
        row.resize(std::max(row.size(), block.size()), std::string(width, ' '));
        for (size_t i = 0; i < row.size(); i++) {
            if (width > 0) row[i] += ' ';
            row[i] += i < block.size() ? block[i] : std::string(GetWidth(block), ' ');
        }
    }
    return row;
}

Block ArrangeItem(const QelDialogItem& item) {
    if (item.kind == "static_text") return {QelDisplayedText(item.Attribute("name"))};
    std::vector<Block> children;
    for (const QelDialogItem& child : item.children)
        children.push_back(ArrangeItem(child));
    if (item.Attribute("placement") == "place_row") return JoinBlocks(children);
    return StackBlocks(children, item.Attribute("child_horizontal") == "align_center");
}

QelDialogTemplate MakeTemplate(const QelDialogItem& dialog) {
    const std::string title = ' ' + QelDisplayedText(dialog.Attribute("name")) + ' ';
    const Block button = {"      ", "[ OK ]"};
    Block content = StackBlocks({ArrangeItem(dialog), button}, true);
    const size_t width = std::max(GetWidth(content), title.size()) + 4;

    const std::string bar = '+' + std::string(width, '-') + '+';
    QelDialogTemplate lines = {bar};
    lines.front().replace(2, title.size(), title);
    for (std::string& line : content) {
        PadLine(&line, width, true);
        lines.push_back('|' + line + '|');
    }
    lines.push_back(bar);
    return lines;
}

} // namespace

int InitializePIExpressDialogs(const void* basicSuite) {
    gInitialized = basicSuite && QelTerminal::IsAvailable();
    return gInitialized ? 0 : 1;
}

void DeinitializePIExpressDialogs(const void*) { gInitialized = false; }

std::optional<QelDialogTemplate> PIDMWinExpressDialog(std::span<const QelPluginResource> resources,
                                                      int id) {
    if (!gInitialized) return std::nullopt;
    const auto resource = std::ranges::find_if(resources, [id](const QelPluginResource& r) {
        return r.id == id && std::strcmp(r.type, "EXVW") == 0;
    });
    constexpr size_t kVersionBytes = 2;
    if (resource == resources.end() || resource->data.size() <= kVersionBytes) return std::nullopt;

    const char* text = reinterpret_cast<const char*>(resource->data.data()) + kVersionBytes;
    const size_t length = strnlen(text, resource->data.size() - kVersionBytes);
    const auto layout = QelReadDialogLayout({text, length});
    if (!layout) return std::nullopt;
    return MakeTemplate(*layout);
}

void QelRunDialog(const QelDialogTemplate& lines, QelDialogProc proc) {
    QelDialog(lines).Run(proc);
}

void CenterWindow(QelDialog* dialog) { dialog->Center(); }

void EndDialog(QelDialog* dialog) { dialog->End(); }
