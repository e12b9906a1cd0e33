// Reads the text that describes a dialog.
//
// Tabs separate its parts. A word opens an item, and each "key: value" after it is an attribute of
// that item. Items between "{" and "}" lie inside the item before. Texts are localisation keys that
// carry their English text after the first "=".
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

// Nothing, unless the text is one item with everything else inside it.
std::optional<QelDialogItem> QelReadDialogLayout(std::string_view text);

// What the user reads for a localisation key. Other texts stand for themselves.
std::string QelDisplayedText(const std::string& key);
