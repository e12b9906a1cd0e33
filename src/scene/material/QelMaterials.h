// Creates, copies, compares and releases materials.
#pragma once

#include <string>

#include "records/QelMaterial.h"
#include "records/QelMaterialList.h"

// A new material with the defaults, or null without memory. Free it with QelMemoryFree.
QelMaterial* QelCreateMaterial();

// Overwrites the whole record with the defaults, without releasing an extension block.
void QelInitMaterial(QelMaterial* material);

// A deep copy. Throws qel_exception without memory; the destination then has no extension block.
void QelCopyMaterial(QelMaterial* destination, const QelMaterial& source); // for clients

// All that can be seen of a material, in one string of bytes: two materials look the same if theirs
// are equal. Names and ids don't matter.
std::string QelMaterialGetLook(const QelMaterial& material);
inline bool QelMaterialEquals(const QelMaterial& a, const QelMaterial& b) { // for clients
    return QelMaterialGetLook(a) == QelMaterialGetLook(b);
}

// Releases all materials and empties the list, but keeps extension blocks and the list's buffer.
void QelFreeMaterialList(QelMaterialList* materials);

// What bends light. Materials with an index beyond these let it pass straight.
constexpr float kQelLowestIOR = 1;
constexpr float kQelHighestIOR = 3;

// Null if the index is out of range.
QelMaterial* QelMaterialListGet(const QelMaterialList& materials, int index);

// The specular exponent 2..512 for a shininess slider at 0..1, and back.
float QelShininessToSpecularExponent(float shininess);
float QelSpecularExponentToShininess(float exponent); // for clients
