// The linked lists of a scene: lights, cameras, meshes and animation nodes.
//
// A list is the address of the pointer to its first record. Names are unique only as far as the
// host keeps them so: every search answers with the first match.
#pragma once

#include <cstring>

#include "base/QelMemory.h"
#include "records/QelRecordKind.h"
#include "records/QelScene.h"

constexpr size_t kQelNameLength = 256;
constexpr size_t kQelIdLength = 36;

// What kind of record a type is, and its id. Ids have 36 characters and needn't be terminated.
constexpr QelRecordKind QelKindOf(const QelMesh*) { return QelRecordKind::Mesh; }
constexpr QelRecordKind QelKindOf(const QelAnimation*) { return QelRecordKind::AnimationNode; }
constexpr QelRecordKind QelKindOf(const QelLight*) { return QelRecordKind::Light; }
constexpr QelRecordKind QelKindOf(const QelCamera*) { return QelRecordKind::Camera; }

inline const char* QelRecordId(const QelMesh& mesh) { return mesh.meshID; }
inline const char* QelRecordId(const QelAnimation& node) { return node.id; }
inline const char* QelRecordId(const QelLight& light) { return light.id; }
inline const char* QelRecordId(const QelCamera& camera) { return camera.id; }
inline const char* QelRecordId(const QelMaterial& material) { return material.id; }

inline bool QelIdEquals(const char* a, const char* b) { return !strncmp(a, b, kQelIdLength); }

// Links the record after the last one.
template <class Record>
void QelAppendRecord(Record** list, Record* record) {
    record->next = nullptr;
    while (*list)
        list = &(*list)->next;
    *list = record;
}

// Releases the records alone: what they own must be gone by then.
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

// Release a record with all that it owns.
void QelReleaseRecord(QelMesh* mesh);
void QelReleaseRecord(QelAnimation* node);
void QelReleaseRecord(QelLight* light);
void QelReleaseRecord(QelCamera* camera);

// Logs when `kind` is that of materials, which aren't linked. Whether the kind can be used.
bool QelIsListKind(QelRecordKind kind);

template <class Record>
Record* QelFindRecordById(Record* const* list, QelRecordKind kind, const char* id) {
    if (!list || !QelIsListKind(kind) || kind != QelKindOf(*list)) return nullptr;
    for (Record* record = *list; record; record = record->next) {
        if (QelIdEquals(QelRecordId(*record), id)) return record;
    }
    return nullptr;
}

// Takes a record out of its list and releases it with all that it owns. Under a kind that isn't the
// list's own, only the record itself is released.
template <class Record>
void QelRemoveRecord(Record** list, QelRecordKind kind, Record* record) {
    while (*list && *list != record)
        list = &(*list)->next;
    if (!*list) return;
    *list = record->next;
    if (kind == QelKindOf(record)) {
        QelReleaseRecord(record);
    } else {
        QelMemoryFree(record);
    }
}

// Remove the first record with the name of `record`, or with the id. `record` may be the one that
// is removed.
template <class Record>
void QelRemoveRecordByName(Record** list, QelRecordKind kind, const Record& record) {
    if (QelIsListKind(kind)) {
        QelRemoveRecord(list, kind, QelFindRecordByName(list, record.name));
    }
}

template <class Record>
void QelRemoveRecordById(Record** list, QelRecordKind kind, const char* id) {
    QelRemoveRecord(list, kind, QelFindRecordById(list, kind, id));
}

QelAnimation* QelFindAnimationNodeById(QelAnimation* firstNode, const char* id);

// The first image-based light.
QelLight* QelFindImageBasedLight(QelLight* const* lights);

// Releases all lights with what they own.
void QelKillLightList(QelLight** lights);
