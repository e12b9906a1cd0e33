// Reads the text that describes a dialog.
//
// Its parts are separated by tabs. A word starts an item, and each "key: value" after it is an
// attribute of that item. Items between "{" and "}" are children of the item before. Texts are
// localisation keys, with the English text after the first "=".
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct QelDialogItem {
    std::string kind; // dialog, group, static_text ...
    std::map<std::string, std::string> attributes;
    std::vector<QelDialogItem> children;

    std::string Attribute(const std::string& key) const; // empty when there is none
};

// None unless the text is a single item that contains all others.
std::optional<QelDialogItem> QelReadDialogLayout(std::string_view text);

// The text that a localisation key stands for. Other texts stay as they are.
std::string QelDisplayedText(const std::string& key);
