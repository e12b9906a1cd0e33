// The records of a list by their names, for those who look up many: a scene may have thousands.
// Valid while nobody changes the list or a name.
#pragma once

#include <string_view>
#include <unordered_map>

#include "scene/lists/QelRecordList.h"

template <class Record>
class QelRecordNames {
public:
    explicit QelRecordNames(Record* first) {
        for (Record* record = first; record; record = record->next)
            fRecords.try_emplace(NameOf(record->name), record);
    }

    // The same as QelFindRecordByName().
    Record* Find(const char* name) const {
        const auto found = fRecords.find(NameOf(name));
        return found == fRecords.end() ? nullptr : found->second;
    }

private:
    static std::string_view NameOf(const char* name) { return {name, strnlen(name, kQelNameLength)}; }

    std::unordered_map<std::string_view, Record*> fRecords;
};
