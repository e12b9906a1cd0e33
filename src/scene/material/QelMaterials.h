// Materials: making, copying, comparing and releasing them.
#pragma once

#include "records/QelMaterial.h"
#include "records/QelMaterialList.h"

// A new material with the defaults, or null without memory. Free it with QelMemoryFree.
QelMaterial* QelCreateMaterial();

// Overwrites the whole record with the defaults; an extension block is not released.
void QelInitMaterial(QelMaterial* material);

// A deep copy. Throws qel_exception without memory; the destination then has no extension block.
void QelCopyMaterial(QelMaterial* destination, const QelMaterial& source);

// Whether both look the same. Names, ids and what the host keeps for itself don't count.
bool QelMaterialEquals(const QelMaterial& a, const QelMaterial& b);
bool QelFloat3NearlyEqual(const QelVector3& a, const QelVector3& b);

// Releases every material and empties the list; extension blocks and the list's buffer stay.
void QelFreeMaterialList(QelMaterialList* materials);

// Null for an index outside the list.
QelMaterial* QelMaterialListGet(const QelMaterialList& materials, int index);

// The specular exponent 2..512 of a shininess slider at 0..1, and back.
float QelShininessToSpecularExponent(float shininess);
float QelSpecularExponentToShininess(float exponent);
