// The linked lists of a scene: lights, cameras, meshes and animation nodes.
//
// A list is the address of the pointer to its first record. The host may use a name twice; every
// search returns the first match.
#pragma once

#include <cstring>

#include "base/QelMemory.h"
#include "records/QelScene.h"
#include "records/engine/QelRecordKind.h"

constexpr size_t kQelNameLength = 256;
constexpr size_t kQelIdLength = 36;

// The kind and the id of each record type. Ids have 36 characters and may lack a terminator.
constexpr QelRecordKind QelKindOf(const QelMesh*) { return QelRecordKind::Mesh; }
constexpr QelRecordKind QelKindOf(const QelAnimation*) { return QelRecordKind::AnimationNode; }
constexpr QelRecordKind QelKindOf(const QelLight*) { return QelRecordKind::Light; }
constexpr QelRecordKind QelKindOf(const QelCamera*) { return QelRecordKind::Camera; }

inline const char* QelRecordId(const QelMesh& mesh) { return mesh.meshID; }
inline const char* QelRecordId(const QelAnimation& node) { return node.id; }
inline const char* QelRecordId(const QelLight& light) { return light.id; }
inline const char* QelRecordId(const QelCamera& camera) { return camera.id; }

inline bool QelIdEquals(const char* a, const char* b) { return !strncmp(a, b, kQelIdLength); }

// Links the record at the end.
template <class Record>
void QelAppendRecord(Record** list, Record* record) {
    record->next = nullptr;
    while (*list)
        list = &(*list)->next;
    *list = record;
}

// Releases only the records. What they own must already be released.
template <class Record>
void QelFreeRecordList(Record** list) {
    while (Record* record = *list) {
        *list = record->next;
        QelMemoryFree(record);
    }
}

template <class Record>
Record* QelFindRecordByName(Record* const* list, const char* name) {
    if (!list) return nullptr;
    for (Record* record = *list; record; record = record->next) {
        if (!strncmp(record->name, name, kQelNameLength)) return record;
    }
    return nullptr;
}

// Releases a record with everything it owns. Meshes implement theirs in their own folder.
void QelReleaseRecord(QelMesh* mesh);
void QelReleaseRecord(QelLight* light);
void QelReleaseRecord(QelCamera* camera);

// The same for all records of a list.
template <class Record>
void QelReleaseRecords(Record** list) {
    while (Record* record = *list) {
        *list = record->next;
        QelReleaseRecord(record);
    }
}

// False, with a line in the log, for materials: they aren't linked.
bool QelIsListKind(QelRecordKind kind);

// Also null if `kind` isn't that of the list.
template <class Record>
Record* QelFindRecordById(Record* const* list, QelRecordKind kind, const char* id) {
    if (!list || !QelIsListKind(kind) || kind != QelKindOf(*list)) return nullptr;
    for (Record* record = *list; record; record = record->next) {
        if (QelIdEquals(QelRecordId(*record), id)) return record;
    }
    return nullptr;
}

// The first image-based light.
QelLight* QelFindImageBasedLight(QelLight* const* lights); // for clients

// Unlinks a record. Ignores null and records of other lists.
template <class Record>
void QelUnlinkRecord(Record** list, const Record* record) {
    while (*list && *list != record)
        list = &(*list)->next;
    if (*list) *list = record->next;
}

// Removes the first record with the name of `record`, or with the id, and releases it with
// everything it owns. That may be `record` itself. If `kind` isn't the list's own, the first
// function only releases the record and the second finds nothing. For clients.
template <class Record>
void QelRemoveRecordByName(Record** list, QelRecordKind kind, const Record& record) {
    if (!QelIsListKind(kind)) return;
    Record* found = QelFindRecordByName(list, record.name);
    if (!found) return;
    QelUnlinkRecord(list, found);
    if (kind == QelKindOf(found)) {
        QelReleaseRecord(found);
    } else {
        QelMemoryFree(found);
    }
}

template <class Record>
void QelRemoveRecordById(Record** list, QelRecordKind kind, const char* id) {
    Record* found = QelFindRecordById(list, kind, id);
    if (!found) return;
    QelUnlinkRecord(list, found);
    QelReleaseRecord(found);
}
