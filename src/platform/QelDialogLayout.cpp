#include "platform/QelDialogLayout.h"

namespace {

class Reader {
public:
    explicit Reader(std::string_view text) : fRest(text) {}

    // Reads items up to the end of their list. False for a misplaced part.
    bool ReadItems(bool nested, std::vector<QelDialogItem>* items) {
        while (!fRest.empty()) {
            const std::string_view part = NextPart();
            const size_t colon = part.find(": ");
            if (part == "}") return nested;
            if (part == "{") {
                if (items->empty() || !ReadItems(true, &items->back().children)) return false;
            } else if (colon != part.npos) {
                if (items->empty()) return false;
                items->back().attributes.emplace(part.substr(0, colon), part.substr(colon + 2));
            } else {
                items->push_back({std::string(part), {}, {}});
            }
        }
        return !nested;
    }

private:
    std::string_view NextPart() {
        const size_t tab = fRest.find('\t');
        const std::string_view part = fRest.substr(0, tab);
        fRest.remove_prefix(tab == fRest.npos ? fRest.size() : tab + 1);
        return part;
    }

    std::string_view fRest;
};

} // namespace

std::string QelDialogItem::Attribute(const std::string& key) const {
    const auto found = attributes.find(key);
    return found == attributes.end() ? std::string() : found->second;
}

std::optional<QelDialogItem> QelReadDialogLayout(std::string_view text) {
    std::vector<QelDialogItem> items;
    if (!Reader(text).ReadItems(false, &items) || items.size() != 1) return std::nullopt;
    return std::move(items.front());
}

std::string QelDisplayedText(const std::string& key) {
    const size_t equals = key.find('=');
    const bool isKey = key.starts_with("$$$/") && equals != key.npos;
    return isKey ? key.substr(equals + 1) : key;
}
